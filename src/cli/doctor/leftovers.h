// What else people trip over: peculiarities of single agents, and what is left of agentmemory, a
// tool that many have used before, with names like ours. None of these searches fails.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/process_env.h"
#include "base/record.h"

namespace orvane::cli {

class Findings;

struct MuseSettings {
  std::filesystem::path settings;
  bool hooks_wired = false;
  std::optional<std::string> mcp_entry{};  // the map that has ours
  bool conflicting_server_maps = false;
  bool schema_version_missing = false;
  static const record::Table& table();
};
std::optional<MuseSettings> find_muse(const ProcessEnv& env);

// Hermes runs the hooks that its user has approved, by event and command.
struct HermesProfile {
  std::string profile;
  std::filesystem::path home;
  std::vector<std::string> hook_events{};  // with hooks of ours
  std::vector<std::string> not_allowlisted{};
  bool auto_accept = false;
  static const record::Table& table();
};
std::vector<HermesProfile> find_hermes(const ProcessEnv& env);

struct AgentmemoryTrace {
  enum class Kind { mcp_server, rules_block };

  Kind kind;
  std::filesystem::path path;
  std::string location;  // "mcpServers.memory", or "lines 3-8"
  std::vector<std::string> colliding_tools{};
  std::string fix{};
  std::size_t first_line = 0, last_line = 0;  // of a block, from 1
  static const record::Table& table();
};
const record::Names& names_of(AgentmemoryTrace::Kind);
std::vector<AgentmemoryTrace> find_agentmemory(const ProcessEnv& env);

void check_muse(const std::optional<MuseSettings>& muse, Findings& findings);
void check_hermes(const std::vector<HermesProfile>& profiles, Findings& findings);
// Notes in each trace what mends it.
void check_agentmemory(std::vector<AgentmemoryTrace>& traces, Findings& findings);

}  // namespace orvane::cli

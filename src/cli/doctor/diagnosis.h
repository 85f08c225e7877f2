// What keeps orvane from working on this machine, and what to type against it. Looking changes
// nothing and takes about a second: whatever needs longer counts as unknown.
#pragma once

#include <chrono>
#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "auth/identity.h"
#include "cli/agents/codex_trust.h"
#include "cli/agents/installed_plugin.h"
#include "cli/doctor/coordinate.h"
#include "cli/doctor/leftovers.h"
#include "cli/doctor/status_report.h"
#include "cli/line/invocation.h"
#include "core/agent_kind.h"
#include "store/sessions/project_of_work.h"

namespace orvane::cli {

struct Finding {
  // A hint is for those who expected something else: an agent that is not connected, for example.
  enum class Weight { problem, hint };

  std::string name;  // for programs, and stays: "server-silent"
  Weight weight;
  std::string text;
  std::string advice;   // a command, where one mends it
  std::string agent{};  // that it is about

  void print(std::FILE* stream = stdout) const;
};
json::Value to_json(const std::vector<Finding>& findings);

// Texts are the messages cli-doctor-<name> and cli-doctor-<name>-fix, with the same arguments.
class Findings {
 public:
  // `own_command` stands in the advice, as $orvane.
  Findings(const Localizer& localizer, std::string own_command)
      : localizer_(localizer), own_command_(std::move(own_command)) {}

  // Returns what `all` has of it, until the next one is added.
  const Finding& add(Finding::Weight weight, std::string_view name,
                     const fluent::Arguments& arguments = {}, std::string_view agent = {});
  void problem(std::string_view name, const fluent::Arguments& arguments = {}) {
    add(Finding::Weight::problem, name, arguments);
  }
  void hint(std::string_view name, const fluent::Arguments& arguments = {}) {
    add(Finding::Weight::hint, name, arguments);
  }

  std::vector<Finding> all;  // each text once

 private:
  const Localizer localizer_;
  const std::string own_command_;
};

// When the doctor has to be done. Every question to others, and every search, ends by then.
using Deadline = std::chrono::steady_clock::time_point;

// Sessions that agents keep in their own files for the working directory, and those that the server
// knows of its project.
struct Coverage {
  struct Local {
    std::uint64_t total = 0;
    std::uint64_t recent = 0;
    std::filesystem::file_time_type latest = std::filesystem::file_time_type::min();
    std::filesystem::path latest_file{};
  };
  struct Row {
    AgentKind agent;
    Local local{};
    std::optional<std::uint64_t> captured{};  // nothing where the server does not say it
    std::optional<bool> is_uncaptured{};  // it worked here recently, and the server knows nothing
    // Sessions of which both our hooks and another program told.
    std::optional<std::uint64_t> mixed_capture_sessions{};
  };

  std::string workspace;
  std::string project;
  std::uint32_t since_days = 0;
  bool is_named = false;                 // by an option, not by the working directory
  std::optional<std::string> problem{};  // why the server's counts are missing
  std::optional<work::Reason> why{};     // the project is that of the working directory
  bool is_ambiguous = false;             // as several projects answer to the name
  std::vector<Row> rows{};               // what is uncaptured first
  Coordinate coordinate{};

  // Somebody has named a project that the server doesn't have.
  bool is_unknown() const {
    return is_named && coordinate.server && !coordinate.server->project_id;
  }
};

// A folder with what an agent notes for itself.
struct NativeMemory {
  // What becomes of a file there that the agent reads: the memory sees it, or not, or only its
  // name.
  enum class Status { not_excluded, excluded, metadata_only, marker_invalid };

  AgentKind agent;
  std::filesystem::path path;
  std::uint64_t file_count = 0;
  Status status;
};
const record::Names& names_of(NativeMemory::Status);

// An agent's plug-in, and what the agent has of orvane beside it.
struct PluginCheck {
  agents::InstalledPlugin plugin{};
  std::optional<std::filesystem::path> settings_hooks{};
  std::optional<std::filesystem::path> installed_skills{};
  std::optional<std::filesystem::path> settings_mcp{};
  std::optional<std::string> hooks_disabled_by{};  // a setting
  std::optional<agents::CodexHookTrust> hook_trust{};
};

// A data directory that other accounts may change.
struct SharedDirectory {
  std::filesystem::path path;
  std::string mode;  // "0777"
  static const record::Table& table();
};

struct Diagnosis {
  std::string server;  // that this machine is configured for
  bool server_answers = false;
  std::optional<Identity> identity;  // who we are to it
  SpoolSummary spool{};
  Coverage coverage{};
  bool is_marker_broken = false;   // what the checkout's rules say of capture can't be read
  bool has_capture_owner = false;  // hooks of this shell leave their work to another program
  std::vector<NativeMemory> native_memories{};
  std::optional<SharedDirectory> shared_directory{};
  std::optional<agents::CodexHookTrust> codex_hooks{};  // in its settings
  std::vector<AgentmemoryTrace> agentmemory{};
  std::vector<PluginCheck> plugins{};
  std::optional<MuseSettings> muse{};
  std::vector<HermesProfile> hermes{};
  std::vector<std::string> connected{};  // agents that report to orvane
  std::vector<Finding> findings{};       // problems first
};

Diagnosis diagnose(const Invocation& invocation, const CoverageQuestion& question = {});
// As `orvane doctor --json` prints it.
json::Value to_json(const Diagnosis& diagnosis);

}  // namespace orvane::cli

// What people have taught their agents on this machine: settings, skills, plug-ins, rules.
// `backup-agents` keeps all of it and `restore-agents` puts it back; one table says where it lies.
// Settings are found by the agents' own table, so that a new agent's are kept from its first day.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/process_env.h"
#include "base/record.h"
#include "core/agent_kind.h"

namespace orvane::cli::agents {

// The names stand in archives, and stay.
enum class AssetKind { settings, skill, plugin, instruction };
const record::Names& names_of(AssetKind);
std::string_view shown_name(AssetKind kind);  // for people: "MCP config"

// Whether it belongs to the user's home or to a checkout.
enum class AssetScope { global, project };
const record::Names& names_of(AssetScope);

enum class ScopeChoice { global, project, both };
const record::Names& names_of(ScopeChoice);

// Which agents, as people name them (all without a list), and which scope.
struct AssetChoice {
  std::optional<std::vector<std::string>> agents;
  ScopeChoice scope = ScopeChoice::both;

  bool takes(AgentKind agent) const;
  bool takes(AssetScope wanted) const;
};

struct Asset {
  AgentKind agent;
  AssetKind kind;
  AssetScope scope;
  std::filesystem::path source;
  std::string target;  // from the home or the checkout, wherever the agent was moved to
  std::string member;  // in an archive
};

struct FoundAssets {
  std::vector<Asset> assets;                 // in the order of their members
  std::vector<std::filesystem::path> links;  // left out: they lead anywhere
};

// What there is. A file that several agents read is found once, for the first of them.
FoundAssets find_assets(const AssetChoice& choice, const ProcessEnv& env);

// The place that archives call by this name, such as "project/claude/skills".
std::filesystem::path path_of_asset(std::string_view member, const ProcessEnv& env);

// Where such a target belongs on this machine.
struct AssetPlace {
  std::filesystem::path base;  // the home, the checkout, or the folder that a variable names
  std::filesystem::path path;
};
// Nothing for places where the table knows no assets: whoever made an archive doesn't choose.
std::optional<AssetPlace> place_of_asset(AssetScope scope, std::string_view target,
                                         const ProcessEnv& env);

}  // namespace orvane::cli::agents

// The marketplace plugin (`orvane render-plugins`) as the agents' own files tell of it.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/process_env.h"
#include "core/agent_kind.h"

namespace orvane::cli::agents {

// Plugin and marketplace, as both agents name it.
constexpr std::string_view plugin_id = "orvane@orvane";

struct InstalledPlugin {
  AgentKind agent;
  std::optional<std::string> version{};  // where it can be read
  bool is_enabled = false;

  bool operator==(const InstalledPlugin&) const = default;
};

// Of Claude Code, then of Codex. Never fails: what can't be read is not installed.
std::vector<InstalledPlugin> installed_plugins(const ProcessEnv& env);

}  // namespace orvane::cli::agents

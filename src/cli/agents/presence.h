// Which agents this machine has.
#pragma once

#include <filesystem>
#include <optional>
#include <string_view>
#include <vector>

#include "base/process_env.h"
#include "base/record.h"
#include "cli/agents/table.h"

namespace orvane::cli::agents {

// What shows it. The names stand in the plan that `setup` prints as JSON.
enum class Sign { session_store, config_dir, mcp_config, program };
const record::Names& names_of(Sign);

struct FoundAgent {
  const Agent* agent;
  Sign sign;
  std::filesystem::path path;
};

// In the order of the table. Never fails: what can't be looked at is not there.
std::vector<FoundAgent> find_agents(const ProcessEnv& env);

// On PATH, or where the name is a path itself.
std::optional<std::filesystem::path> find_program(std::string_view name, const ProcessEnv& env);

}  // namespace orvane::cli::agents

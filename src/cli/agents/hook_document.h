// Our hooks in an agent's JSON settings, beside those of its user. Entries that orvane wrote
// earlier, or that somebody wrote by hand for it, are replaced; all others stay where they are.
#pragma once

#include <filesystem>
#include <string>

#include "base/json.h"
#include "cli/agents/hook_command.h"
#include "cli/agents/table.h"

namespace orvane::cli::agents {

// Whether the agent keeps its hooks in a form that this module knows.
bool has_hook_document(const Agent& agent);

// For each event the entries that the agent's settings should hold.
json::Object hook_entries(const Agent& agent, const HookWiring& wiring, const ProcessEnv& env);

// The text of the settings with these entries. `file` is where they stand. An event without entries
// loses ours.
std::string with_hooks(const std::string& settings, const Agent& agent,
                       const std::filesystem::path& file, const json::Object& entries);
// The text without any entry of ours, and without what only held them.
std::string without_hooks(const std::string& settings, const Agent& agent,
                          const std::filesystem::path& file);

}  // namespace orvane::cli::agents

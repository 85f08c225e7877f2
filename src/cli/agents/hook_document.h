// Our hooks in an agent's settings, JSON or TOML, beside those of its user. Entries that orvane
// wrote earlier, or that somebody wrote by hand for it, are replaced; all others stay where they
// are.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "base/json.h"
#include "cli/agents/hook_command.h"
#include "cli/agents/own_entry.h"
#include "cli/agents/table.h"

namespace orvane::cli::agents {

// Whether the agent keeps its hooks in settings that this module knows.
inline bool has_hook_document(const Agent& agent) {
  return agent.hooks && agent.hooks->form <= HookForm::list;
}

// For each event the entries that the agent's settings should hold. Where they are one list for all
// events, that list under its own name.
//
// In the handler of the agent's row stand:
//   {command}       the command for a shell
//   {event} {word}  the event as the agent names it, and as we do
//   {timeout}       the row's timeout, left out without one
//   {context_size}  room for what a starting session is told; left out for all other events
json::Object hook_entries(const Agent& agent, const HookWiring& wiring, const ProcessEnv& env);

// The text of the settings with these entries. `file` is where they stand. An event without entries
// loses ours. Throws ConfigError where the agent could not read the result.
std::string with_hooks(const std::string& settings, const Agent& agent,
                       const std::filesystem::path& file, const json::Object& entries);
// The text without any entry of ours, and without what only held them.
WithoutEntries without_hooks(const std::string& settings, const Agent& agent,
                             const std::filesystem::path& file);

// Our commands in the settings; the whole text where all of it is ours.
std::vector<std::string> installed_commands(const Agent& agent, const std::string& settings);

// Other hooks that speak of orvane, and may report everything a second time.
std::vector<std::string> doubtful_hooks(const Agent& agent, const std::string& settings);

// Events in the settings that the agent may not know. Where one of them switches off all hooks.
std::vector<std::string> risky_events(const Agent& agent, const std::string& settings);

// Whether the user has switched off all hooks of the agent there.
bool are_hooks_off(const Agent& agent, const std::string& settings);

// The wiring with what an earlier installation chose, as the text of its hooks shows, wherever
// nothing else is said: people run the command again to renew their hooks, not to reset them.
HookWiring chosen_earlier(const Agent& agent, HookWiring wiring, const std::string& settings);

}  // namespace orvane::cli::agents

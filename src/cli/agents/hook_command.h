// The command that an agent runs for each of its events.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/process_env.h"
#include "cli/agents/table.h"

namespace orvane::cli::agents {

// How hooks find a session's project where no marker says it.
enum class ProjectStrategy { basename, repo_root };
const record::Names& names_of(ProjectStrategy);

// What all hooks of an installation say.
struct HookWiring {
  std::string server_url;
  std::filesystem::path data_dir;
  std::optional<std::string> token{};  // only where no file could keep it
  // Where nothing is said, an earlier installation decides: see `chosen_earlier`.
  std::optional<ProjectStrategy> project_strategy{};
  bool keeps_answers = false;
  std::optional<bool> takes_prompts{};
  bool has_absolute_paths = false;
  // Where the agent's machine has the scripts of hook_scripts.h, in place of this program.
  std::filesystem::path scripts{};
};

// An agent's event as `orvane hook --event` takes it. The names stand in people's settings, and
// stay.
std::string_view event_word(std::string_view event);

// This program, by a name that stays right when it is upgraded.
std::string lasting_program_path();

// In the folder of such scripts: "codex/session-start.sh".
std::filesystem::path hook_script_path(const Agent& agent, std::string_view event);

std::vector<std::string> hook_words(const Agent& agent, std::string_view event,
                                    const HookWiring& wiring);
// For a shell. It ends well whatever happens: many agents take a failing hook for a veto, and would
// lose the user's prompt to an orvane that has moved, or is older than its hooks. So agents that
// start programs themselves get /bin/sh with this line.
std::string hook_command(const Agent& agent, std::string_view event, const HookWiring& wiring,
                         const ProcessEnv& env);

}  // namespace orvane::cli::agents

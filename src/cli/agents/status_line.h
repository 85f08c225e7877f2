// Antigravity has one program that draws its status line, and tells only that one how many tokens
// it uses. `orvane hook --event statusline` takes its place, and runs the one that the user had.
#pragma once

#include <string>
#include <string_view>

#include "base/process_env.h"
#include "cli/agents/hook_command.h"
#include "cli/agents/table.h"

namespace orvane::cli::agents {

constexpr Place status_line_file{"settings.json", ".gemini/antigravity-cli"};

// The text of Antigravity's settings with our command, and the user's within it.
std::string with_status_line(const std::string& settings, const HookWiring& wiring,
                             const ProcessEnv& env);
// The text with the user's command back in its place, or without any.
std::string without_status_line(const std::string& settings);

}  // namespace orvane::cli::agents

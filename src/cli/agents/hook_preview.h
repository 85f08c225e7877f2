// What `orvane install-hooks` prints: hooks for people to merge into their settings by themselves,
// and what they should know once hooks are there. No token is ever printed.
#pragma once

#include <filesystem>
#include <string>

#include "base/process_env.h"
#include "cli/agents/hook_command.h"
#include "cli/agents/table.h"
#include "core/i18n.h"

namespace orvane::cli::agents {

std::string hook_preview(const Agent& agent, const std::filesystem::path& place,
                         const HookWiring& wiring, bool has_token, const ProcessEnv& env);

// The hooks as the agent's settings would have them, and what else the agent needs for them.
std::string hooks_as_text(const Agent& agent, const std::filesystem::path& place,
                          const HookWiring& wiring, const ProcessEnv& env);

std::string notes_after(const Agent& agent, const std::filesystem::path& place,
                        const HookWiring& wiring, bool is_changed, const Localizer& localizer);

}  // namespace orvane::cli::agents

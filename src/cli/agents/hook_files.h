// All files that `orvane install-hooks --apply` writes for an agent.
#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "base/process_env.h"
#include "base/settings_file.h"
#include "cli/agents/hook_command.h"
#include "cli/agents/table.h"

namespace orvane::cli::agents {

// The settings or scripts that hold hooks, or would: most agents have one such file, at `place`.
// Of a folder whose files others make only those that are there.
std::vector<std::filesystem::path> hook_paths(const Agent& agent,
                                              const std::filesystem::path& place);

struct HookFile {
  std::filesystem::path path;
  // The new text for the old one. Throws where nothing may be written.
  std::function<std::string(const std::string& old)> edit;
  std::filesystem::path backups{};  // beside the file if empty
  bool is_script = false;
  bool is_needed = true;  // hooks work without it
};

// Throws ConfigError where the agent has no place for hooks yet.
std::vector<HookFile> hook_files(const Agent& agent, const std::filesystem::path& place,
                                 const HookWiring& wiring, const ProcessEnv& env);

// The text of the script for one event.
std::string hook_script(const Agent& agent, std::string_view event, const HookWiring& wiring,
                        const ProcessEnv& env);

}  // namespace orvane::cli::agents

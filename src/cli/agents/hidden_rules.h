// Claude Code reads AGENTS.md only where neither the directory nor one above it has rules of its
// own for it: then it reads those instead. Whoever writes into AGENTS.md should know.
#pragma once

#include <filesystem>
#include <optional>
#include <span>
#include <string>

#include "base/process_env.h"

namespace orvane::cli::agents {

struct HiddenRules {
  std::filesystem::path by;  // the file that Claude Code reads instead
  std::string import_line;   // which brings the rules back, when it stands in that file
};

// For rules files that are about to be written, perhaps from nothing. Nothing when Claude Code will
// read them, if only because one of its own files imports them: "@AGENTS.md".
std::optional<HiddenRules> hidden_rules(std::span<const std::filesystem::path> files,
                                        const std::filesystem::path& directory,
                                        const ProcessEnv& env);

// Whether Claude Code reads the other file with this one.
bool imports(const std::filesystem::path& file, const std::filesystem::path& other,
             const ProcessEnv& env);

}  // namespace orvane::cli::agents

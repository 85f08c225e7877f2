// An agent's settings without the secrets in them, for archives that leave the machine.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "core/sanitize.h"

namespace orvane::cli::agents {

// Whether it is one of the files that keep a program's variables, and so its secrets: ".env", ".env.local".
bool holds_variables(const std::filesystem::path& file);

// The same text with "[REDACTED:...]" in the place of every secret. Of JSON and TOML only values
// and comments change, so that the agent can still read it; `file` tells what it is. Texts that are
// neither, or no UTF-8, are cleaned as they stand.
std::string redacted_settings(const std::filesystem::path& file, std::string_view settings,
                              const Sanitizer& sanitizer);

}  // namespace orvane::cli::agents

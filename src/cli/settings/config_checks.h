// What the settings must be to work together.
#pragma once

#include <string>
#include <string_view>

#include "core/settings.h"

namespace orvane::cli {

// Throws a ConfigError for the first setting that can't be used. Takes blanks and empty entries out
// of some texts and lists.
void check_config(Config& config);

// The path of `pi_tool_overrides` without blanks. Throws a ConfigError when it leads out of the
// directory of the configuration.
std::string checked_pi_tool_overrides(std::string_view path);

}  // namespace orvane::cli

// The settings of an agent as the agent itself reads them. Whoever installs something there, or says
// that it is installed, asks here.
#pragma once

#include <filesystem>
#include <string>

#include "base/json.h"
#include "cli/agents/table.h"

namespace orvane::cli::agents {

// An empty text stands for {}. Throws json::ParseError or toml::ParseError, with the place, for what
// the agent could not read: it would go on without these settings, and say little or nothing.
json::Value settings_of(const Agent& agent, const std::filesystem::path& file,
                        const std::string& text);

}  // namespace orvane::cli::agents

// OpenClaw takes its plug-in as a package, which its own program links.
#pragma once

#include <filesystem>
#include <string>

#include "cli/line/invocation.h"

namespace orvane::cli::agents {

// `place` is the package's folder, or the script in it, which gets the text `code`. Returns the
// exit status.
int install_openclaw_package(const std::filesystem::path& place, const std::string& code,
                             bool is_applied, const Invocation& invocation);

}  // namespace orvane::cli::agents

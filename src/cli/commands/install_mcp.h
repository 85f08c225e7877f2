#pragma once

#include <filesystem>

#include "base/json.h"
#include "cli/agents/table.h"
#include "cli/line/command.h"

namespace orvane::cli {

Command install_mcp_command();

// Writes an entry of ours anew, after the server's token has changed: with the same dialect and
// tools. Returns the file. Throws, with the file as it was, where only the user can do that.
std::filesystem::path renew_mcp_entry(const agents::Agent& client, const json::Value& entry,
                                      const Invocation& invocation);

}  // namespace orvane::cli

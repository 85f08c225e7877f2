#pragma once

#include <filesystem>

#include "base/json.h"
#include "cli/agents/table.h"
#include "cli/line/command.h"

namespace orvane::cli {

Command install_mcp_command();

// Writes an entry of ours anew, after the server's token or its address has changed: with the same
// dialect and tools, and for the same server unless another is named. Returns the file. Throws, with
// the file as it was, where only the user can do that.
std::filesystem::path renew_mcp_entry(const agents::Agent& client, const json::Value& entry,
                                      const Invocation& invocation,
                                      const std::string& server = {});

}  // namespace orvane::cli

// Which calls of an agent are those of the memory itself. What they take and give is a part of the
// memory already: whoever searched for the same again would find the earlier search.
#pragma once

#include <string_view>

#include "core/agents/tool_call.h"

namespace orvane {

// However the agent names the tools of its servers: "mcp__orvane__memory_query",
// "orvane-memory_query", or "memory_query" alone.
bool is_own_tool(std::string_view name);

enum class OwnCall {
  no,
  yes,
  again,  // by way of a tool of the agent, which reports the call a second time
};
OwnCall own_call(const ToolCall& call);

}  // namespace orvane

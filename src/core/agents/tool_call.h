// What agents report of their tool calls. Each has its own payload; this is the one place that
// knows where things are in them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/json.h"
#include "base/record.h"
#include "core/agent_kind.h"

namespace orvane {

// Parts of the payload.
struct ToolCall {
  std::string_view name;
  std::string_view id;                 // empty when there is none
  const json::Value* input = nullptr;  // null when there is none
};

// Nothing when the payload tells of no tool.
std::optional<ToolCall> read_tool_call(const json::Value& payload);

// The payload by which the agent's hook would tell of the call. Transcripts name some tools in another way, and name
// calls where hooks don't.
json::Object tool_payload(AgentKind agent, std::string_view name, json::Value input, std::string_view id);

// 1 to 128 letters, digits, "-", "." and "_". Other ids are not stored.
bool is_tool_call_id(std::string_view id);

enum class ToolOutcome { success, error, unknown };
const record::Names& names_of(ToolOutcome);

ToolOutcome tool_outcome(AgentKind agent, const json::Value& payload);

// "mcp__server__tool", unless it is too long or has other characters than tool names have.
std::optional<std::string> mcp_tool_name(std::string_view server, std::string_view tool);

}  // namespace orvane

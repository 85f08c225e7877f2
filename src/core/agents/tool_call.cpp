#include "core/agents/tool_call.h"

#include <algorithm>
#include <charconv>

#include "base/text.h"
#include "core/agents/payload_value.h"
#include "core/agents/traits.h"
#include "core/token.h"

namespace orvane {
namespace {

using json::find;
using json::text_of;

ToolOutcome error_if(bool failed, ToolOutcome otherwise = ToolOutcome::unknown) {
  return failed ? ToolOutcome::error : otherwise;
}

// By a truth value that says `good`, or the contrary.
ToolOutcome outcome_of(const json::Value* flag, bool good) {
  if (!flag || !flag->is_bool()) return ToolOutcome::unknown;
  return error_if(flag->get_bool() != good, ToolOutcome::success);
}

const json::Value& member(const json::Value& value, std::string_view name) {
  static const json::Value none;
  const json::Value* found = find(value, name);
  return found ? *found : none;
}

// The first well-formed one, else the first.
std::string_view call_id(const json::Value& payload, const json::Value& call) {
  std::string_view first;
  const auto take = [&](std::string_view id) {
    if (first.empty()) first = id;
    return is_tool_call_id(id);
  };
  for (const char* name :
       {"tool_use_id", "toolUseId", "tool_call_id", "toolCallId", "call_id", "callId", "callID"})
    if (const auto id = text_of(payload, name); take(id)) return id;
  for (const auto id : {text_of(member(payload, "extra"), "tool_call_id"), text_of(call, "id")})
    if (take(id)) return id;
  return first;
}

// Of a command. Many agents call it a success whenever they could run it.
std::optional<std::int64_t> exit_code(AgentKind agent, const json::Value& payload) {
  const AgentTraits& traits = traits_of(agent);
  const auto call = traits.exit_code.empty() ? std::nullopt : read_tool_call(payload);
  const json::Value& input = call && call->input ? *call->input : payload;
  if (!call || !find(input, "command")) return std::nullopt;
  const json::Value value = value_at(payload, traits.exit_code);
  if (value.is_int64()) return value.get_int64();
  const json::String* text = value.if_string();
  const std::size_t at = text ? text->rfind(traits.before_exit_code) : json::String::npos;
  if (at == json::String::npos) return std::nullopt;
  std::int64_t code = 0;
  const char* const begin = text->data() + at + traits.before_exit_code.size();
  const bool is_number =
      std::from_chars(begin, text->data() + text->size(), code).ec == std::errc();
  return is_number ? std::optional(code) : std::nullopt;
}

// Grok names what has happened: "FileNotFound", "NoMatchesFound", "EditsApplied".
bool names_failure(const json::Value& response) {
  const json::Object* members = response.if_object();
  return members && std::ranges::any_of(*members, [](const auto& member) {
           return member.key().ends_with("Found") || member.key().ends_with("Error");
         });
}

// One of several that Cline's tool has done at once.
bool has_failed_part(const json::Value& output) {
  const json::Array* parts = output.if_array();
  return parts && std::ranges::any_of(*parts, [](const json::Value& part) {
           return outcome_of(find(part, "success"), true) == ToolOutcome::error;
         });
}

}  // namespace

std::optional<ToolCall> read_tool_call(const json::Value& payload) {
  const auto read = [&](const json::Value& call, std::string_view name) -> std::optional<ToolCall> {
    if (name.empty()) return std::nullopt;
    ToolCall result{.name = name, .id = call_id(payload, call)};
    for (const char* input : {"tool_input", "toolInput", "args", "input", "parameters"})
      if (!result.input) result.input = find(call, input);
    return result;
  };
  for (const char* name : {"tool_name", "toolName", "tool"})
    if (const auto call = read(payload, text_of(payload, name))) return call;
  for (const char* owner : {"toolCall", "tool_call", "tool_result", "preToolUse", "postToolUse"})
    for (const char* name : {"name", "toolName", "tool"})
      if (const json::Value& call = member(payload, owner);
          const auto result = read(call, text_of(call, name)))
        return result;
  return std::nullopt;
}

json::Object tool_payload(AgentKind agent, std::string_view name, json::Value input, std::string_view id) {
  if (agent == AgentKind::codex && text::equal_ignoring_ascii_case(name, "exec_command")) {
    name = "Bash";
    if (input.is_object()) {
      json::Object command;
      if (const json::Value* line = find(input, "cmd")) command["command"] = *line;
      if (const json::Value* directory = find(input, "workdir")) command["workdir"] = *directory;
      input = std::move(command);
    }
  }
  json::Object payload;
  switch (agent) {
    case AgentKind::open_code:
    case AgentKind::openclaw:
    case AgentKind::omp:
    case AgentKind::pi: payload = {{"tool", name}, {"args", std::move(input)}}; break;
    case AgentKind::antigravity_cli:
      payload["toolCall"] = json::Object{{"name", name}, {"args", std::move(input)}};
      break;
    case AgentKind::zero: payload = {{"toolName", name}, {"input", std::move(input)}}; break;
    default: payload = {{"tool_name", name}, {"tool_input", std::move(input)}};
  }
  if (!id.empty() && traits_of(agent).names_calls) payload["tool_use_id"] = id;
  return payload;
}

bool is_tool_call_id(std::string_view id) { return is_token(id, 128, "-._"); }

const record::Names& names_of(ToolOutcome) {
  using enum ToolOutcome;
  static const record::Names names("ToolOutcome",
                                   {{success, "success"}, {error, "error"}, {unknown, "unknown"}});
  return names;
}

ToolOutcome tool_outcome(AgentKind agent, const json::Value& payload) {
  using enum AgentKind;
  using enum ToolOutcome;
  if (text_of(payload, "hook_event_name") == "PostToolUseFailure") return error;
  if (const auto code = exit_code(agent, payload)) return error_if(*code != 0, success);
  switch (agent) {
    case open_code:
    case claude_code:
    case openclaw:
    case antigravity_cli:
    case kimi_code:
    case zcode:
    case muse:
    case qwen_code:
    case qoder:
      return error_if(!text_of(payload, "error").empty());
    case cursor: {
      const std::string_view failure = text_of(payload, "failure_type");
      if (member(payload, "failure_type").is_string())
        return error_if(failure == "timeout" || failure == "error");
      return error_if(!text_of(payload, "error_message").empty());
    }
    case gemini_cli: {
      const json::Value& response = member(payload, "tool_response");
      return response.is_object() ? error_if(!member(response, "error").is_null(), success)
                                  : unknown;
    }
    case omp:
    case pi:
      return outcome_of(find(payload, "isError"), false);
    case grok:
      return error_if(names_failure(member(payload, "tool_response")));
    case codebuddy:
      return error_if(member(member(payload, "tool_response"), "is_error") == true);
    case devin:
    case kiro_cli:
      return outcome_of(find(member(payload, "tool_response"), "success"), true);
    case hermes: {
      const std::string_view status = text_of(member(payload, "extra"), "status");
      return error_if(status == "error", status == "ok" ? success : unknown);
    }
    case copilot_cli: {
      const json::Value& type = member(member(payload, "tool_result"), "result_type");
      if (!type.is_string()) return error_if(!text_of(payload, "error").empty());
      const std::string_view name = type.get_string();
      return error_if(name == "error" || name == "failure", name == "success" ? success : unknown);
    }
    case cline: {
      if (const json::Value* result = find(payload, "tool_result")) {
        const json::Value& error_value = member(*result, "error");
        const bool is_blank = error_value.is_string() && error_value.get_string().empty();
        const bool has_error = !error_value.is_null() && !is_blank;
        return error_if(has_error || has_failed_part(member(*result, "output")), success);
      }
      const json::Value* succeeded = find(member(payload, "postToolUse"), "success");
      return error_if(outcome_of(succeeded, true) == error, success);
    }
    default:
      return unknown;
  }
}

std::optional<std::string> mcp_tool_name(std::string_view server, std::string_view tool) {
  const std::string name = "mcp__" + std::string(server) + "__" + std::string(tool);
  if (server.empty() || tool.empty() || !is_token(name, 64, "-_")) return std::nullopt;
  return name;
}

}  // namespace orvane

#include "cli/hook/token_calls.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

#include "base/time.h"

namespace orvane::cli {
namespace {

using hooks::TokenCall;
using hooks::TokenCallContext;
using hooks::TokenCounts;
using hooks::TokenTool;
using hooks::TokenTotal;
using json::text_of;
using usage::ToolRelation;

constexpr std::size_t longest_model = 512;
constexpr std::size_t longest_tool = 128;

const json::Value& member(const json::Value& value, std::string_view name) {
  static const json::Value none;
  const json::Value* found = json::find(value, name);
  return found ? *found : none;
}

const json::Array& content_of(const json::Value& line) {
  static const json::Array none;
  const json::Array* parts = member(member(line, "message"), "content").if_array();
  return parts ? *parts : none;
}

std::optional<std::string> text_if(std::string_view text, bool is_usable) {
  return is_usable ? std::optional<std::string>(text) : std::nullopt;
}
std::optional<std::string> id_in(const json::Value& value, std::string_view name) {
  const std::string_view id = text_of(value, name);
  return text_if(id, hooks::is_call_id(id));
}
std::optional<std::string> model_in(const json::Value& value) {
  const std::string_view model = text_of(value, "model");
  return text_if(model, !model.empty() && model.size() <= longest_model);
}

TokenTool* find_tool(std::vector<TokenTool>& tools, std::string_view id) {
  const auto found = std::ranges::find(tools, id, &TokenTool::id);
  return found == tools.end() ? nullptr : &*found;
}

// Returns whether that tells anything new.
bool add_tool(std::vector<TokenTool>& tools, const TokenTool& tool) {
  const auto known = std::ranges::find_if(tools, [&](const TokenTool& other) {
    return other.id == tool.id && other.relation == tool.relation;
  });
  if (known == tools.end()) {
    if (tools.size() == hooks::most_call_tools) return false;
    tools.push_back(tool);
    return true;
  }
  if (!tool.is_error || known->is_error == true || known->is_error == tool.is_error) return false;
  known->is_error = tool.is_error;
  return true;
}

void add_tool_in(const json::Value& call, std::string_view id_name, ToolRelation relation,
                 std::vector<TokenTool>& tools) {
  const auto id = id_in(call, id_name);
  const std::string_view name = text_of(call, "name");
  if (id && !name.empty() && name.size() <= longest_tool)
    add_tool(tools, {*id, std::string(name), relation, std::nullopt});
}

std::optional<std::string> time_of(const json::Value& line) {
  const auto time = parse_rfc3339(text_of(line, "timestamp"));
  return time ? std::optional(rfc3339(*time)) : std::nullopt;
}

TokenCounts growth(const TokenCounts& from, const TokenCounts& to) {
  TokenCounts more;
  for (const auto count : hooks::all_token_counts)
    more.*count = to.*count - std::min(to.*count, from.*count);
  return more;
}

void merge(TokenCall& call, const TokenCall& other) {
  call.raise_to(other);
  for (const auto text : {&TokenCallContext::turn_id, &TokenCallContext::response_id,
                          &TokenCallContext::recorded_at})
    if (!((*call.context).*text)) (*call.context).*text = (*other.context).*text;
  for (const TokenTool& tool : other.context->tools) add_tool(call.context->tools, tool);
}

}  // namespace

std::uint64_t token_count(const json::Value& usage, std::string_view name) {
  const json::Value& count = member(usage, name);
  if (count.is_uint64()) return hooks::most_tokens;  // only numbers beyond int64 are that
  const std::int64_t number = count.is_int64() ? count.get_int64() : 0;
  return std::min(static_cast<std::uint64_t>(std::max<std::int64_t>(number, 0)),
                  hooks::most_tokens);
}

std::optional<TokenCall> claude_call(const json::Value& line, std::optional<Micros> begun_at) {
  const json::Value& message = member(line, "message");
  const json::Value& usage = member(message, "usage");
  const auto id = id_in(message, "id");
  if (text_of(line, "type") != "assistant" || member(line, "isMeta") == true || !id ||
      !usage.is_object())
    return std::nullopt;
  if (begun_at && parse_rfc3339(text_of(line, "timestamp")).value_or(*begun_at) < *begun_at)
    return std::nullopt;
  return TokenCall{{.input_tokens = token_count(usage, "input_tokens"),
                    .output_tokens = token_count(usage, "output_tokens"),
                    .cache_write_tokens = token_count(usage, "cache_creation_input_tokens"),
                    .cache_read_tokens = token_count(usage, "cache_read_input_tokens")},
                   *id,
                   model_in(message),
                   TokenCallContext{.response_id = id}};
}

const json::Value* codex_total_usage(const json::Value& line) {
  const json::Value& payload = member(line, "payload");
  const json::Value* usage = json::find(member(payload, "info"), "total_token_usage");
  return usage ? usage : json::find(payload, "thread_token_usage");
}

// Codex counts what came from the cache among the input too.
TokenTotal codex_tokens(const json::Value& usage) {
  const std::uint64_t cached = token_count(usage, "cached_input_tokens");
  const std::uint64_t input = token_count(usage, "input_tokens");
  return {{.input_tokens = input - std::min(input, cached),
           .output_tokens = token_count(usage, "output_tokens"),
           .cache_write_tokens = token_count(usage, "cache_write_input_tokens"),
           .cache_read_tokens = cached}};
}

const record::Table& TokenContext::table() {
  using C = TokenContext;
  static const auto table = record::Table::of<C>("TokenContext", {
      record::optional<&C::turn>("turn"),
      record::defaulted<&C::tools>("tools"),
      record::defaulted<&C::inputs>("inputs"),
      record::optional<&C::input_line>("input_line"),
      record::optional<&C::total>("total"),
      record::optional<&C::model>("model"),
      record::optional<&C::last_call>("last_call"),
  });
  return table;
}

TokenCalls::TokenCalls(AgentKind agent, TokenContext context, std::optional<Micros> begun_at)
    : agent_(agent), begun_at_(begun_at), context_(std::move(context)) {
  if (context_.last_call && !context_.last_call->context) context_.last_call.reset();
}

void TokenCalls::read_line(std::string_view line) {
  const json::Value parsed = json::parse_or_null(line);
  // Whatever it was, it may have begun another turn.
  if (parsed.is_null()) return begin_turn(std::nullopt);
  std::optional<TokenCall> call;
  if (agent_ == AgentKind::codex) {
    follow_codex(parsed);
    call = codex_call(parsed);
  } else {
    follow_claude(parsed);
    call = claude_call(parsed, begun_at_);
    if (call) add_claude_tools(parsed, *call);
  }
  if (!call || call->sum() == 0) return;
  call->context->turn_id = context_.turn;
  call->context->recorded_at = time_of(parsed);
  // Claude Code writes a line for each part of an answer.
  if (context_.last_call && context_.last_call->call_id == call->call_id)
    merge(*context_.last_call, *call);
  else
    context_.last_call = std::move(call);
  add(*context_.last_call);
}

void TokenCalls::follow_claude(const json::Value& line) {
  const std::string_view type = text_of(line, "type");
  if (type == "assistant") {
    for (const json::Value& part : content_of(line))
      if (text_of(part, "type") == "tool_use")
        add_tool_in(part, "id", ToolRelation::requested, context_.tools);
    return;
  }
  if (type != "user" || member(line, "isMeta") == true) {
    // Notes, such as those of hooks, stand between the results and the answer.
    const auto note = id_in(line, "uuid");
    if (note && context_.input_line && text_of(line, "parentUuid") == *context_.input_line)
      context_.input_line = note;
    return;
  }

  bool has_results = false;
  std::vector<TokenTool> inputs;
  for (const json::Value& part : content_of(line)) {
    if (text_of(part, "type") != "tool_result") continue;
    has_results = true;
    TokenTool* tool = find_tool(context_.tools, text_of(part, "tool_use_id"));
    if (!tool) continue;
    if (const bool* is_error = member(part, "is_error").if_bool()) tool->is_error = *is_error;
    inputs.push_back({tool->id, tool->name, ToolRelation::input, tool->is_error});
  }
  if (!has_results) return begin_turn(id_in(line, "uuid"));
  context_.input_line = id_in(line, "uuid");
  context_.inputs = std::move(inputs);

  if (!context_.last_call) return;
  bool tells_more = false;
  for (TokenTool& tool : context_.last_call->context->tools) {
    const TokenTool* known = find_tool(context_.tools, tool.id);
    if (!known || !known->is_error || known->is_error == tool.is_error) continue;
    tool.is_error = known->is_error;
    tells_more = true;
  }
  if (tells_more) add(*context_.last_call);
}

void TokenCalls::add_claude_tools(const json::Value& line, TokenCall& call) const {
  if (context_.input_line && text_of(line, "parentUuid") == *context_.input_line)
    call.context->tools = context_.inputs;
  for (const json::Value& part : content_of(line)) {
    const auto tool = std::ranges::find(context_.tools, text_of(part, "id"), &TokenTool::id);
    if (tool != context_.tools.end()) add_tool(call.context->tools, *tool);
  }
}

void TokenCalls::follow_codex(const json::Value& line) {
  const std::string_view type = text_of(line, "type");
  const json::Value& payload = member(line, "payload");
  const auto turn = id_in(payload, "turn_id");
  if (turn || type == "turn_context") begin_turn(turn);
  if (type == "turn_context") context_.model = model_in(payload);

  const std::string_view item = text_of(payload, "type");
  const bool is_tool = type == "response_item" && (item == "function_call" || item == "custom_tool_call");
  if (!is_tool || !context_.turn) return;
  add_tool_in(payload, "call_id", ToolRelation::turn, context_.tools);
  if (!context_.last_call) return;
  bool tells_more = false;
  for (const TokenTool& tool : context_.tools)
    tells_more |= add_tool(context_.last_call->context->tools, tool);
  if (tells_more) add(*context_.last_call);
}

std::optional<TokenCall> TokenCalls::codex_call(const json::Value& line) {
  const json::Value* total_usage = codex_total_usage(line);
  if (!total_usage) return std::nullopt;
  const TokenTotal total = codex_tokens(*total_usage);
  const auto before = std::exchange(context_.total, total);
  if (before == total) return std::nullopt;  // told again, without a call
  const json::Value& payload = member(line, "payload");
  const json::Value* usage = json::find(member(payload, "info"), "last_token_usage");
  if (!usage) usage = json::find(payload, "usage");
  if (!usage && !before) return std::nullopt;
  return TokenCall{
      usage ? codex_tokens(*usage) : growth(*before, total),
      fmt::format("codex:{}:{}:{}:{}", total.input_tokens, total.output_tokens,
                  total.cache_write_tokens, total.cache_read_tokens),
      context_.model,
      TokenCallContext{.response_id = id_in(payload, "response_id"), .tools = context_.tools}};
}

void TokenCalls::begin_turn(std::optional<std::string> turn) {
  if (turn && turn == context_.turn) return;
  context_.turn = std::move(turn);
  context_.tools.clear();
  context_.inputs.clear();
  context_.input_line.reset();
  context_.last_call.reset();
}

void TokenCalls::add(const TokenCall& call) {
  const auto known = std::ranges::find(found_, call.call_id, &TokenCall::call_id);
  if (known == found_.end()) found_.push_back(call);
  else merge(*known, call);
}

}  // namespace orvane::cli

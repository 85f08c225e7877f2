#include "hooks/token_report.h"

#include <algorithm>

#include "base/record.h"
#include "base/text.h"
#include "base/time.h"

namespace orvane::hooks {
namespace {

using record::defaulted;
using record::optional;
using record::required;

constexpr std::size_t most_calls = 256;
constexpr std::size_t most_tools = 16;
constexpr std::uint64_t most_tokens = 1'000'000'000;

struct ReportedTool {
  std::string id;
  std::string name;
  usage::ToolRelation relation;
  std::optional<bool> is_error;

  static const record::Table& table() {
    using T = ReportedTool;
    static const auto table = record::Table::of<T>("TokenToolRef", {
        required<&T::id>("id"),
        required<&T::name>("name"),
        required<&T::relation>("relation"),
        optional<&T::is_error>("is_error"),
    });
    return table;
  }
};

struct ReportedContext {
  std::optional<std::string> turn_id;
  std::optional<std::string> response_id;
  std::optional<std::string> recorded_at;
  std::vector<ReportedTool> tools;

  static const record::Table& table() {
    using C = ReportedContext;
    static const auto table = record::Table::of<C>("TokenCallContext", {
        optional<&C::turn_id>("turn_id"),
        optional<&C::response_id>("response_id"),
        optional<&C::recorded_at>("recorded_at"),
        defaulted<&C::tools>("tools"),
    });
    return table;
  }
};

struct ReportedCall {
  std::string call_id;
  std::uint64_t input_tokens;
  std::uint64_t output_tokens;
  std::uint64_t cache_write_tokens;
  std::uint64_t cache_read_tokens;
  std::optional<std::string> model;
  std::optional<ReportedContext> context;

  static const record::Table& table() {
    using C = ReportedCall;
    static const auto table = record::Table::of<C>("TokenCall", {
        required<&C::call_id>("call_id").alias("callId"),
        required<&C::input_tokens>("input_tokens"),
        required<&C::output_tokens>("output_tokens"),
        required<&C::cache_write_tokens>("cache_write_tokens"),
        required<&C::cache_read_tokens>("cache_read_tokens"),
        optional<&C::model>("model"),
        optional<&C::context>("context"),
    });
    return table;
  }
};

bool is_id(const std::string& text, const Sanitizer& sanitizer) {
  constexpr std::string_view usual =
      "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-.:_";
  return !text.empty() && text.size() <= 128 && text.find_first_not_of(usual) == text.npos &&
         sanitizer.clean(text) == text;
}

std::string clean_name(std::string_view name, const Sanitizer& sanitizer) {
  return std::string(text::first_bytes(sanitizer.clean(text::trim(name)), 64));
}

std::optional<usage::Call> clean_call(const json::Value& reported, const Sanitizer& sanitizer) {
  ReportedCall call;
  try {
    call = record::from_json<ReportedCall>(reported);
  } catch (const record::Error&) {
    return std::nullopt;
  }
  if (!is_id(call.call_id, sanitizer)) return std::nullopt;
  usage::Call clean{.id = std::move(call.call_id),
                    .tokens = {std::min(call.input_tokens, most_tokens),
                               std::min(call.output_tokens, most_tokens),
                               std::min(call.cache_write_tokens, most_tokens),
                               std::min(call.cache_read_tokens, most_tokens)}};
  if (call.model) clean.model = clean_name(*call.model, sanitizer);
  if (!call.context) return clean;
  ReportedContext& context = *call.context;
  const auto id = [&](std::optional<std::string>& text) {
    return text && is_id(*text, sanitizer) ? std::move(text) : std::nullopt;
  };
  clean.turn = id(context.turn_id);
  clean.response = id(context.response_id);
  if (context.recorded_at) clean.answered_at = parse_rfc3339(*context.recorded_at);
  for (ReportedTool& tool : context.tools) {
    std::string name = clean_name(tool.name, sanitizer);
    if (clean.tools.size() < most_tools && is_id(tool.id, sanitizer) && !name.empty())
      clean.tools.push_back({std::move(tool.id), std::move(name), tool.relation, tool.is_error});
  }
  return clean;
}

}  // namespace

TokenReport token_report(const json::Value& payload, const Sanitizer& sanitizer) {
  TokenReport report;
  const json::Value* calls = json::find(payload, "_orvane_usage_calls");
  if (calls && calls->is_array()) {
    std::size_t left = most_calls;
    for (const json::Value& call : calls->get_array()) {
      if (left-- == 0) break;
      if (auto clean = clean_call(call, sanitizer)) report.calls.push_back(std::move(*clean));
    }
  }
  if (const json::Value* total = json::find(payload, "_orvane_usage")) {
    const auto tokens = [&](std::string_view name) -> std::uint64_t {
      const json::Value* count = json::find(*total, name);
      if (!count || !(count->is_int64() || count->is_uint64())) return 0;
      return count->is_int64() && count->get_int64() < 0
                 ? 0
                 : std::min(count->to_number<std::uint64_t>(), most_tokens);
    };
    const usage::Tokens counted{tokens("input_tokens"), tokens("output_tokens"),
                                tokens("cache_write_tokens"), tokens("cache_read_tokens")};
    if (counted.input + counted.output + counted.cache_write + counted.cache_read > 0) {
      report.total = counted;
      const std::string model = clean_name(json::text_of(*total, "model"), sanitizer);
      if (!model.empty()) report.model = model;
    }
  }
  return report;
}

}  // namespace orvane::hooks

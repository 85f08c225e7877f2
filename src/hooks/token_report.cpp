/*
 * Turns what hooks added to a payload about tokens into usage records. Single calls are parsed one
 * by one, so a broken entry costs itself and not the list, while the total is read count by count,
 * with zero for what can't be used. Ids that fail their check are refused whole, names are cleaned
 * and cut, and counts are capped.
 */
#include "hooks/token_report.h"

#include <algorithm>

#include "base/text.h"
#include "base/time.h"
#include "hooks/token_call.h"

namespace orvane::hooks {
namespace {

// An id that the sanitizer would change is refused, not stored changed: it would no longer match
// the same id elsewhere.
bool is_id(const std::string& text, const Sanitizer& sanitizer) {
  return is_call_id(text) && sanitizer.clean(text) == text;
}

// Cleaning comes before the cut, because a secret cut at 64 bytes might no longer be recognized.
std::string clean_name(std::string_view name, const Sanitizer& sanitizer) {
  return std::string(text::first_bytes(sanitizer.clean(text::trim(name)), 64));
}

std::optional<usage::Call> clean_call(const json::Value& reported, const Sanitizer& sanitizer) {
  TokenCall call;
  try {
    call = record::from_json<TokenCall>(reported);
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
  TokenCallContext& context = *call.context;
  // A bad turn or answer id is dropped alone and the call stays, whereas a bad call id drops the
  // call.
  const auto id = [&](std::optional<std::string>& text) {
    return text && is_id(*text, sanitizer) ? std::move(text) : std::nullopt;
  };
  clean.turn = id(context.turn_id);
  clean.response = id(context.response_id);
  if (context.recorded_at) clean.answered_at = parse_rfc3339(*context.recorded_at);
  for (TokenTool& tool : context.tools) {
    std::string name = clean_name(tool.name, sanitizer);
    if (clean.tools.size() < most_call_tools && is_id(tool.id, sanitizer) && !name.empty())
      clean.tools.push_back({std::move(tool.id), std::move(name), tool.relation, tool.is_error});
  }
  return clean;
}

}  // namespace

TokenReport token_report(const json::Value& payload, const Sanitizer& sanitizer) {
  TokenReport report;
  const json::Value* calls = json::find(payload, token_calls_member);
  if (calls && calls->is_array()) {
    std::size_t left = most_token_calls;
    for (const json::Value& call : calls->get_array()) {
      // Broken entries count too: a list of 300 is read up to its 256th.
      if (left-- == 0) break;
      if (auto clean = clean_call(call, sanitizer)) report.calls.push_back(std::move(*clean));
    }
  }
  if (const json::Value* total = json::find(payload, token_total_member)) {
    const auto tokens = [&](std::string_view name) -> std::uint64_t {
      const json::Value* count = json::find(*total, name);
      // Fractions, texts and negative numbers count as 0.
      if (!count || !(count->is_int64() || count->is_uint64())) return 0;
      return count->is_int64() && count->get_int64() < 0
                 ? 0
                 : std::min(count->to_number<std::uint64_t>(), most_tokens);
    };
    const usage::Tokens counted{tokens("input_tokens"), tokens("output_tokens"),
                                tokens("cache_write_tokens"), tokens("cache_read_tokens")};
    // Four counts of at most 1,000,000,000 can't overflow here. A sum of zero is no total, and its
    // model is dropped with it.
    if (counted.input + counted.output + counted.cache_write + counted.cache_read > 0) {
      report.total = counted;
      const std::string model = clean_name(json::text_of(*total, "model"), sanitizer);
      if (!model.empty()) report.model = model;
    }
  }
  return report;
}

}  // namespace orvane::hooks

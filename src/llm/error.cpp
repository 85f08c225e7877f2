/*
 * Gives failures of language models their texts and names, and judges whether trying again helps.
 * The constructor composes the message once and keeps the circumstances, from which the other
 * methods draw their answers. `classify` supplies the most important of these, the failure class,
 * from a status and the body of an answer. `class_name` and `is_unreachable` then weigh that class
 * together with the kind, so a change in `classify` also changes the names that are reported.
 */
#include "llm/error.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/text.h"

namespace orvane {
namespace {

using Kind = LlmError::Kind;

std::string message(Kind kind, const std::string& detail,
                    const LlmError::Circumstances& circumstances) {
  // There is no `default`, so a compiler can warn when a new kind has no text. The return after
  // the switch serves values outside the enumeration.
  switch (kind) {
    case Kind::http:
      return "http: " + detail;
    case Kind::provider:
      // Without a status this reads "provider error 0: ...".
      return fmt::format("provider error {}: {}", circumstances.status.value_or(0), detail);
    case Kind::serde:
      return "serde: " + detail;
    case Kind::unexpected_shape:
      return "unexpected response shape: " + detail;
    case Kind::truncated_response:
      return "structured response truncated at token budget (finish_reason=length) for model " +
             detail;
    case Kind::empty_content:
      return "provider returned no message content for model " + detail;
    case Kind::not_configured:
      return "provider not configured: " + detail;
    case Kind::auth:
      return "auth: " + detail;
    case Kind::capacity_busy:
      return detail + " capacity is busy";
    case Kind::schema:
      return "schema: " + detail;
    // The three ends of a chain share one text; `class_name` is what tells them apart.
    case Kind::all_candidates_failed:
    case Kind::fallback_transport_unreachable:
    case Kind::fallback_quota_exhausted:
      return fmt::format("llm fallback chain exhausted after {} candidate(s): {}",
                         circumstances.attempted, detail);
  }
  return detail;
}

}  // namespace

// The argument is unnamed because its type alone picks the overload. The table is built at the
// first call and shared from then on.
const record::Names& names_of(FailureClass) {
  static const record::Names names("FailureClass",
                                   {
                                       {FailureClass::transient, "transient"},
                                       {FailureClass::quota_exhausted, "quota-exhausted"},
                                       {FailureClass::permanent, "permanent"},
                                   });
  return names;
}

// A new kind needs an entry here as well as a case in `message`.
const record::Names& names_of(Kind) {
  static const record::Names names(
      "LlmErrorClass", {
                           {Kind::http, "http"},
                           {Kind::provider, "provider"},
                           {Kind::serde, "serde"},
                           {Kind::unexpected_shape, "unexpected-shape"},
                           {Kind::truncated_response, "truncated-response"},
                           {Kind::empty_content, "empty-content"},
                           {Kind::not_configured, "not-configured"},
                           {Kind::auth, "auth"},
                           {Kind::capacity_busy, "capacity-busy"},
                           {Kind::schema, "schema"},
                           {Kind::all_candidates_failed, "all-candidates-failed"},
                           {Kind::fallback_transport_unreachable, "fallback-transport-unreachable"},
                           {Kind::fallback_quota_exhausted, "fallback-quota-exhausted"},
                       });
  return names;
}

// The base class comes first, so `message` reads `detail` before it is moved into the member.
LlmError::LlmError(Kind kind, std::string detail, const Circumstances& circumstances)
    : std::runtime_error(message(kind, detail, circumstances)),
      kind_(kind),
      detail_(std::move(detail)),
      circumstances_(circumstances) {}

std::string failure_label(std::string_view class_name, std::optional<std::uint16_t> status) {
  return fmt::format("class={} status={}", class_name, status ? fmt::to_string(*status) : "none");
}

std::string_view LlmError::class_name() const {
  // A provider error with status 402 is thus reported as "quota-exhausted", and one with a passing
  // 429 as "provider". Other kinds keep their own name whatever their failure class.
  if (kind_ == Kind::provider && failure_class() == FailureClass::quota_exhausted)
    return "quota-exhausted";
  return record::name(kind_);
}

// A refused connection qualifies: kind `http`, transient, no status, nothing sent. A timeout after
// connecting does not, since the provider may have begun to work and to charge.
bool LlmError::is_unreachable() const {
  // A passing `serde` is a page that somebody between us and the provider has sent.
  const bool is_silent = kind_ == Kind::http || kind_ == Kind::serde;
  return kind_ == Kind::fallback_transport_unreachable ||
         (is_silent && failure_class() == FailureClass::transient && !status() &&
          !circumstances_.is_sent);
}

namespace llm {
namespace {

// A plain search that minds upper and lower case, so `classify` must pass lower-cased text and the
// marks must be written in lower case.
bool has_any(std::string_view text, std::initializer_list<std::string_view> marks) {
  return std::ranges::any_of(marks,
                             [&](std::string_view mark) { return text.find(mark) != text.npos; });
}

}  // namespace

// The verdict goes from the special to the general: 402 settles it without the body, then the
// words of a 4xx or 5xx answer are searched for an empty account, and only then does the status
// alone decide. So a 429 that speaks of "insufficient_quota" is not taken for a passing limit.
FailureClass classify(int status, std::string_view body) {
  if (status == 402) return FailureClass::quota_exhausted;
  if (status >= 400 && status < 600) {
    // Searched as raw text, not as parsed JSON. A line break within a JSON string is therefore a
    // backslash and an n, which is why "limit: 0" is listed with both forms. The character after
    // the 0 keeps "limit: 0.5" from matching.
    const std::string text = text::ascii_lower(body);
    if (has_any(text, {"credit balance is too low",
                       "billing_error",
                       "reached your specified api usage limits",
                       "organization has been disabled",
                       "insufficient_quota",
                       "billing_hard_limit_reached",
                       "billing_not_active",
                       "account_deactivated",
                       "account has been deactivated",
                       "account has been disabled",
                       "insufficient credits",
                       "insufficient_credits",
                       "insufficient balance",
                       "insufficient_balance",
                       "out of credits",
                       "requires more credits",
                       "key limit exceeded",
                       "usage_limit_reached",
                       "usage limit has been reached",
                       "quota_exceeded",
                       "monthly quota",
                       "spending cap",
                       "credits are depleted",
                       "enforced_spend_limit_reached"}))
      return FailureClass::quota_exhausted;
    // Google's word for every limit. One for a day, or of nothing at all, does not pass by waiting
    // a minute.
    if (has_any(text, {"resource_exhausted"}) &&
        (has_any(text, {"perday", "per_day", "per day", "limit: 0,", "limit: 0\n", "limit: 0\\n",
                        "limit: 0\""}) ||
         text.ends_with("limit: 0")))
      return FailureClass::quota_exhausted;
  }
  // The makers' own libraries try again after 408 and 409 too.
  const bool passes =
      status == 408 || status == 409 || status == 429 || (status >= 500 && status < 600);
  // What is left of 408, 409, 429 and 5xx may pass; 400, 404 or a redirect such as 302 comes back
  // the same.
  return passes ? FailureClass::transient : FailureClass::permanent;
}

}  // namespace llm
}  // namespace orvane

/*
 * Carries questions to a provider over HTTP and turns what goes wrong into an `LlmError`, or into
 * `Stopped` when the caller ended the call. `post_json` goes through `exchange` to `send`: `send`
 * deals with calls that bring no answer, `exchange` with answers that have an error status.
 * `refusal` works out from such an answer whether and when to try again, and what of it may be
 * shown. The rest prepares URLs beforehand and reads JSON, token counts and sign-in answers
 * afterwards.
 */
#include "llm/exchange.h"

#include <algorithm>
#include <charconv>
#include <fmt/format.h>
#include <limits>

#include "base/text.h"
#include "base/time.h"
#include "core/sanitize.h"
#include "llm/repeated_text.h"

namespace orvane::llm {
namespace {

using namespace std::chrono_literals;
using Kind = LlmError::Kind;
using Delay = LlmError::Delay;

constexpr std::size_t longest_answer = 16 * 1024 * 1024;
constexpr std::size_t longest_refusal = 1024 * 1024;
constexpr std::size_t longest_excerpt = 1024;
// A host that is there answers at once; the rest of the time is for the model.
constexpr auto connect_timeout = 30s;

std::string too_long(std::size_t limit) {
  return fmt::format("provider response exceeded {} bytes", limit);
}

// Expects any error but a stop, which `throw_failure` sorts out first. `is_sent` is true unless
// the connection never came about, since the provider may then have heard the question.
LlmError failure(const http::ClientError& error) {
  using http::ClientError;
  std::optional<std::uint16_t> status;
  // A status of 0 stands for no answer, and leaves the optional empty.
  if (error.status()) status = static_cast<std::uint16_t>(error.status());
  if (error.kind() == ClientError::Kind::too_long) {
    const bool is_success = error.status() >= 200 && error.status() < 300;
    // The text is not at hand, so the status decides alone: an overlong 200 is permanent, an
    // overlong 503 transient.
    return LlmError(Kind::provider, too_long(is_success ? longest_answer : longest_refusal),
                    {.failure_class = classify(error.status(), ""), .status = status});
  }
  // Whatever left us without an answer may pass: no network, or another program on the port.
  return LlmError(Kind::http, error.what(),
                  {.failure_class = FailureClass::transient,
                   .status = status,
                   .is_sent = !error.never_connected(),
                   .is_late = error.kind() == ClientError::Kind::timed_out});
}

// --- How long to wait ----------------------------------------------------------------------------

// More seconds than a clock could take are no answer.
constexpr std::uint64_t longest_delay_secs = 366ull * 24 * 60 * 60;

// The whole text must be a number: "12" and "+12" give 12, while "", "-1", "1.5", "12 s" and
// anything beyond 64 bits give nothing. A `retry-after` that holds a date is therefore ignored.
std::optional<std::uint64_t> whole_number(std::string_view text) {
  if (text.starts_with('+')) text.remove_prefix(1);
  std::uint64_t number = 0;
  const auto [end, failure] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (text.empty() || failure != std::errc() || end != text.data() + text.size())
    return std::nullopt;
  return number;
}

std::optional<Delay> delay_in(const http::Headers& headers) {
  const auto number = [&](std::string_view name) {
    const auto value = headers.find_text(name);
    return value ? whole_number(*value) : std::nullopt;
  };
  // The finer header wins; if it is missing or unreadable, the seconds are tried. Both are capped
  // before they become signed durations, which a huge number would overflow.
  if (const auto milliseconds = number("retry-after-ms"))
    return Delay(std::min(*milliseconds, longest_delay_secs * 1000));
  if (const auto seconds = number("retry-after"))
    return std::chrono::seconds(std::min(*seconds, longest_delay_secs));
  return std::nullopt;
}

// Google's services tell it somewhere within the error's details, and ChatGPT accounts when their
// limit ends.
std::optional<Delay> delay_in(const json::Value& value, int depth = 0) {
  // Bounds the recursion, as the nesting is up to whoever sent the answer.
  if (depth > 32) return std::nullopt;
  if (value.is_array()) {
    for (const json::Value& element : value.get_array())
      if (const auto delay = delay_in(element, depth + 1)) return delay;
  } else if (value.is_object()) {
    // An object's own fields are looked at before its members, and the first delay found is taken.
    // An unreadable `retryDelay` doesn't end the search.
    if (json::text_of(value, "@type").ends_with("google.rpc.RetryInfo"))
      if (const auto delay = parse_retry_delay(json::text_of(value, "retryDelay"))) return delay;
    const json::Value* reset = json::find(value, "resets_in_seconds");
    if (reset && reset->is_int64() && reset->get_int64() >= 0)
      return std::chrono::seconds(
          std::min(static_cast<std::uint64_t>(reset->get_int64()), longest_delay_secs));
    for (const auto& member : value.get_object())
      if (const auto delay = delay_in(member.value(), depth + 1)) return delay;
  }
  return std::nullopt;
}

// --- What others may read ------------------------------------------------------------------------

std::string cut(std::string_view text, std::size_t bytes) {
  // The ellipsis comes on top of `bytes`, and only where something was left out.
  const std::string_view beginning = text::first_bytes(text, bytes);
  return std::string(beginning) + (beginning.size() < text.size() ? "…" : "");
}

}  // namespace

// "1.5s" gives 1500 ms and "5s" gives 5000 ms. "500ms" gives nothing, because "500m" remains once
// the "s" is gone.
std::optional<Delay> parse_retry_delay(std::string_view text) {
  if (!text.ends_with('s')) return std::nullopt;
  text.remove_suffix(1);
  // Without a point this is the end of the text. The fraction's start is clipped in the same way,
  // since `substr` throws beyond the end.
  const std::size_t point = std::min(text.find('.'), text.size());
  const auto seconds = whole_number(text.substr(0, point));
  const std::string_view fraction = text.substr(std::min(point + 1, text.size()));
  if (!seconds || fraction.find_first_not_of("0123456789") != fraction.npos) return std::nullopt;
  // Padded, then cut to three digits: "5" becomes "500" and "0748" becomes "074". Further digits
  // are dropped, not rounded.
  const std::string thousandths = (std::string(fraction) + "000").substr(0, 3);
  return std::chrono::seconds(std::min(*seconds, longest_delay_secs)) +
         Delay(*whole_number(thousandths));
}

// The cut comes last, so that it is measured on the cleaned text.
std::string excerpt(std::string_view text, std::size_t bytes) {
  return cut(Sanitizer().clean_beginning(text::to_valid_utf8(text), bytes), bytes);
}

// `question` and `sent` are what went out, needed here to take them out of the provider's text.
// The delay in the headers has precedence over one in the body.
LlmError refusal(const http::Client::Response& response, std::string_view question,
                 const http::Headers& sent) {
  const std::string& body = response.body;
  // By the whole text: what is cut off may be the reason.
  LlmError::Circumstances circumstances{.failure_class = classify(response.status, body),
                                        .status = static_cast<std::uint16_t>(response.status),
                                        .retry_after = delay_in(response.headers)};
  const auto should_retry = response.headers.find_text("x-should-retry");
  // The header lifts only a permanent failure; an account without quota stays exhausted even if
  // the provider says "true".
  if (should_retry == "true" && circumstances.failure_class == FailureClass::permanent)
    circumstances.failure_class = FailureClass::transient;
  // A "false" is heeded for 408 and 409 alone; 429 and 5xx keep their class.
  if (should_retry == "false" && (response.status == 408 || response.status == 409))
    circumstances.failure_class = FailureClass::permanent;
  // An overlong body has already been classified, but is neither parsed nor quoted.
  if (body.size() > longest_refusal)
    return LlmError(Kind::provider, too_long(longest_refusal), circumstances);
  if (!circumstances.retry_after) circumstances.retry_after = delay_in(json::parse_or_null(body));
  // The credentials go first, from the whole body: a key cut in two by the excerpt might not be
  // recognised. Four times the final length is kept at first, so that something is left to show
  // when the question has been taken out.
  const std::string text =
      without_question(excerpt(without_credentials(body, sent), 4 * longest_excerpt), question);
  return LlmError(Kind::provider, cut(text, longest_excerpt), circumstances);
}

void throw_failure(const http::ClientError& error) {
  // Must come before `failure`, which would make a transient error of it and invite a retry.
  if (error.kind() == http::ClientError::Kind::stopped) throw Stopped();
  throw failure(error);
}

http::Client::Response send(http::Client& http, http::Client::Request request,
                            const http::Client::Receive& receive) {
  // Checked before anything is sent. The message names the header but not its value, which may be
  // a key.
  for (const auto& [name, value] : request.headers)
    if (!http::is_header_value(value))  // a key with a line break, and nothing that passes
      throw LlmError(Kind::auth,
                     fmt::format("the value of the header {} has a control character", name));
  request.headers.set("accept-encoding", "identity");  // else any encoding would be welcome
  request.body_limit = longest_answer;
  if (!request.connect_timeout) request.connect_timeout = connect_timeout;
  try {
    // Answers with an error status are returned like others; `exchange` is what throws for them.
    return http.send(request, receive);
  } catch (const http::ClientError& error) {
    throw_failure(error);
  }
}

http::Client::Response exchange(http::Client& http, http::Client::Request request,
                                const http::Client::Receive& receive) {
  // Copied because `send` takes the request over, while `refusal` needs both afterwards.
  const std::string question = request.body;
  const http::Headers sent = request.headers;
  http::Client::Response response = send(http, std::move(request), receive);
  if (!response.is_success()) throw refusal(response, question, sent);
  return response;
}

http::Client::Response post_json(http::Client& http, const Url& url, http::Headers headers,
                                 const json::Value& body, std::chrono::milliseconds timeout,
                                 const std::stop_token& stop) {
  headers.set("content-type", "application/json");
  return exchange(http, {.url = url,
                         .method = "POST",
                         .headers = std::move(headers),
                         .body = json::write(body),
                         .timeout = timeout,
                         .stop = stop});
}

// A base without a scheme is refused as well. The error is permanent, as only another setting
// helps.
Url parsed_url(std::string_view text) {
  const auto url = Url::parse(text::trim(text));
  if (!url || (url->scheme != "http" && url->scheme != "https"))
    throw LlmError(Kind::not_configured, "the base URL must begin with http:// or https://");
  return *url;
}

// For "embeddings", an empty path becomes "/v1/embeddings", "/api/v2/" becomes
// "/api/v2/embeddings", and a path that already ends in "/embeddings" stays as it is.
Url api_url(std::string_view base, std::string_view path) {
  Url url = parsed_url(base);
  while (url.path.ends_with('/')) url.path.pop_back();
  if (url.path.ends_with(fmt::format("/{}", path))) return url;
  // For a path without a slash `rfind` gives `npos`, and adding 1 wraps it to 0, so the whole path
  // is taken.
  const std::string_view last = std::string_view(url.path).substr(url.path.rfind('/') + 1);
  // A "v" with one or two digits counts as a version. "v1beta" does not, and gets "/v1" added
  // after it.
  const bool has_version = last.starts_with('v') && (last.size() == 2 || last.size() == 3) &&
                           last.find_first_not_of("0123456789", 1) == last.npos;
  url.path += fmt::format("{}/{}", has_version ? "" : "/v1", path);
  return url;
}

json::Value json_of(const http::Client::Response& response) {
  try {
    return json::parse(response.body, json::RepeatedKeys::refused);
  } catch (const json::ParseError& error) {
    // Most often a proxy's own page: that of a hotel's network is gone when somebody has signed in.
    std::string message = error.what();
    const auto type = response.headers.find_text("content-type");
    if (type && type->find("json") == type->npos)
      message += fmt::format(" (the answer is {}, not JSON)", excerpt(*type, 100));
    // No status is set, so `is_unreachable` holds for this error.
    throw LlmError(Kind::serde, message, {.failure_class = FailureClass::transient});
  }
}

// The caller names the two fields. If one is missing it counts as 0; if both are, there is no
// usage at all, which differs from a usage of zero.
std::optional<Usage> usage_in(const json::Value& counts, std::string_view input,
                              std::string_view output) {
  const auto count = [&](std::string_view name) -> std::optional<std::uint32_t> {
    const json::Value* const value = json::find(counts, name);
    if (!value || !value->is_number()) return std::nullopt;
    constexpr double most = std::numeric_limits<std::uint32_t>::max();
    // Clamped before the cast, because converting a double outside the target's range is
    // undefined: -5 becomes 0, and 5e9 becomes 4294967295.
    return static_cast<std::uint32_t>(std::clamp(value->to_number<double>(), 0.0, most));
  };
  const auto sent = count(input), answered = count(output);
  if (!sent && !answered) return std::nullopt;
  return Usage{sent.value_or(0), answered.value_or(0)};
}

// Only `access_token` must be present. The three tokens are marked as secrets; the lifetime is
// not.
const record::Table& TokenAnswer::table() {
  static const auto table = record::Table::of<TokenAnswer>(
      "OidcTokenResponse",
      {
          record::required<&TokenAnswer::access_token>("access_token").holds_secrets(),
          record::optional<&TokenAnswer::refresh_token>("refresh_token").holds_secrets(),
          record::optional<&TokenAnswer::id_token>("id_token").holds_secrets(),
          record::optional<&TokenAnswer::expires_in>("expires_in"),
      });
  return table;
}

// Turns a lifetime into a point in time: 3600 s from now is the present in milliseconds plus
// 3600000. `usual_lifetime` steps in when the answer names none. The cap of 100 years keeps the
// multiplication by 1000 from wrapping around.
std::uint64_t TokenAnswer::end_ms(std::chrono::seconds usual_lifetime) const {
  constexpr std::uint64_t longest_lifetime_s = 100ull * 365 * 24 * 60 * 60;
  const std::uint64_t seconds =
      expires_in.value_or(static_cast<std::uint64_t>(usual_lifetime.count()));
  return static_cast<std::uint64_t>(now_micros() / 1000) +
         std::min(seconds, longest_lifetime_s) * 1000;
}

void refuse_answer(const std::exception& error) {
  // A text of the answer is what somebody's session said, and this message is kept and shown.
  std::string message = error.what();
  // Everything from the first `string "` to the last quote goes, so quotes within the text are
  // covered too: `got string "a"b", expected a number` becomes `got a string, expected a number`.
  const std::size_t text = message.find("string \""), end = message.rfind('"');
  if (text != message.npos) message.replace(text, end + 1 - text, "a string");
  throw LlmError(Kind::serde, message);
}

}  // namespace orvane::llm

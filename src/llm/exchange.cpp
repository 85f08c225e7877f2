#include "llm/exchange.h"

#include <algorithm>
#include <charconv>
#include <fmt/format.h>

#include "base/text.h"
#include "core/sanitize.h"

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

LlmError failure(const http::ClientError& error) {
  using http::ClientError;
  std::optional<std::uint16_t> status;
  if (error.status()) status = static_cast<std::uint16_t>(error.status());
  if (error.kind() == ClientError::Kind::too_long) {
    const bool is_success = error.status() >= 200 && error.status() < 300;
    return LlmError(Kind::provider, too_long(is_success ? longest_answer : longest_refusal),
                    {.failure_class = classify(error.status(), ""), .status = status});
  }
  // Whatever left us without an answer may pass, a missing network included.
  const bool passes = error.never_connected() ||
                      error.kind() == ClientError::Kind::could_not_connect ||
                      error.kind() == ClientError::Kind::timed_out ||
                      error.kind() == ClientError::Kind::connection_lost;
  return LlmError(Kind::http, error.what(),
                  {.failure_class = passes ? FailureClass::transient : FailureClass::permanent,
                   .status = status});
}

// --- How long to wait ----------------------------------------------------------------------------

// More seconds than a clock could take are no answer.
constexpr std::uint64_t longest_delay_secs = 366ull * 24 * 60 * 60;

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
  if (const auto milliseconds = number("retry-after-ms"))
    return Delay(std::min(*milliseconds, longest_delay_secs * 1000));
  if (const auto seconds = number("retry-after"))
    return std::chrono::seconds(std::min(*seconds, longest_delay_secs));
  return std::nullopt;
}

// Google's services tell it somewhere within the error's details, and ChatGPT accounts when their
// limit ends.
std::optional<Delay> delay_in(const json::Value& value, int depth = 0) {
  if (depth > 32) return std::nullopt;
  if (value.is_array()) {
    for (const json::Value& element : value.get_array())
      if (const auto delay = delay_in(element, depth + 1)) return delay;
  } else if (value.is_object()) {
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

// Some services, and most proxies, repeat the request in their refusals. It is what somebody's
// session said.
std::string without_question(std::string text, std::string_view question) {
  constexpr std::size_t piece = 24, shortest = 48;
  for (std::size_t at = 0; at + piece <= text.size(); at += piece) {
    const std::size_t found = question.find(std::string_view(text).substr(at, piece));
    if (found == question.npos) continue;
    std::size_t begin = at, before = found;
    while (begin > 0 && before > 0 && text[begin - 1] == question[before - 1]) --begin, --before;
    std::size_t end = at + piece, behind = found + piece;
    while (end < text.size() && behind < question.size() && text[end] == question[behind])
      ++end, ++behind;
    if (end - begin < shortest) continue;
    text.replace(begin, end - begin, "[...]");
    at = begin;
  }
  return text::to_valid_utf8(text);
}

std::string cut(std::string_view text, std::size_t bytes) {
  const std::string_view beginning = text::first_bytes(text, bytes);
  return std::string(beginning) + (beginning.size() < text.size() ? "…" : "");
}

}  // namespace

std::optional<Delay> parse_retry_delay(std::string_view text) {
  if (!text.ends_with('s')) return std::nullopt;
  text.remove_suffix(1);
  const std::size_t point = std::min(text.find('.'), text.size());
  const auto seconds = whole_number(text.substr(0, point));
  const std::string_view fraction = text.substr(std::min(point + 1, text.size()));
  if (!seconds || fraction.find_first_not_of("0123456789") != fraction.npos) return std::nullopt;
  const std::string thousandths = (std::string(fraction) + "000").substr(0, 3);
  return std::chrono::seconds(std::min(*seconds, longest_delay_secs)) +
         Delay(*whole_number(thousandths));
}

std::string excerpt(std::string_view text, std::size_t bytes) {
  return cut(Sanitizer().clean_beginning(text::to_valid_utf8(text), bytes), bytes);
}

LlmError refusal(const http::Client::Response& response, std::string_view question) {
  const std::string& body = response.body;
  // By the whole text: what is cut off may be the reason.
  LlmError::Circumstances circumstances{.failure_class = classify(response.status, body),
                                        .status = static_cast<std::uint16_t>(response.status),
                                        .retry_after = delay_in(response.headers)};
  const auto should_retry = response.headers.find_text("x-should-retry");
  if (should_retry == "true" && circumstances.failure_class == FailureClass::permanent)
    circumstances.failure_class = FailureClass::transient;
  if (should_retry == "false" && (response.status == 408 || response.status == 409))
    circumstances.failure_class = FailureClass::permanent;
  if (body.size() > longest_refusal)
    return LlmError(Kind::provider, too_long(longest_refusal), circumstances);
  if (!circumstances.retry_after) circumstances.retry_after = delay_in(json::parse_or_null(body));
  const std::string text = without_question(excerpt(body, 4 * longest_excerpt), question);
  return LlmError(Kind::provider, cut(text, longest_excerpt), circumstances);
}

http::Client::Response send(http::Client& http, http::Client::Request request,
                            const http::Client::Receive& receive) {
  request.body_limit = longest_answer;
  if (!request.connect_timeout) request.connect_timeout = connect_timeout;
  try {
    return http.send(request, receive);
  } catch (const http::ClientError& error) {
    if (error.kind() == http::ClientError::Kind::stopped) throw Stopped();
    throw failure(error);
  }
}

http::Client::Response exchange(http::Client& http, http::Client::Request request,
                                const http::Client::Receive& receive) {
  const std::string question = request.body;
  http::Client::Response response = send(http, std::move(request), receive);
  if (!response.is_success()) throw refusal(response, question);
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

Url parsed_url(std::string_view text) {
  const auto url = Url::parse(text::trim(text));
  if (!url || (url->scheme != "http" && url->scheme != "https"))
    throw LlmError(Kind::not_configured, "the base URL must begin with http:// or https://");
  return *url;
}

Url api_url(std::string_view base, std::string_view path) {
  Url url = parsed_url(base);
  while (url.path.ends_with('/')) url.path.pop_back();
  if (url.path.ends_with(fmt::format("/{}", path))) return url;
  const std::string_view last = std::string_view(url.path).substr(url.path.rfind('/') + 1);
  const bool has_version = last.starts_with('v') && (last.size() == 2 || last.size() == 3) &&
                           last.find_first_not_of("0123456789", 1) == last.npos;
  url.path += fmt::format("{}/{}", has_version ? "" : "/v1", path);
  return url;
}

json::Value json_of(const http::Client::Response& response) {
  try {
    return json::parse(response.body, json::RepeatedKeys::refused);
  } catch (const json::ParseError& error) {
    // Most often a proxy's own page, or the address of something else.
    const auto type = response.headers.find_text("content-type");
    if (!type || type->find("json") != type->npos) refuse_answer(error);
    throw LlmError(Kind::serde, fmt::format("{} (the answer is {}, not JSON)", error.what(),
                                            excerpt(*type, 100)));
  }
}

const record::Table& TokenAnswer::table() {
  static const auto table = record::Table::of<TokenAnswer>("OidcTokenResponse", {
      record::required<&TokenAnswer::access_token>("access_token").holds_secrets(),
      record::optional<&TokenAnswer::refresh_token>("refresh_token").holds_secrets(),
      record::optional<&TokenAnswer::id_token>("id_token").holds_secrets(),
      record::optional<&TokenAnswer::expires_in>("expires_in"),
  });
  return table;
}

void refuse_answer(const std::exception& error) {
  // A text of the answer is what somebody's session said, and this message is kept and shown.
  std::string message = error.what();
  const std::size_t text = message.find("string \""), end = message.rfind('"');
  if (text != message.npos) message.replace(text, end + 1 - text, "a string");
  throw LlmError(Kind::serde, message);
}

}  // namespace orvane::llm

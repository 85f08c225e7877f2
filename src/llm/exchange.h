// One question to a provider's service and its answer, with the failures that all of them share.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/http_client.h"
#include "base/json.h"
#include "base/record.h"
#include "llm/error.h"
#include "llm/model.h"

namespace orvane::llm {

// Returns whatever the service answers. What leaves us without an answer is thrown: as LlmError, or
// as Stopped.
http::Client::Response send(http::Client& http, http::Client::Request request,
                            const http::Client::Receive& receive = {});

// Returns only a success: a refusal is thrown too.
http::Client::Response exchange(http::Client& http, http::Client::Request request,
                                const http::Client::Receive& receive = {});

// The same for a JSON body. The time is that of the whole call.
http::Client::Response post_json(http::Client& http, const Url& url, http::Headers headers,
                                 const json::Value& body, std::chrono::milliseconds timeout,
                                 const std::stop_token& stop);

// `base` is what people configure: with or without the version, with or without the path itself.
// Throws for what is no URL.
Url api_url(std::string_view base, std::string_view path);
Url parsed_url(std::string_view text);

// The JSON of an answer. Throws an LlmError of the kind `serde` when it is none.
json::Value json_of(const http::Client::Response& response);
[[noreturn]] void refuse_answer(const std::exception& error);

template <class T>
T read_answer(const json::Value& value) {
  try {
    return record::from_json<T>(value);
  } catch (const record::Error& error) {
    refuse_answer(error);
  }
}
template <class T>
T read_answer(const http::Client::Response& response) {
  return read_answer<T>(json_of(response));
}

// The tokens that an answer counts under these names. Counts that can't be read cost nobody the
// answer.
std::optional<Usage> usage_in(const json::Value& counts, std::string_view input,
                              std::string_view output);

// What sign-in services answer, those of language models and others.
struct TokenAnswer {
  std::string access_token;
  std::optional<std::string> refresh_token;
  std::optional<std::string> id_token;      // says who has signed in
  std::optional<std::uint64_t> expires_in;  // in seconds

  // In milliseconds since the Unix epoch. `usual_lifetime` counts where the service names none.
  std::uint64_t end_ms(std::chrono::seconds usual_lifetime) const;
  static const record::Table& table();
};

// --- For protocols with answers of their own -----------------------------------------------------

// What becomes of a request without a whole answer: an LlmError, or Stopped.
[[noreturn]] void throw_failure(const http::ClientError& error);
// What an answer with an error status becomes. `question` is the body that was sent, `sent` its
// headers: what the answer repeats of them is left out (llm/repeated_text.h).
LlmError refusal(const http::Client::Response& response, std::string_view question,
                 const http::Headers& sent = {});
// "30s", "1.5s"
std::optional<LlmError::Delay> parse_retry_delay(std::string_view text);
// For messages: without secrets, and cut.
std::string excerpt(std::string_view text, std::size_t bytes);

}  // namespace orvane::llm

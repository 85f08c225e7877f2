// Questions to services that hand out tokens.
#pragma once

#include <chrono>
#include <mutex>
#include <stop_token>
#include <string>
#include <string_view>

#include "base/http_client.h"
#include "base/url.h"

namespace orvane::llm {

struct TokenRequest {
  std::string_view label;  // begins messages: "google token exchange failed"
  std::string_view hint;   // what helps when the service refuses for good
  std::string url;
  // Without fields it is a plain question. No message repeats a value.
  QueryPairs form{};
  bool as_json = false;  // the fields are the members of an object
  http::Headers headers{};
  std::stop_token stop{};
  std::chrono::milliseconds timeout = std::chrono::minutes(1);
};

// Returns only a success. Throws an LlmError, of the kind `auth` where only the user can help, or
// Stopped.
http::Client::Response ask_for_token(http::Client& http, const TokenRequest& request);

// Returns whatever the service answers, for protocols in which a refusal may mean "not yet".
http::Client::Response ask_service(http::Client& http, const TokenRequest& request);
// What `ask_for_token` throws for a refusal.
[[noreturn]] void refuse_token(const http::Client::Response& answer, const TokenRequest& request);
// Why the service refuses, in its own words; empty when it gives no reason.
std::string reason_in(const http::Client::Response& answer, const TokenRequest& request);

// Throws for an address to which no token may go: it has to be secret on its way.
Url safe_service_url(std::string_view label, const std::string& text);

// For locks that are held while a service is asked: whoever waits for one can be stopped.
std::unique_lock<std::timed_mutex> lock_unless_stopped(std::timed_mutex& mutex,
                                                       const std::stop_token& stop);

}  // namespace orvane::llm

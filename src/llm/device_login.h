// Signing in on another device: a service gives out a code, its user enters that on a page of the
// service, and we ask until they have. RFC 8628 tells how; OpenAI has a way of its own
// (llm/openai_account.h).
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "base/http_client.h"
#include "base/json.h"
#include "llm/exchange.h"

namespace orvane::llm {

// The user has said no, or nothing in time.
class NotAuthorized : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

struct DeviceCode {
  std::string url;
  std::string user_code;  // empty when the address holds it
};

// Whoever signs in.
struct DeviceUser {
  std::chrono::milliseconds patience;
  std::function<void(const DeviceCode&)> show;
  std::function<void(std::chrono::milliseconds)>
      pause{};  // between questions; it sleeps without one
};

// One that keeps to RFC 8628.
struct DeviceService {
  std::string_view name;  // begins messages
  std::string code_url;
  std::string token_url;
  std::string client_id;
  std::string_view scope;
  std::chrono::seconds margin{};  // added to the pauses that it asks for
};

// What an OpenID Connect provider publishes about itself.
DeviceService discover_service(http::Client& http, const std::string& issuer,
                               const std::string& client_id);

// Throws an LlmError, or NotAuthorized.
TokenAnswer log_in_by_device(http::Client& http, const DeviceService& service,
                             const DeviceUser& user);

// --- For services with a way of their own --------------------------------------------------------

struct Polling {
  std::string_view name;
  std::chrono::milliseconds patience;
  std::chrono::seconds interval;
};

// The number of seconds that a service asks for, within reason.
std::chrono::seconds at_least_a_second(std::uint64_t seconds);

// Asks until there is an answer. `ask` may take as long as it is told, and may change the interval.
json::Value poll(Polling polling, const DeviceUser& user,
                 const std::function<std::optional<json::Value>(
                     std::chrono::milliseconds timeout, std::chrono::seconds& interval)>& ask);

}  // namespace orvane::llm

#include "cli/hook/delivery.h"

#include <algorithm>
#include <charconv>

namespace orvane::cli {

using std::chrono::milliseconds;
using std::chrono::seconds;

HookClient::Answer HookClient::get(std::string_view url, std::string_view token, milliseconds timeout) {
  return send({.timeout = timeout}, url, token);
}

HookClient::Answer HookClient::post(std::string_view url, std::string_view token, std::string body,
                                    milliseconds timeout) {
  http::Client::Request request{.method = "POST", .body = std::move(body), .timeout = timeout};
  request.headers.add("Content-Type", "application/json");
  return send(std::move(request), url, token);
}

HookClient::Answer HookClient::send(http::Client::Request request, std::string_view url,
                                    std::string_view token) {
  const auto parsed = Url::parse(url);
  if (!parsed) return {.text = "the server URL is not valid"};
  request.url = *parsed;
  request.headers.add("x-orvane-client", "hook");
  if (!token.empty()) request.headers.add("Authorization", "Bearer " + std::string(token));
  request.connect_timeout = seconds(2);
  // The events of a whole day pass here: no proxy gets to see them.
  request.is_direct = true;
  try {
    http::Client::Response response = http_.send(request);
    return {response.status, std::move(response.body)};
  } catch (const http::ClientError& error) {
    return {.text = error.what()};
  }
}

seconds minutes_or(const ProcessEnv& env, std::string_view variable, seconds usual) {
  const std::string text = env.text(variable).value_or("");
  unsigned long long minutes = 0;
  const char* const begin = text.data() + text.starts_with('+');
  const char* const end = text.data() + text.size();
  const auto [rest, failure] = std::from_chars(begin, end, minutes);
  if (failure != std::errc() || rest != end || minutes == 0) return usual;
  return std::chrono::minutes(std::min(minutes, 60ull));
}

}  // namespace orvane::cli

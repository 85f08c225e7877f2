// The requests of hooks to the server. An agent waits for some of them, so each has a time limit, and
// none of them throws.
#pragma once

#include <chrono>
#include <string>
#include <string_view>

#include "base/http_client.h"
#include "base/process_env.h"

namespace orvane::cli {

class HookClient {
 public:
  struct Answer {
    int status = 0;    // 0: none came within the time
    std::string text;  // the body, or why there is none

    bool is_success() const { return status >= 200 && status < 300; }
  };

  // An empty token: none. `timeout` is for the whole exchange.
  Answer get(std::string_view url, std::string_view token, std::chrono::milliseconds timeout);
  Answer post(std::string_view url, std::string_view token, std::string body,
              std::chrono::milliseconds timeout);

 private:
  Answer send(http::Client::Request request, std::string_view url, std::string_view token);

  http::Client http_;
};

// Users set the time limits of hooks in whole minutes, at most 60. Anything else than a number from 1 on
// leaves the usual limit, which is a few seconds.
std::chrono::seconds minutes_or(const ProcessEnv& env, std::string_view variable,
                                std::chrono::seconds usual);

}  // namespace orvane::cli

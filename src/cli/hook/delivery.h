// The requests of hooks to the server. An agent waits for some of them, so each has a time limit, and
// none of them throws.
#pragma once

#include <chrono>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/http_client.h"
#include "base/process_env.h"

namespace orvane::cli {

class HookClient {
 public:
  struct Answer {
    int status = 0;    // 0: none came within the time
    std::string text;  // the body, or why there is none
    http::Headers headers{};
    bool nobody_listens = false;

    // Somebody took the request and said nothing, or not all.
    bool is_silence() const { return status == 0 && !nobody_listens; }
    bool is_success() const { return status >= 200 && status < 300; }
  };

  // An empty token: none. `timeout` is for the whole exchange.
  Answer get(std::string_view url, std::string_view token, std::chrono::milliseconds timeout,
             http::Headers headers = {});
  Answer post(std::string_view url, std::string_view token, std::string body,
              std::chrono::milliseconds timeout);

 private:
  Answer send(http::Client::Request request, std::string_view url, std::string_view token);

  http::Client http_;
};

// What `POST /hook/batch` says of the events that it was given.
struct BatchAnswer {
  std::vector<std::string> outcomes;  // one for each event; an empty one says that it is to come again
  std::optional<std::size_t> failed;  // the event that the server could not store. It has left those
                                      // behind it alone.
};
// Nothing when the text is no such answer.
std::optional<BatchAnswer> read_batch_answer(std::string_view text, std::size_t events);

// What that means for an event: its server has it, will never take it, or has to get it again.
enum class Reception { delivered, refused, again };
Reception reception_of(std::string_view outcome);

// Users set the time limits of hooks in whole minutes, at most 60. Anything else than a number from 1 on
// leaves the usual limit, which is a few seconds.
std::chrono::seconds minutes_or(const ProcessEnv& env, std::string_view variable,
                                std::chrono::seconds usual);

}  // namespace orvane::cli

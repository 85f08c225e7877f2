// What a handler answers, and how its head is written.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "base/files.h"
#include "base/http.h"
#include "base/json.h"

namespace orvane::http {

class EventStream;

struct Response {
  int status = 200;
  Headers headers{};
  std::string body{};
  // In place of a body:
  std::shared_ptr<EventStream> events{};            // see base/event_stream.h
  std::shared_ptr<const files::SharedFile> file{};  // read while it is sent, so it may be of any size

  static Response json(const json::Value& value, int status = 200);
  static Response text(std::string_view text, int status = 200);

  // Of the body, as it is now: a file may still change.
  std::uint64_t length() const;
  // The status line and all headers, with the empty line behind them.
  std::string head(std::uint64_t length, bool keep_alive) const;
};

}  // namespace orvane::http

// An answer that goes on: events that reach the caller as they happen (text/event-stream).
//
//   auto events = std::make_shared<http::EventStream>();
//   watchers.push_back(events);  // any thread may send, at any time
//   http::Response response;
//   response.events = events;
//
// An open stream holds no thread. The server keeps it alive with a comment now and then, and ends
// it when it drains.
#pragma once

#include <functional>
#include <mutex>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

namespace orvane::http {

class EventStream {
 public:
  // How one event is written. `data` may have several lines.
  static std::string event(std::string_view data);

  // The data of each event in what was written so.
  static std::vector<std::string> data_in(std::string_view events);

  void send(std::string_view data);
  // The caller still gets what was sent before.
  void end();

  // Fires when the caller has gone or the server ends the stream. What is sent from then on is
  // dropped.
  std::stop_token closed() const { return closed_.get_token(); }

 private:
  friend class Server;
  struct Sent {
    std::string text;
    bool is_last;
  };

  // `wake` is called from any thread when there is something to take.
  void attach(std::function<void()> wake);
  Sent take();
  void close();

  std::mutex lock_;
  std::string sent_;
  bool ended_ = false;
  std::function<void()> wake_;
  std::stop_source closed_;
};

}  // namespace orvane::http

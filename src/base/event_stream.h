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

#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

namespace orvane::http {

// One event of somebody else's stream.
struct Event {
  std::string name{};  // empty where the sender gave it none
  std::string data{};  // its lines joined by "\n"
};

// Takes a stream apart while it arrives:
//
//   EventReader events;
//   client.send(request, [&](const auto&, std::string_view piece) {
//     events.add(piece);
//     while (const auto event = events.next()) ...
//   });
class EventReader {
 public:
  // Throws a ClientError when an event gets longer than any honest one.
  void add(std::string_view piece);
  // Some senders leave out the blank line behind their last event.
  void end() { add("\n\n"); }
  // The next event that is whole. What has no data, such as a comment, is none.
  std::optional<Event> next();

 private:
  void take_line(std::string_view line);

  std::string line_;  // the beginning of one
  std::optional<Event> event_;
  std::string name_;
  std::deque<Event> whole_;
};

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

// The Model Context Protocol over standard input and output: one client, one message a line.
#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <stop_token>
#include <string>
#include <thread>

#include "base/workers.h"
#include "mcp/message.h"

namespace orvane::mcp {

class StdioTransport {
 public:
  // Answers one message. Any number of threads call it at once.
  using Receive =
      std::function<Reply(const json::Value& message, Peer& client, const std::stop_token& gone)>;

  // Serves from now on. `on_end` is called when the client has closed its side.
  StdioTransport(Receive receive, std::function<void()> on_end);
  ~StdioTransport();

  // Whether a client ever said anything.
  bool was_used() const { return was_used_; }
  // For what the client did not ask for, too.
  void send(const json::Value& message);
  // Tells the calls that run that nobody waits for them.
  void cancel() { cancelled_.request_stop(); }
  // Lets running calls end. Returns false when some still run after `grace`.
  bool drain(std::chrono::milliseconds grace);

 private:
  void read();
  void take(std::string line);
  void answer(const std::string& line);

  const Receive receive_;
  Peer client_;
  std::stop_source cancelled_;
  std::atomic<bool> was_used_ = false;

  std::mutex lock_;
  std::condition_variable none_runs_;
  int running_ = 0;
  std::mutex output_;  // one answer after the other

  int wake_[2];  // a pipe: the reader waits for input and for its end
  Workers workers_;
  std::thread reader_;
};

}  // namespace orvane::mcp

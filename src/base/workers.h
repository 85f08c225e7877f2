// Threads that run plain blocking functions.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <list>
#include <mutex>
#include <string>
#include <thread>

namespace orvane {

// A thread is created when a job finds none free, up to the bound; beyond it jobs wait in their order.
// Threads stay until the end: an idle one costs a few kilobytes, a new one a tenth of a millisecond.
class Workers {
 public:
  // `name` is what system tools show of the threads (15 characters at most).
  Workers(std::string name, std::size_t most) : name_(std::move(name)), most_(most) {}
  // Runs what is queued and waits for it.
  ~Workers();
  Workers(const Workers&) = delete;
  Workers& operator=(const Workers&) = delete;

  // A job that throws ends the program: it has nobody to tell.
  void run(std::function<void()> job);

 private:
  void work();

  const std::string name_;
  const std::size_t most_;
  std::mutex lock_;
  std::condition_variable job_arrived_;
  std::deque<std::function<void()>> jobs_;
  std::size_t idle_ = 0;
  bool ending_ = false;
  std::list<std::thread> threads_;
};

}  // namespace orvane

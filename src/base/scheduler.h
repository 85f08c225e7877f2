// Work that a server does again and again beside its requests:
//
//   scheduler.every(15min, "idle-ends", [&](const std::stop_token& stop) { ... });
//
// Each job has a thread of its own: one that takes minutes holds up no other, and one that waits costs
// nothing.
#pragma once

#include <chrono>
#include <functional>
#include <future>
#include <list>
#include <string>
#include <thread>

namespace orvane {

class Scheduler {
 public:
  using Job = std::function<void(const std::stop_token&)>;

  // Runs the job now, and again each time that `interval` has passed since it ended. What it throws is
  // logged. `name` is what system tools show of the thread (15 characters at most).
  void every(std::chrono::seconds interval, std::string name, Job job);

  // Returns false when a job takes longer than `grace` to end.
  bool stop(std::chrono::milliseconds grace);

 private:
  struct Running {
    std::promise<void> ended;
    std::jthread thread{};
  };
  std::list<Running> jobs_;
};

}  // namespace orvane

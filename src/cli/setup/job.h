// The `orvane setup --yes` behind the page: one at a time.
#pragma once

#include <condition_variable>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "base/json.h"

namespace orvane::cli {

class SetupJob {
 public:
  // Returns false while one runs.
  bool start(std::vector<std::string> command, std::vector<std::string> agents);

  // What it has printed from line `from` on, and whether it has ended.
  json::Value progress(std::size_t from) const;

  enum class State { none, running, done, failed };
  State state() const;
  State wait() const;  // for its end

 private:
  void run(const std::vector<std::string>& command);

  mutable std::mutex lock_;
  mutable std::condition_variable ended_;
  State state_ = State::none;
  std::vector<std::string> lines_;
  std::vector<std::string> agents_;
  std::jthread thread_;  // last: it uses all others
};

}  // namespace orvane::cli

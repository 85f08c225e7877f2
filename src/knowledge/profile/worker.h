// Runs passes over the profiles beside the server's requests: after sessions have ended, and with a
// rest between them, because each looks through all projects.
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <stop_token>

#include "knowledge/profile/pass.h"

namespace orvane::knowledge {

class ProfileWorker {
 public:
  // The pass has to outlive it.
  explicit ProfileWorker(ProfilePass& pass, std::chrono::seconds rest = std::chrono::hours(1))
      : pass_(pass), rest_(rest) {}

  // Until it is stopped.
  void run(const std::stop_token& stop);
  // A session has ended.
  void wake();

 private:
  ProfilePass& pass_;
  const std::chrono::seconds rest_;

  std::mutex lock_;
  std::condition_variable_any woken_;
  bool has_news_ = false;
};

}  // namespace orvane::knowledge

#include "base/workers.h"

#include <pthread.h>

#include <system_error>

namespace orvane {

Workers::~Workers() {
  {
    const std::lock_guard lock(lock_);
    ending_ = true;
  }
  job_arrived_.notify_all();
  for (std::thread& thread : threads_) thread.join();
}

void Workers::run(std::function<void()> job) {
  const std::lock_guard lock(lock_);
  jobs_.push_back(std::move(job));
  if (jobs_.size() > idle_ && threads_.size() < most_) {
    try {
      threads_.emplace_back([this] { work(); });
    } catch (const std::system_error&) {
      // The system gives no more threads. The job waits, as beyond the bound.
    }
  }
  job_arrived_.notify_one();
}

void Workers::work() {
  pthread_setname_np(pthread_self(), name_.c_str());
  std::unique_lock lock(lock_);
  for (;;) {
    ++idle_;
    job_arrived_.wait(lock, [&] { return ending_ || !jobs_.empty(); });
    --idle_;
    if (jobs_.empty()) return;
    const std::function<void()> job = std::move(jobs_.front());
    jobs_.pop_front();
    lock.unlock();
    job();
    lock.lock();
  }
}

}  // namespace orvane

/*
 * Gives each job a thread that runs it, logs what it throws and pauses, until a stop is requested.
 * The thread then fulfils a promise, on which stop waits with a time limit, as joining has none.
 */
#include "base/scheduler.h"

#include <pthread.h>

#include "base/error.h"
#include "base/log.h"
#include "base/pause.h"

namespace orvane {
namespace {

constexpr log::Target log_scheduler{"orvane_base::scheduler"};

void run_until_stopped(std::chrono::seconds interval, const std::string& name,
                       const Scheduler::Job& job, const std::stop_token& stop) {
  while (!stop.stop_requested()) {
    try {
      job(stop);
    } catch (const std::exception& error) {
      log_scheduler.warn("scheduled job failed", {{"job", name}, {"error", describe(error)}});
    }
    pause_for(interval, stop);
  }
}

}  // namespace

void Scheduler::every(std::chrono::seconds interval, std::string name, Job job) {
  // The thread keeps a reference to this entry; a list never moves its entries when more are
  // added.
  Running& running = jobs_.emplace_back();
  running.thread = std::jthread([=, &running](const std::stop_token& stop) {
    pthread_setname_np(pthread_self(), name.c_str());
    run_until_stopped(interval, name, job, stop);
    running.ended.set_value();
  });
}

bool Scheduler::stop(std::chrono::milliseconds grace) {
  // One deadline for all jobs together, not a grace for each.
  const auto deadline = std::chrono::steady_clock::now() + grace;
  for (Running& job : jobs_) job.thread.request_stop();
  bool all_ended = true;
  // A promise gives out its future only once, so stop may be called once per scheduler.
  for (Running& job : jobs_)
    all_ended &= job.ended.get_future().wait_until(deadline) == std::future_status::ready;
  return all_ended;
}

}  // namespace orvane

// Works off the queue of ended sessions beside the server's requests, one after the other.
//
// Nothing is lost by a model that is away: what fails is tried again later, and while the provider
// refuses everybody (an empty account, a wrong key) the whole queue waits.
#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <stop_token>
#include <string>

#include "knowledge/sessions/consolidator.h"
#include "knowledge/stored_pause.h"
#include "llm/error.h"
#include "store/sessions/consolidation_queue.h"

namespace orvane::knowledge {

class SessionWorker {
 public:
  // Both have to outlive it. After a refusal the queue waits for `cooldown`, or as long as the
  // provider says, unless the model has answered others since: `answered_at` tells when it did
  // last.
  SessionWorker(Store& store, Consolidator& consolidator, std::chrono::seconds cooldown,
                StoredPause last_pause = {}, std::function<Micros()> answered_at = {});

  // Works off what is due, and goes on with what comes until it is stopped. Fails only where the
  // database does.
  void run(const std::stop_token& stop);
  // Something has come.
  void wake();
  // Somebody has found that the model answers: nothing waits any longer.
  void resume();

  void add_pause(consolidation_queue::Report& report) const;

 private:
  using Job = consolidation_queue::Job;

  bool is_paused() const;
  bool has_answered_since() const;  // the pause began; with the lock
  void pause(const LlmError& refusal);

  void hurry();
  void work_off_due(const std::stop_token& stop);
  // False when the server ends.
  bool work_on(const Job& job, const std::stop_token& stop);
  void end_well(const Job& job, const PageOutcome& outcome);
  void end_badly(const Job& job, const std::exception& error);

  Store& store_;
  Consolidator& consolidator_;
  const std::chrono::seconds cooldown_;
  StoredPause stored_pause_;  // the worker's own
  const std::function<Micros()> answered_at_;
  // One server at a time has the queue: what was begun before was begun by one that is gone.
  const Micros began_at_ = now_micros();

  mutable std::mutex lock_;
  std::condition_variable_any woken_;
  bool has_news_ = false;
  Micros paused_at_ = 0, paused_until_ = 0;
  bool is_empty_ = false;  // the account, when the pause began
  std::string pause_reason_;
  std::map<Uuid, Micros> refused_;  // sessions, and when that was first; the worker's own
  int refusals_ = 0;                // in a row, likewise
};

// After so many attempts, when to try again. Nothing for failures that come back with each attempt.
std::optional<std::chrono::seconds> delay_after(const std::exception& error, int attempts);

}  // namespace orvane::knowledge

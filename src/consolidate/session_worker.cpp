/*
 * Works off a queue of sessions whose pages a language model is to write. run claims due jobs one
 * after another, and work_on passes the result to end_well or end_badly, or releases the job when
 * it is stopped. A refusal that would hit every session pauses the whole queue instead of sending
 * the job through the retry delays, and a written page clears that pause. lock_ guards the pause
 * and the wake-up flag, and is not held while a job is worked on.
 */
#include "consolidate/session_worker.h"

#include <algorithm>

#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "consolidate/error.h"
#include "llm/error.h"

namespace orvane::consolidate {
namespace {

using namespace std::chrono_literals;
using std::chrono::microseconds;
using std::chrono::seconds;

constexpr log::Target log_worker{"orvane_consolidate::session_worker"};

constexpr Micros micros(microseconds time) {
  return time.count();
}

// The provider would refuse every other session too.
const LlmError* refusal_of_all(const std::exception& error) {
  const auto* llm = find_in_chain<LlmError>(error);
  if (!llm) return nullptr;
  // A missing status becomes 0, which lies outside 401 to 404.
  const int status = llm->status().value_or(0);
  const bool is_about_account = llm->failure_class() == FailureClass::quota_exhausted ||
                                llm->kind() == LlmError::Kind::auth ||
                                llm->kind() == LlmError::Kind::not_configured;
  return is_about_account || (status >= 401 && status <= 404) ? llm : nullptr;
}

// Whether another try would end the same way. An LlmError in the chain decides before a
// ConsolidateError does, and an error that is neither counts as passing, so it is tried again
// while attempts last.
bool comes_back(const std::exception& error) {
  if (const auto* llm = find_in_chain<LlmError>(error))
    return llm->failure_class() == FailureClass::permanent;
  const auto* own = find_in_chain<ConsolidateError>(error);
  if (!own) return false;
  using enum ConsolidateError::Kind;
  return own->kind() != session_page_contended && own->kind() != session_not_found;
}

}  // namespace

// The wait before the next attempt, or none where the job is given up. Ordinary failures get no
// further delay once attempts reaches 5, while a provider that could not be reached is tried on
// until most_attempts.
std::optional<seconds> delay_after(const std::exception& error, int attempts) {
  constexpr int usual_attempts = 5;
  if (comes_back(error)) return std::nullopt;
  const auto* llm = find_in_chain<LlmError>(error);
  const bool is_unreached = llm && llm->is_unreachable();
  if (attempts >= (is_unreached ? consolidation_queue::most_attempts : usual_attempts))
    return std::nullopt;
  // Only unreached providers get here: 5 attempts give 30 minutes, 6 an hour, 7 two hours, and 8
  // or more four hours, as the exponent stops at 3.
  if (attempts >= usual_attempts) return 30min * (1 << std::min(attempts - usual_attempts, 3));
  // 1 attempt gives 30 seconds, 2 give one minute, 3 two and 4 four. The max keeps 0 attempts from
  // shifting by a negative number, which is undefined.
  return 30s * (1 << std::max(attempts - 1, 0));
}

// --- Pauses --------------------------------------------------------------------------------------

bool SessionWorker::is_paused() const {
  const std::lock_guard guard(lock_);
  return paused_until_ > now_micros();
}

void SessionWorker::pause(const LlmError& refusal) {
  // std::clamp needs a lower bound that is not above the upper one, so a cooldown beyond an hour
  // raises the limit too. With a cooldown of 10 minutes, no hint from the provider gives 10
  // minutes, and a hint of 3 hours is cut to one.
  const auto most = std::max<std::chrono::milliseconds>(1h, cooldown_);
  auto time =
      std::clamp<std::chrono::milliseconds>(refusal.retry_after().value_or(0ms), cooldown_, most);
  // A chain of providers knows when the first of them may be asked again.
  if (refusal.kind() == LlmError::Kind::fallback_quota_exhausted)
    time = refusal.retry_after().value_or(time);
  log_worker.warn("the language model refuses everything; queued session consolidation pauses",
                  {{"cooldown_secs", time / 1s}, {"error", refusal.what()}});
  const std::lock_guard guard(lock_);
  paused_until_ = now_micros() + micros(time);
  pause_reason_ = text::shortened_to_characters(refusal.what(), 200);
}

void SessionWorker::resume() {
  const std::lock_guard guard(lock_);
  paused_until_ = 0;
}

void SessionWorker::add_pause(consolidation_queue::Report& report) const {
  const std::lock_guard guard(lock_);
  // pause_reason_ outlives the pause, so the time alone decides whether there is something to
  // report.
  if (paused_until_ <= now_micros()) return;
  report.paused_until = rfc3339(paused_until_);
  report.pause_reason = pause_reason_;
}

// --- Jobs ----------------------------------------------------------------------------------------

void SessionWorker::run(const std::stop_token& stop) {
  while (!stop.stop_requested()) {
    work_off_due(stop);
    // Jobs that failed become due by themselves.
    std::unique_lock guard(lock_);
    // The flag is checked before waiting, so a wake that came during the work is not lost. Without
    // one, this returns after 15 seconds or on a stop request.
    woken_.wait_for(guard, stop, 15s, [&] { return has_news_; });
    has_news_ = false;
  }
}

void SessionWorker::wake() {
  {
    // Under the lock the flag can't change between the waiter's check and its sleep, where the
    // notification would be missed.
    const std::lock_guard guard(lock_);
    has_news_ = true;
  }
  woken_.notify_all();
}

void SessionWorker::work_off_due(const std::stop_token& stop) {
  // Checked before each claim, because the job just finished may have caused a pause.
  while (!stop.stop_requested() && !is_paused()) {
    const auto job = store_.write("claim_session_consolidation", [&](db::Connection& db) {
      return consolidation_queue::claim(db, now_micros(), began_at_);
    });
    if (!job || !work_on(*job, stop)) return;
  }
}

// False means that the work was stopped and nothing more must be claimed. A failed job still gives
// true, so that the next one follows.
bool SessionWorker::work_on(const Job& job, const std::stop_token& stop) {
  try {
    const auto session =
        store_.read([&](db::Connection& db) { return sessions::find(db, job.session); });
    if (!session) return true;  // purged, and its jobs with it
    end_well(job, consolidator_.consolidate(
                      {.session = *session, .caller = {.actor = session->actor()}, .stop = stop}));
  } catch (const llm::Stopped&) {
    // Being stopped is no failure of the job, so it goes back without passing through end_badly.
    store_.write("release_session_consolidation",
                 [&](db::Connection& db) { consolidation_queue::release(db, job, now_micros()); });
    return false;
  } catch (const std::exception& error) {
    end_badly(job, error);
  }
  return true;
}

void SessionWorker::end_well(const Job& job, const PageOutcome& outcome) {
  constexpr int most_requeued = 10;
  const bool is_written = outcome.what == PageOutcome::What::written;
  const int requeued = store_.write("complete_session_consolidation", [&](db::Connection& db) {
    const Micros now = now_micros();
    consolidation_queue::complete(db, job, now);
    // A written page shows that the provider answers again, so up to 10 jobs that failed for want
    // of it are queued anew, in the same write that completes this one. A skipped page is no such
    // proof.
    return is_written ? consolidation_queue::requeue_unreached(db, now, most_requeued) : 0;
  });
  if (!is_written) {
    log_worker.info(
        "session page was written by a person or an agent; queued consolidation skipped",
        {{"session", job.session.text()}, {"generation", job.generation}});
    return;
  }
  resume();
  log_worker.info("queued LLM consolidation written", {{"session", job.session.text()},
                                                       {"generation", job.generation},
                                                       {"attempts", job.attempts},
                                                       {"path", outcome.path}});
  if (requeued > 0)
    log_worker.info("requeued transport-failed session consolidation jobs after provider recovery",
                    {{"requeued", requeued}});
}

void SessionWorker::end_badly(const Job& job, const std::exception& error) {
  // By then the others had their turn: what is refused may be this one session after all.
  constexpr Micros turn = 3600 * micros_per_second;
  const Micros now = now_micros();
  if (const LlmError* const refusal = refusal_of_all(error)) {
    pause(*refusal);
    const bool is_empty = refusal->failure_class() == FailureClass::quota_exhausted;
    store_.write("release_session_consolidation", [&](db::Connection& db) {
      // With an exhausted quota the job is due at once and waits for the pause alone. Other
      // refusals put it back by an hour.
      consolidation_queue::release(db, job, is_empty ? now : now + turn);
    });
    return;
  }
  const auto* own = find_in_chain<ConsolidateError>(error);
  // A session with nothing to tell is finished, not failed. This has to come before delay_after,
  // which would give the job up and have it logged as an error.
  if (own && own->kind() == ConsolidateError::Kind::empty_session) {
    store_.write("complete_session_consolidation",
                 [&](db::Connection& db) { consolidation_queue::complete(db, job, now); });
    return;
  }
  const std::string summary = failure_summary(error);
  const auto delay = delay_after(error, job.attempts);
  store_.write("fail_session_consolidation", [&](db::Connection& db) {
    consolidation_queue::fail(db, job, summary,
                              delay ? std::optional(now + micros(*delay)) : std::nullopt, now);
  });
  constexpr std::string_view again = "queued LLM consolidation failed; queued for retry";
  constexpr std::string_view for_good =
      "queued LLM consolidation exhausted retries; heuristic page remains";
  (log_worker.*(delay ? &log::Target::warn : &log::Target::error))(delay ? again : for_good,
                                                                   {{"error", describe(error)},
                                                                    {"session", job.session.text()},
                                                                    {"generation", job.generation},
                                                                    {"attempts", job.attempts}});
}

}  // namespace orvane::consolidate

/*
 * Takes queued sessions one at a time, has the consolidator make their pages and books each
 * outcome in the queue. run() repeats work_off_due(), which claims jobs until none is left, a
 * pause holds or the server stops; work_on() passes each result to end_well() or end_badly(). When
 * the model refuses everybody, pause() sets a time, and claiming rests until it has passed, the
 * model has answered since, or resume() lifts it. lock_ guards the pause fields and has_news_,
 * while refused_, refusals_ and stored_pause_ belong to the thread of run() once it works.
 */
#include "knowledge/sessions/worker.h"

#include <algorithm>

#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "knowledge/error.h"
#include "knowledge/retry.h"
#include "llm/error.h"
#include "store/sessions/listing.h"

namespace orvane::knowledge {
namespace {

using namespace std::chrono_literals;
using std::chrono::microseconds;
using std::chrono::seconds;

constexpr log::Target log_worker{"orvane_consolidate::session_worker"};

constexpr Micros micros(microseconds time) {
  return time.count();
}

// At least as long as the cooldown, so that the bounds of the clamp in pause() can't cross: a
// cooldown of 5 min gives 1 h, one of 2 h gives 2 h.
constexpr seconds longest_pause(seconds cooldown) {
  return std::max<seconds>(1h, cooldown);
}

}  // namespace

std::optional<seconds> delay_after(const std::exception& error, int attempts) {
  constexpr int usual = 5;
  const bool is_away = is_unreached(error);
  // Failures to reach the provider may go on up to the queue's own limit, others only up to what
  // most_attempts() allows for them.
  if (comes_back(error) ||
      attempts >= (is_away ? consolidation_queue::most_attempts : most_attempts(error, usual)))
    return std::nullopt;
  // From the fifth attempt on the steps count anew, on a base of 30 min, and stop at the fourth:
  // attempts 5, 6, 7 and 8 give steps 1, 2, 3 and 4, and attempt 20 still gives 4.
  if (attempts >= usual) return pause_after(std::min(attempts - usual, 3) + 1, 30min);
  return pause_after(attempts, 30s);
}

// Fields are initialised in the order of the header, so stored_pause_ and began_at_ are ready when
// paused_until_ is worked out from them. paused_at_ stays 0, so an answer at any later time lifts
// a pause taken over from the last server.
SessionWorker::SessionWorker(Store& store, Consolidator& consolidator, seconds cooldown,
                             StoredPause last_pause, std::function<Micros()> answered_at)
    : store_(store),
      consolidator_(consolidator),
      cooldown_(cooldown),
      stored_pause_(std::move(last_pause)),
      answered_at_(std::move(answered_at)),
      // No pause is longer: the clock was wrong then, or is now.
      paused_until_(std::min(stored_pause_.until(), began_at_ + micros(longest_pause(cooldown)))),
      pause_reason_("the language model refused everything before the server was started anew") {}

// --- Pauses --------------------------------------------------------------------------------------

bool SessionWorker::is_paused() const {
  const std::lock_guard guard(lock_);
  return paused_until_ > now_micros() && !has_answered_since();
}

// A page written since then counts in every case, other answers only if the pause did not begin
// with an empty account.
bool SessionWorker::has_answered_since() const {
  if (consolidator_.written_at() > paused_at_) return true;
  // An account that is nearly empty still pays for small questions.
  return !is_empty_ && answered_at_ && answered_at_() > paused_at_;
}

void SessionWorker::pause(const LlmError& refusal) {
  // With a cooldown of 5 min, no hint from the provider gives 5 min, a hint of 20 min stays as it
  // is, and one of 3 h becomes 1 h.
  auto time = std::clamp<std::chrono::milliseconds>(refusal.retry_after().value_or(0ms), cooldown_,
                                                    longest_pause(cooldown_));
  // A chain of providers knows when the first of them may be asked again.
  if (refusal.kind() == LlmError::Kind::fallback_quota_exhausted)
    time = refusal.retry_after().value_or(time);
  log_worker.warn("the language model refuses everything; queued session consolidation pauses",
                  {{"cooldown_secs", time / 1s}, {"error", refusal.what()}});
  const std::lock_guard guard(lock_);
  paused_at_ = now_micros();
  is_empty_ = refusal.failure_class() == FailureClass::quota_exhausted;
  paused_until_ = paused_at_ + micros(time);
  pause_reason_ = text::shortened_to_characters(refusal.what(), 200);
  stored_pause_.begin(paused_until_);
}

void SessionWorker::add_pause(consolidation_queue::Report& report) const {
  if (!is_paused()) return;
  // is_paused() takes lock_ itself and the mutex is not recursive, so this guard must come after
  // that call.
  const std::lock_guard guard(lock_);
  report.paused_until = rfc3339(paused_until_);
  report.pause_reason = pause_reason_;
}

// --- Jobs ----------------------------------------------------------------------------------------

void SessionWorker::hurry() {
  store_.write("hurry_session_consolidation",
               [](db::Connection& db) { consolidation_queue::hurry(db, now_micros()); });
}

void SessionWorker::resume() {
  {
    // The lock has to end with this block: wake() takes it again and would hang, and the database
    // write in hurry() should not hold up whoever asks for the pause.
    const std::lock_guard guard(lock_);
    if (paused_until_ <= now_micros()) return;
    paused_until_ = 0;
  }
  hurry();
  wake();
}

void SessionWorker::run(const std::stop_token& stop) {
  // This must come before the first work_off_due(), where stored_pause_.end() clears the mark of a
  // new route.
  if (stored_pause_.has_new_route()) hurry();
  while (!stop.stop_requested()) {
    work_off_due(stop);
    // Jobs that failed become due by themselves.
    std::unique_lock guard(lock_);
    // Returns on wake(), on a stop request, or after 15 s at the latest. A wake() that came while
    // jobs were being worked on is kept in has_news_, so the wait then ends at once.
    woken_.wait_for(guard, stop, 15s, [&] { return has_news_; });
    has_news_ = false;
  }
}

void SessionWorker::wake() {
  {
    const std::lock_guard guard(lock_);
    has_news_ = true;
  }
  woken_.notify_all();
}

void SessionWorker::work_off_due(const std::stop_token& stop) {
  // is_paused() is also false when the model has answered during a pause whose time still runs;
  // resume() then clears that time and hurries the jobs. With no time left to clear it does
  // nothing.
  if (!is_paused()) resume();  // what was refused need not wait for its turn either
  while (!stop.stop_requested() && !is_paused()) {
    stored_pause_.end();
    const auto job = store_.write("claim_session_consolidation", [&](db::Connection& db) {
      // The start time lets the queue tell claims of an earlier server from those of this one.
      return consolidation_queue::claim(db, now_micros(), began_at_);
    });
    if (!job || !work_on(*job, stop)) return;
  }
}

bool SessionWorker::work_on(const Job& job, const std::stop_token& stop) {
  // Whatever fails in here goes to end_badly(), failed reads of the database included. Writes that
  // fail inside the handlers are not caught and end run().
  try {
    const auto session = store_.read([&](db::Connection& db) {
      auto found = sessions::find(db, job.session);
      if (found) found->scope = sessions::main_project(db, found->id).value_or(found->scope);
      return found;
    });
    if (!session) return true;  // purged, and its jobs with it
    const bool has_news =
        store_.read([&](db::Connection& db) { return consolidation_queue::has_news(db, job); });
    if (!has_news) {
      store_.write("complete_session_consolidation", [&](db::Connection& db) {
        consolidation_queue::complete(db, job, now_micros());
      });
      return true;
    }
    end_well(job, consolidator_.consolidate(
                      {.session = *session, .caller = {.actor = session->actor()}, .stop = stop}));
  } catch (const llm::Stopped&) {
    // Being stopped is no failure of the job: it goes back to the queue, and false ends the loop
    // in work_off_due().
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
  // Only a written page shows that the model answers, so a skipped one leaves the count of
  // refusals in a row alone.
  if (is_written) refusals_ = 0;
  refused_.erase(job.session);
  // Completing the job and bringing back unreached ones happen in one write. Each written page
  // brings back at most 10, so a long backlog returns in portions.
  const int requeued = store_.write("complete_session_consolidation", [&](db::Connection& db) {
    const Micros now = now_micros();
    consolidation_queue::complete(db, job, now);
    return is_written ? consolidation_queue::requeue_unreached(db, now, most_requeued) : 0;
  });
  if (!is_written) {
    log_worker.info(
        "session page was written by a person or an agent; queued consolidation skipped",
        {{"session", job.session.text()}, {"generation", job.generation}});
    return;
  }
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
  constexpr Micros turn = micros_per_hour;
  const Micros now = now_micros();
  if (const LlmError* const refusal = refusal_of_all(error)) {
    // try_emplace keeps the time of the first refusal. A session refused at 10:00 and again at
    // 11:00, with another page written at 10:20, is alone: the fault lies with it, and the queue
    // need not pause.
    const auto [first, is_first] = refused_.try_emplace(job.session, now);
    const bool is_alone = !is_first && consolidator_.written_at() > first->second;
    // The count grows only for sessions that are not alone, since the right side is not evaluated
    // otherwise. Until it is enough to speak of everybody, the job steps back for an hour and the
    // next one is tried.
    if (!is_alone && !refuses_everybody(*refusal, ++refusals_)) {
      store_.write("put_off_session_consolidation", [&](db::Connection& db) {
        consolidation_queue::fail(db, job, failure_summary(error), now + turn, now);
      });
      return;  // the next one will show
    }
    if (!is_alone) pause(*refusal);
    const bool is_empty = refusal->failure_class() == FailureClass::quota_exhausted;
    if (is_empty || !is_alone) {
      store_.write("release_session_consolidation", [&](db::Connection& db) {
        // With an empty account, a session refused for the first time is due again as soon as the
        // pause ends. Otherwise it waits an hour, so that others go first and can show whether the
        // refusal is its own.
        consolidation_queue::release(db, job, is_empty && is_first ? now : now + turn);
      });
      return;
    }
  }
  const auto* own = find_in_chain<ConsolidateError>(error);
  // A session with nothing in it would fail the same way each time, so its job counts as done.
  if (own && own->kind() == ConsolidateError::Kind::empty_session) {
    store_.write("complete_session_consolidation",
                 [&](db::Connection& db) { consolidation_queue::complete(db, job, now); });
    return;
  }
  const std::string summary = failure_summary(error);
  // Ordinary failures come here, and so do sessions refused alone while the account is not empty.
  // Without a delay the job gets no next time, and the log entry is an error instead of a warning.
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

}  // namespace orvane::knowledge

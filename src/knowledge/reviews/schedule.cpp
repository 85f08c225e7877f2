/*
 * Works through the projects in a round: finishes open approvals, compares sessions where that is
 * due, then claims and reviews sessions that have ended. A claim is written to the store before
 * the model is asked and stays after a success, so the session is not taken up again; a failure
 * gives it back. Both kinds of work hand their failures to may_go_on, which notes when to try
 * again and decides whether the round continues, while settle clears that after a success. False
 * from either ends the round for all projects, and refusals_ is counted across them.
 */
#include "knowledge/reviews/schedule.h"

#include <algorithm>
#include <limits>

#include "base/error.h"
#include "base/log.h"
#include "knowledge/error.h"
#include "knowledge/retry.h"
#include "llm/error.h"
#include "store/clock.h"

namespace orvane::knowledge {
namespace {

using namespace std::chrono_literals;

constexpr log::Target log_schedule{"orvane_consolidate::auto_improve_schedule"};

// Soon enough for "as soon as it ends", and late enough for the session's page to be written first.
constexpr std::chrono::seconds soon = 60s;

// After a failure. Each further one is twice as long.
constexpr std::chrono::seconds first_pause = 5min;

// What went wrong here. The provider's own words may repeat the session.
std::string own_words(const std::exception& error) {
  // One LlmError anywhere in the chain drops the whole description, even when the outermost error
  // is of another type. The log line still carries the text of failure_summary beside it.
  return find_in_chain<LlmError>(error) ? "" : describe(error);
}

// The server ends: that is nobody's failure.
bool was_stopped(const std::exception& error, const std::stop_token& stop) {
  // The token alone is enough: whatever is thrown once a stop was requested counts as the stop,
  // whatever its type.
  return stop.stop_requested() || find_in_chain<llm::Stopped>(error);
}

Learner learner(const std::stop_token& stop, std::string_view trigger) {
  return {.approver = proposals::approvers::on_schedule, .trigger = trigger, .stop = stop};
}

void log_result(const projects::Project& project, std::string_view what,
                const ImprovementReport& report) {
  using enum ProposalStatus;
  log_schedule.info(what, {{"workspace", project.workspace_name},
                           {"project", project.name},
                           {"session_id", report.session_id},
                           {"run_id", report.run_id},
                           {"proposals", report.proposals.size()},
                           {"approved", report.count(approved)},
                           {"pending", report.count(pending)},
                           {"conflicts", report.count(conflict)},
                           {"skipped", report.skipped.size()}});
  // The line above only says how many were skipped. Path and reason get a line of their own, tied
  // to it by run_id.
  for (const auto& [path, reason] : report.skipped)
    log_schedule.warn("scheduled auto-improve proposal was not staged",
                      {{"run_id", report.run_id}, {"target_path", path}, {"reason", reason}});
}

}  // namespace

std::optional<std::chrono::seconds> ReviewSchedule::interval(const AutoImproveSettings& settings) {
  const AutoImproveSchedulerSettings& schedule = settings.scheduler;
  // Asked first, so this setting works even with the scheduler disabled or its interval at 0.
  if (settings.on_session_end) return soon;
  if (!schedule.enabled || schedule.interval_secs == 0 || schedule.max_sessions_per_tick == 0)
    return std::nullopt;
  // A year, 31,536,000 s. The setting is unsigned and chrono counts in a signed type, so without
  // the cap a huge value could turn negative.
  constexpr std::uint64_t longest = 365 * 24 * 3600;
  return std::chrono::seconds(std::min(schedule.interval_secs, longest));
}

void ReviewSchedule::begin() {
  const bool has_calendar = clock::look(store_);
  const auto parked = store_.write("begin_reviews", [&](db::Connection& db) {
    const Micros now = now_micros();
    review_claims::begin(db, now, has_calendar);
    return review_claims::park_interrupted(db, now);
  });
  for (const review_claims::Interrupted& interrupted : parked)
    log_schedule.warn(
        "a review was cut off when the server was killed; repeat it with `orvane auto-improve "
        "--session-id <id>`",
        {{"session_id", interrupted.session.text()}});
  // Set last: if anything above throws, the next round calls begin again.
  has_begun_ = true;
}

void ReviewSchedule::run(const std::stop_token& stop) {
  if (!has_begun_) begin();
  const AutoImproveSchedulerSettings& schedule = settings_.scheduler;
  // A hundred years. The age is turned into microseconds below, where an uncapped setting could
  // overflow. With a minimum age of 1800 s, ended_until lies half an hour back; with
  // on_session_end it is the present moment.
  constexpr std::uint64_t oldest = 100ull * 365 * 24 * 3600;
  const std::uint64_t age =
      settings_.on_session_end ? 0 : std::min(schedule.min_session_age_secs, oldest);
  const Micros ended_until = now_micros() - static_cast<Micros>(age) * micros_per_second;
  // A limit of 0 makes interval return nothing, but on_session_end gets past that test, so 0 is
  // raised to 1 here. The query of each project gets the whole limit.
  const auto most = static_cast<std::int64_t>(std::clamp<std::uint64_t>(
      schedule.max_sessions_per_tick, 1, std::numeric_limits<std::int32_t>::max()));
  store_.write_note("note_review_round",
                    [](db::Connection& db) { review_claims::note_round(db, now_micros()); });
  refusals_ = 0;
  for (const projects::Project& project :
       store_.read([](db::Connection& db) { return projects::all(db); })) {
    if (stop.stop_requested()) return;
    improver_.finish_approvals(project.scope, learner(stop, "scheduler"));
    if (!compare_sessions(project, stop)) return;
    const auto candidates = store_.read([&](db::Connection& db) {
      return review_claims::candidates(db, project.scope, ended_until, most, now_micros());
    });
    for (const Candidate& candidate : candidates)
      if (!review(project, candidate, stop)) return;
  }
}

bool ReviewSchedule::review(const projects::Project& project, const Candidate& candidate,
                            const std::stop_token& stop) {
  const bool is_ours = store_.write("claim_review", [&](db::Connection& db) {
    return review_claims::claim(db, project.scope, candidate, now_micros());
  });
  // Not a failure: nothing was claimed, so nothing has to be released, and the next candidate gets
  // its turn.
  if (!is_ours) return true;
  const model_work::Piece piece{ModelPass::review, candidate.session, project.scope};
  try {
    const ImprovementReport report = improver_.learn_from(project.scope, candidate.session,
                                                          settings_, learner(stop, "scheduler"));
    log_result(project, "scheduled auto-improve completed", report);
    settle(piece);
    return true;
  } catch (const std::exception& error) {
    // Given back before the cause is looked at, so that a stop frees the session as well. A stop
    // then leaves no failure record behind.
    store_.write("release_review",
                 [&](db::Connection& db) { review_claims::release(db, candidate.session); });
    if (was_stopped(error, stop)) return false;
    return may_go_on(piece, candidate.ended_at, error, "scheduled auto-improve failed");
  }
}

bool ReviewSchedule::compare_sessions(const projects::Project& project,
                                      const std::stop_token& stop) {
  const AutoImproveSchedulerSettings& schedule = settings_.scheduler;
  if (!schedule.enabled || schedule.experience_every_sessions == 0 ||
      !improver_.can_learn(llm::Workload::experience))
    return true;
  const model_work::Piece piece{ModelPass::comparison, project.scope.project, project.scope};
  // A failure with its next attempt still ahead holds the comparison back. One that was given up
  // has no such time and reads as 0, so it holds nothing back; the mark set on giving up does that
  // instead, by starting the count of ended sessions over.
  const bool is_due = store_.read([&](db::Connection& db) {
    const auto ended = review_claims::ended_since_comparison(db, project.scope);
    const auto failure = model_work::find(db, piece);
    // Given up until others have ended: they make another question.
    const bool waits = failure && failure->next_attempt_at.value_or(0) > now_micros();
    return !waits && static_cast<std::uint64_t>(ended) >= schedule.experience_every_sessions;
  });
  if (!is_due) return true;
  const auto mark = [&] {
    store_.write("mark_comparison", [&](db::Connection& db) {
      review_claims::mark_comparison(db, project.scope, now_micros());
    });
  };
  try {
    const auto report =
        improver_.learn_from_sessions(project.scope, learner(stop, "experience-scheduler"));
    if (!report) return true;  // too few have a page: next time
    mark();
    settle(piece);
    log_result(project, "experience pass completed", *report);
    return true;
  } catch (const std::exception& error) {
    if (was_stopped(error, stop)) return false;
    const bool goes_on = may_go_on(piece, 0, error, "experience pass failed");
    // may_go_on only tells whether the round continues, so the record is read back to see if the
    // piece was given up. Without the mark, the same sessions would make it due again in the next
    // round.
    const auto failure =
        store_.read([&](db::Connection& db) { return model_work::find(db, piece); });
    if (failure && !failure->next_attempt_at) mark();
    return goes_on;
  }
}

void ReviewSchedule::settle(const model_work::Piece& piece) {
  // A success breaks the row: refusals before and after it are not added up.
  refusals_ = 0;
  store_.write("settle_model_work", [&](db::Connection& db) { model_work::settle(db, piece); });
}

bool ReviewSchedule::may_go_on(const model_work::Piece& piece, Micros since,
                               const std::exception& error, std::string_view what) {
  const bool is_away = is_unreached(error);
  const LlmError* const refusal = refusal_of_all(error);
  const Micros now = now_micros();
  const auto failure = store_.write("fail_model_work", [&](db::Connection& db) {
    auto before = model_work::find(db, piece);
    // Counts from nothing where the session ended again after its last failure, or where the piece
    // had been given up and is now asked anew. Comparisons pass 0 as since, so only the second
    // case applies to them.
    if (before && (before->failed_at < since || !before->next_attempt_at)) before.reset();
    // If the model has answered since this piece failed, a refusal is about this piece and costs
    // it an attempt. With no answer in between it may concern everybody, and costs nothing.
    const bool is_alone = before && model_work::has_answered_since(db, before->failed_at);
    const bool counts = !is_away && (is_alone || !refusal);
    model_work::Failure next{.attempts = (before ? before->attempts : 0) + counts,
                             .failed_at = now,
                             .next_attempt_at = now,
                             .error = failure_summary("auto-improve", error)};
    if (counts) {
      // With a limit of three, attempt 1 waits 5 minutes, attempt 2 waits 10, and attempt 3 loses
      // its next time, which the log calls parked. The limit depends on the error. A failure that
      // does not count keeps the present as its next time, so the next round may try it.
      const auto pause = pause_after(next.attempts, first_pause);
      next.next_attempt_at = now + std::chrono::microseconds(pause).count();
      if (next.attempts >= most_attempts(error, review_claims::most_attempts))
        next.next_attempt_at.reset();
    }
    model_work::fail(db, piece, next);
    return std::pair(next, counts);
  });
  const auto& [next, counts] = failure;
  log_schedule.warn(what, {{"session_or_project", piece.subject.text()},
                           {"error_summary", next.error},
                           {"error", own_words(error)},
                           {"attempts", next.attempts},
                           {"parked", !next.next_attempt_at}});
  // A model that is away ends the round at once, and a counted failure lets it go on. In the
  // remaining case refusal cannot be null, because without one the failure would have counted. The
  // short circuit also keeps counted failures from raising refusals_.
  return !is_away && (counts || !refuses_everybody(*refusal, ++refusals_));
}

}  // namespace orvane::knowledge

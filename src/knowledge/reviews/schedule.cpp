#include "knowledge/reviews/schedule.h"

#include <algorithm>
#include <limits>

#include "base/error.h"
#include "base/log.h"
#include "knowledge/error.h"
#include "llm/error.h"
#include "store/clock.h"

namespace orvane::knowledge {
namespace {

using namespace std::chrono_literals;

constexpr log::Target log_schedule{"orvane_consolidate::auto_improve_schedule"};

// Soon enough for "as soon as it ends", and late enough for the session's page to be written first.
constexpr std::chrono::seconds soon = 60s;

// No model has heard of the session, or will of any other.
bool is_about_model(const std::exception& error) {
  const auto* llm = find_in_chain<LlmError>(error);
  return refusal_of_all(error) || (llm && llm->is_unreachable());
}

// What went wrong here. The provider's own words may repeat the session.
std::string own_words(const std::exception& error) {
  return find_in_chain<LlmError>(error) ? "" : describe(error);
}

// The server ends: that is nobody's failure.
bool was_stopped(const std::exception& error, const std::stop_token& stop) {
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
  for (const auto& [path, reason] : report.skipped)
    log_schedule.warn("scheduled auto-improve proposal was not staged",
                      {{"run_id", report.run_id}, {"target_path", path}, {"reason", reason}});
}

}  // namespace

std::optional<std::chrono::seconds> ReviewSchedule::interval(const AutoImproveSettings& settings) {
  const AutoImproveSchedulerSettings& schedule = settings.scheduler;
  if (settings.on_session_end) return soon;
  if (!schedule.enabled || schedule.interval_secs == 0 || schedule.max_sessions_per_tick == 0)
    return std::nullopt;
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
  has_begun_ = true;
}

void ReviewSchedule::run(const std::stop_token& stop) {
  if (!has_begun_) begin();
  const AutoImproveSchedulerSettings& schedule = settings_.scheduler;
  constexpr std::uint64_t oldest = 100ull * 365 * 24 * 3600;
  const std::uint64_t age =
      settings_.on_session_end ? 0 : std::min(schedule.min_session_age_secs, oldest);
  const Micros ended_until = now_micros() - static_cast<Micros>(age) * micros_per_second;
  const auto most = static_cast<std::int64_t>(std::clamp<std::uint64_t>(
      schedule.max_sessions_per_tick, 1, std::numeric_limits<std::int32_t>::max()));
  store_.write_note("note_review_round",
                    [](db::Connection& db) { review_claims::note_round(db, now_micros()); });
  for (const projects::Project& project :
       store_.read([](db::Connection& db) { return projects::all(db); })) {
    if (stop.stop_requested() || !compare_sessions(project, stop)) return;
    const auto candidates = store_.read([&](db::Connection& db) {
      return review_claims::candidates(db, project.scope, ended_until, most);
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
  if (!is_ours) return true;
  const auto release = [&] {
    store_.write("release_review",
                 [&](db::Connection& db) { review_claims::release(db, candidate.session); });
  };
  try {
    log_result(project, "scheduled auto-improve completed",
               improver_.learn_from(project.scope, candidate.session, settings_,
                                    learner(stop, "scheduler")));
    return true;
  } catch (const std::exception& error) {
    if (was_stopped(error, stop)) {
      release();
      return false;
    }
    const std::string summary = failure_summary("auto-improve", error);
    const bool is_models_fault = is_about_model(error);
    int attempts = 0;
    if (is_models_fault)
      release();
    else
      attempts = store_.write("fail_review", [&](db::Connection& db) {
        return review_claims::fail(db, candidate.session, summary, now_micros());
      });
    log_schedule.warn("scheduled auto-improve failed",
                      {{"workspace", project.workspace_name},
                       {"project", project.name},
                       {"session_id", candidate.session.text()},
                       {"error_summary", summary},
                       {"error", own_words(error)},
                       {"attempts", attempts},
                       {"parked", attempts >= review_claims::most_attempts}});
    return !is_models_fault;
  }
}

bool ReviewSchedule::compare_sessions(const projects::Project& project,
                                      const std::stop_token& stop) {
  const AutoImproveSchedulerSettings& schedule = settings_.scheduler;
  if (!schedule.enabled || schedule.experience_every_sessions == 0 ||
      !improver_.can_learn(llm::Workload::experience))
    return true;
  const auto ended = store_.read(
      [&](db::Connection& db) { return review_claims::ended_since_comparison(db, project.scope); });
  if (static_cast<std::uint64_t>(ended) < schedule.experience_every_sessions) return true;
  try {
    const auto report =
        improver_.learn_from_sessions(project.scope, learner(stop, "experience-scheduler"));
    if (!report) return true;  // too few have a page: next time
    store_.write("mark_comparison", [&](db::Connection& db) {
      review_claims::mark_comparison(db, project.scope, now_micros());
    });
    log_result(project, "experience pass completed", *report);
    return true;
  } catch (const std::exception& error) {
    if (was_stopped(error, stop)) return false;
    log_schedule.warn("experience pass failed",
                      {{"workspace", project.workspace_name},
                       {"project", project.name},
                       {"error_summary", failure_summary("auto-improve", error)}});
    return !is_about_model(error);
  }
}

}  // namespace orvane::knowledge

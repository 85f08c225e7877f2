/*
 * Hands out turns for model calls under one lock. wait() lists the call as a visit, lets
 * admit_waiting() give out the free places and sleeps until its own visit has a turn. Destroying
 * the Turn runs end(), which frees the place and admits the next. A visit stays listed while it
 * waits and while it runs.
 */
#include "llm/scheduler.h"

#include <algorithm>

#include "llm/error.h"

namespace orvane::llm {

const record::Table& SchedulerReport::table() {
  using R = SchedulerReport;
  static const auto table = record::Table::of<R>(
      "LlmSchedulerSnapshot",
      {
          record::required<&R::max_concurrent>("max_concurrent"),
          record::required<&R::max_background_per_project>("max_background_per_project"),
          record::required<&R::in_flight_foreground>("in_flight_foreground"),
          record::required<&R::in_flight_background>("in_flight_background"),
          record::required<&R::waiting_foreground>("waiting_foreground"),
          record::required<&R::waiting_background>("waiting_background"),
      });
  return table;
}

Scheduler::Turn Scheduler::wait(const Call& call) {
  const auto& [workspace, project, user] = call.scope;
  std::unique_lock lock(lock_);
  // Counts waiting and running people alike, before this call is listed: with a limit of 2 and two
  // there, the third is refused at once.
  if (limits_.max_people && call.is_foreground() &&
      std::ranges::count(visits_, true, &Visit::is_foreground) >=
          static_cast<std::ptrdiff_t>(limits_.max_people))
    throw LlmError(LlmError::Kind::capacity_busy, "language model",
                   {.failure_class = FailureClass::transient});
  // Turns and sleeping threads hold the visit's address, which a list keeps stable while others
  // come and go.
  Visit& visit = visits_.emplace_back(
      call.is_foreground(), workspace && project ? Project(*workspace, *project) : Project());
  admit_waiting();
  // True if the turn has come, even when a stop arrives too; the place is then given back through
  // the Turn.
  if (visit.turn_came.wait(lock, call.stop, [&] { return visit.has_turn; }))
    return Turn(&visit, {this});
  forget(visit);
  throw Stopped();
}

void Scheduler::end(Visit& visit) {
  const std::lock_guard guard(lock_);
  --(visit.is_foreground ? in_flight_foreground_ : in_flight_background_);
  if (!visit.is_foreground) --shares_[visit.project].in_flight;
  // Destroys the visit, so the counters that depend on it come first.
  forget(visit);
  admit_waiting();
}

void Scheduler::forget(const Visit& visit) {
  visits_.remove_if([&](const Visit& other) { return &other == &visit; });
}

void Scheduler::admit_waiting() {
  while (Visit* visit = next()) admit(*visit);
}

Scheduler::Visit* Scheduler::next() {
  const std::uint64_t most = limits_.max_concurrent;
  const std::uint64_t most_of_project =
      std::max<std::uint64_t>(limits_.max_background_per_project, 1);
  if (most && in_flight_foreground_ + in_flight_background_ >= most) return nullptr;
  // With 4 places background work gets 3, with 1 it gets that one.
  const bool has_room = !most || in_flight_background_ < std::max<std::uint64_t>(most - 1, 1);

  Visit* best = nullptr;
  std::uint64_t best_served = 0;
  for (Visit& visit : visits_) {
    if (visit.has_turn) continue;
    // Without a limit on places, calls go in order of arrival and the project's share is not
    // looked at.
    if (visit.is_foreground || !most) return &visit;
    // Goes on, as a person may be waiting further back.
    if (!has_room) continue;
    const auto known = shares_.find(visit.project);
    const Share share = known == shares_.end() ? Share{} : known->second;
    if (visit.project != Project() && share.in_flight >= most_of_project) continue;
    // The project whose last turn is longest ago.
    if (best && share.last_served >= best_served) continue;
    best = &visit;
    best_served = share.last_served;
  }
  return best;
}

void Scheduler::admit(Visit& visit) {
  visit.has_turn = true;
  visit.turn_came.notify_one();
  if (visit.is_foreground) {
    ++in_flight_foreground_;
    return;
  }
  ++in_flight_background_;
  // Has to precede the lookup below, which adds an entry with nothing in flight. Projects dropped
  // here count as never served.
  if (shares_.size() >= 1024)
    std::erase_if(shares_, [](const auto& entry) { return entry.second.in_flight == 0; });
  Share& share = shares_[visit.project];
  ++share.in_flight;
  // Starts at 1, so 0 marks a project not served yet, which goes first.
  share.last_served = ++served_;
}

SchedulerReport Scheduler::report() const {
  const std::lock_guard guard(lock_);
  SchedulerReport report{.max_concurrent = limits_.max_concurrent,
                         .max_background_per_project = limits_.max_background_per_project,
                         .in_flight_foreground = in_flight_foreground_,
                         .in_flight_background = in_flight_background_};
  for (const Visit& visit : visits_)
    if (!visit.has_turn)
      ++(visit.is_foreground ? report.waiting_foreground : report.waiting_background);
  return report;
}

}  // namespace orvane::llm

/*
 * Hands out turns for long work: at most one per project and at_once_ over all projects, in order
 * of arrival. A caller adds its visit to a shared list and sleeps until a pass over that list
 * marks it. The returned handle removes the visit when it goes, and that starts the next pass. The
 * list and its marks change only under the lock.
 */
#include "knowledge/profile/project_turns.h"

#include <algorithm>

#include "base/log.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_admin{"orvane_mcp::admin"};

}  // namespace

ProjectTurns::Turn ProjectTurns::wait(const Scope& project, const std::stop_token& stop) {
  std::unique_lock guard(lock_);
  const bool is_busy = std::ranges::count(visits_, project, &Visit::project) > 0;
  // A list keeps this reference, and the pointer in the handle, valid while other visits come and
  // go.
  Visit& visit = visits_.emplace_back(project);
  admit_waiting();
  if (!visit.has_turn)
    log_admin.info(is_busy
                       ? "another bootstrap of this project is in progress; queueing — this "
                         "request waits for it to finish"
                       : "bootstrap_max_concurrent runs are in progress; queueing — this request "
                         "waits for a free slot");
  // Returns the predicate's value, so a visit that was admitted gets its turn even if the stop was
  // requested too.
  const bool has_turn = turn_came_.wait(guard, stop, [&] { return visit.has_turn; });
  // The handle's deleter takes the same lock, so the reset below would deadlock if the guard still
  // held it.
  guard.unlock();
  Turn turn(&visit, GiveBack{this});
  if (!has_turn) turn.reset();
  return turn;
}

void ProjectTurns::end(const Visit* visit) {
  const std::lock_guard guard(lock_);
  visits_.remove_if([&](const Visit& other) { return &other == visit; });
  admit_waiting();
}

void ProjectTurns::admit_waiting() {
  const auto is_running = [&](const Scope& project) {
    return std::ranges::any_of(
        visits_, [&](const Visit& visit) { return visit.has_turn && visit.project == project; });
  };
  auto running = static_cast<std::uint64_t>(std::ranges::count(visits_, true, &Visit::has_turn));
  for (Visit& visit : visits_) {
    if (running == at_once_) break;
    // Skips instead of stopping: with two places and visits a, a, b, the second a stays behind and
    // b runs.
    if (visit.has_turn || is_running(visit.project)) continue;
    visit.has_turn = true;
    ++running;
  }
  turn_came_.notify_all();
}

}  // namespace orvane::knowledge

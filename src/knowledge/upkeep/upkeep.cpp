/*
 * Runs one kind of recurring work over all projects when its interval has passed since the last
 * recorded success. An error costs a project its turn but not the run; a stop ends the run
 * unrecorded, so the next call starts over with the first project.
 */
#include "knowledge/upkeep/upkeep.h"

#include "base/error.h"
#include "base/log.h"
#include "llm/error.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_upkeep{"orvane_consolidate::upkeep"};

// Seconds are rounded down: with 24h, 86,399.9 are not yet due.
bool is_due(const Upkeep& upkeep, std::optional<Micros> last, Micros now) {
  // Nothing succeeded in the future: the clock was wrong then.
  return !last || *last > now || (now - *last) / micros_per_second >= upkeep.interval.count();
}

}  // namespace

bool do_when_due(Store& store, const Upkeep& upkeep, const std::stop_token& stop, Micros now) {
  const auto last = store.read(
      [&](db::Connection& db) { return maintenance_jobs::last_success(db, upkeep.job); });
  if (!is_due(upkeep, last, now)) return false;

  for (const projects::Project& project : store.read(projects::all)) {
    if (stop.stop_requested()) return false;
    try {
      upkeep.pass(project, stop);
    } catch (const llm::Stopped&) {
      return false;  // the server ends
    } catch (const std::exception& error) {
      if (stop.stop_requested()) return false;
      log_upkeep.warn(upkeep.complaint, {{"workspace", project.workspace_name},
                                         {"project", project.name},
                                         {"error", describe(error)}});
    }
  }
  // A pass may heed the stop by returning early instead of throwing.
  if (stop.stop_requested()) return false;
  // Records when the run began, so its length does not delay the next.
  store.write("record_maintenance_job_success",
              [&](db::Connection& db) { maintenance_jobs::record_success(db, upkeep.job, now); });
  return true;
}

}  // namespace orvane::knowledge

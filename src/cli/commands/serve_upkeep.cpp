/*
 * Puts the recurring forget sweep on the server's schedule. schedule_upkeep turns the maintenance
 * settings into an Upkeep whose pass calls forget for one project, and schedule registers it as a
 * job. Each run of that job hands the store and the Upkeep to do_when_due.
 */
#include "cli/commands/serve_upkeep.h"

#include <algorithm>

#include "base/log.h"
#include "consolidate/sweep.h"
#include "consolidate/upkeep.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;
using consolidate::Upkeep;

constexpr log::Target log_upkeep{"orvane_cli::commands::serve"};

void forget(const UpkeepServices& services, const projects::Project& project,
            const std::stop_token& stop) {
  const DecaySettings& settings = services.config.decay;
  // The meaning's space is passed only if cold clusters are to be merged; otherwise the sweep gets
  // none.
  const consolidate::SweepReport report = consolidate::sweep(
      services.wiki, project.scope, settings,
      {.has_model = services.has_model,
       .space = settings.dedup_cold_clusters ? services.meaning.space() : std::nullopt},
      stop);
  log_upkeep.info("scheduled forget sweep completed", {{"workspace", project.workspace_name},
                                                       {"project", project.name},
                                                       {"pages", report.candidates_evaluated},
                                                       {"expired", report.expired.size()},
                                                       {"merged", report.merged.size()},
                                                       {"compacted", report.compacted.size()},
                                                       {"evicted", report.evicted.size()},
                                                       {"hard_deleted", report.hard_deleted},
                                                       {"observations", report.observations_pruned},
                                                       {"ledgers", report.ledgers_pruned}});
}

// An interval of 0 turns a job off.
void schedule(Scheduler& scheduler, std::string name, Store& store, Upkeep upkeep) {
  if (upkeep.interval == 0s) return;
  // The job wakes at least once a minute, while do_when_due still gets the full interval. An
  // interval of 3600 seconds wakes every 60, one of 30 seconds every 30.
  scheduler.every(std::min<std::chrono::seconds>(upkeep.interval, 60s), std::move(name),
                  [&store, upkeep = std::move(upkeep)](const std::stop_token& stop) {
                    consolidate::do_when_due(store, upkeep, stop);
                  });
}

}  // namespace

void schedule_upkeep(Scheduler& scheduler, const UpkeepServices& services) {
  const MaintenanceSettings& settings = services.config.maintenance;
  if (!settings.enabled) return;
  // `services` is captured by copy, but its members are references: the copy outlives this call,
  // and the wiki, configuration and meaning behind it must last as long as the job.
  schedule(scheduler, "orvane-forget", services.wiki.store(),
           {.job = MaintenanceJob::forget_sweep,
            .interval = std::chrono::seconds(settings.forget_sweep_interval_secs),
            .complaint = "scheduled forget sweep failed for scope",
            .pass = [services](const projects::Project& project, const std::stop_token& stop) {
              forget(services, project, stop);
            }});
}

}  // namespace orvane::cli

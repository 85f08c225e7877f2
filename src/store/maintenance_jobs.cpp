/*
 * Remembers for each maintenance job when it last succeeded, one row per job, under the name that
 * names_of gives it.
 */
#include "store/maintenance_jobs.h"

namespace orvane {

// Stored.
const record::Names& names_of(MaintenanceJob) {
  // The names are the keys of the stored rows: under a changed one, last_success would find
  // nothing, as if the job had never run.
  static const record::Names names("MaintenanceJob",
                                   {
                                       {MaintenanceJob::forget_sweep, "forget_sweep"},
                                       {MaintenanceJob::rule_lint, "rule_lint"},
                                       {MaintenanceJob::llm_lint, "llm_lint"},
                                       {MaintenanceJob::reviews, "auto_improve"},
                                   });
  return names;
}

namespace maintenance_jobs {

std::optional<Micros> last_success(db::Connection& db, MaintenanceJob job) {
  // Empty when the job has no row yet.
  return db.one<Micros>("SELECT last_success_at FROM maintenance_scheduler_state WHERE job = ?1",
                        record::name(job));
}

void record_success(db::Connection& db, MaintenanceJob job, Micros now) {
  // Replaces the earlier time, even by an older one.
  db.run(
      "INSERT OR REPLACE INTO maintenance_scheduler_state (job, last_success_at) VALUES (?1, ?2)",
      record::name(job), now);
}

}  // namespace maintenance_jobs
}  // namespace orvane

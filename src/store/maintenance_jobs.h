// When the work that is done to all projects at long intervals last succeeded.
#pragma once

#include <optional>

#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"

namespace orvane {

enum class MaintenanceJob { forget_sweep, rule_lint, llm_lint, reviews };
const record::Names& names_of(MaintenanceJob);

namespace maintenance_jobs {

std::optional<Micros> last_success(db::Connection& db, MaintenanceJob job);
void record_success(db::Connection& db, MaintenanceJob job, Micros now = now_micros());

}  // namespace maintenance_jobs
}  // namespace orvane

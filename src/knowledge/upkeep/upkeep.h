// What a server does to all projects again and again, at intervals of hours and days. When it was
// last done stands in the database: a restart neither does it twice nor puts it off.
#pragma once

#include <chrono>
#include <functional>
#include <stop_token>
#include <string_view>

#include "store/maintenance_jobs.h"
#include "store/projects/projects.h"
#include "store/store.h"

namespace orvane::knowledge {

struct Upkeep {
  MaintenanceJob job;
  std::chrono::seconds interval;
  std::string_view complaint;  // what the log says of a project that it failed for
  std::function<void(const projects::Project&, const std::stop_token&)> pass;
};

// For a Scheduler that asks every minute or so. Does all projects in turn, whatever becomes of one.
// Returns false when it is not time yet, or the server stopped first.
bool do_when_due(Store& store, const Upkeep& upkeep, const std::stop_token& stop,
                 Micros now = now_micros());

}  // namespace orvane::knowledge

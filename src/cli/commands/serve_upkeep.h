// What a server does to all projects by itself, at the intervals that [maintenance] sets.
#pragma once

#include "base/scheduler.h"
#include "consolidate/meaning.h"
#include "core/settings.h"
#include "wiki/wiki.h"

namespace orvane::cli {

struct UpkeepServices {
  Wiki& wiki;
  const Config& config;
  const Meaning& meaning;
  bool has_model;  // that writes sessions up
};

// All of it has to outlive the scheduler.
void schedule_upkeep(Scheduler& scheduler, const UpkeepServices& services);

}  // namespace orvane::cli

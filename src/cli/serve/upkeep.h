// What a server does to all projects by itself, at the intervals that [maintenance] and [dream] set.
#pragma once

#include "base/scheduler.h"
#include "core/active_projects.h"
#include "core/settings.h"
#include "knowledge/meaning.h"
#include "llm/chains.h"
#include "wiki/wiki.h"

namespace orvane::cli {

struct UpkeepServices {
  Wiki& wiki;
  AdmissionChain& admission;
  const Config& config;
  const Meaning& meaning;
  bool has_model;  // that writes sessions up
  // Null where nothing should begin that takes a model minutes.
  const llm::Chains* models;
  const ActiveProjects& active_projects;
};

// All of it has to outlive the scheduler.
void schedule_upkeep(Scheduler& scheduler, const UpkeepServices& services);

}  // namespace orvane::cli

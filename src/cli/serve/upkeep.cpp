#include "cli/serve/upkeep.h"

#include <algorithm>
#include <memory>

#include "base/log.h"
#include "consolidate/dream.h"
#include "consolidate/lint.h"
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
  scheduler.every(std::min<std::chrono::seconds>(upkeep.interval, 60s), std::move(name),
                  [&store, upkeep = std::move(upkeep)](const std::stop_token& stop) {
                    consolidate::do_when_due(store, upkeep, stop);
                  });
}

// What a model has found stays in the report only as long as one looks again.
void schedule_lint(Scheduler& scheduler, const UpkeepServices& services) {
  const MaintenanceSettings& settings = services.config.maintenance;
  const std::chrono::seconds model_interval(settings.lint_llm_interval_secs);
  const auto add = [&](std::string name, MaintenanceJob job, std::chrono::seconds interval,
                       llm::Model* model) {
    const bool repeats_last_pass = model_interval > 0s;
    schedule(scheduler, std::move(name), services.wiki.store(),
             {.job = job,
              .interval = interval,
              .complaint = "scheduled lint failed for scope",
              .pass = [=](const projects::Project& project, const std::stop_token& stop) {
                consolidate::lint(services.wiki, services.config,
                                  {.project = project.scope,
                                   .model = model,
                                   .repeats_last_pass = repeats_last_pass,
                                   .stop = stop});
              }});
  };
  add("orvane-lint", MaintenanceJob::rule_lint, std::chrono::seconds(settings.lint_interval_secs),
      nullptr);
  if (model_interval == 0s || !services.models) return;
  if (llm::Model* const model = services.models->find(llm::Workload::lint))
    add("orvane-lint-llm", MaintenanceJob::llm_lint, model_interval, model);
  else
    log_upkeep.warn(
        "[maintenance] lint_llm_interval_secs is set but no LLM provider serves lint; the "
        "scheduled LLM lint pass is skipped");
}

void schedule_dreams(Scheduler& scheduler, const UpkeepServices& services) {
  llm::Model* const model = services.models ? services.models->find(llm::Workload::dream) : nullptr;
  if (!services.config.dream.enabled || !model) return;
  const auto dreamer = std::make_shared<consolidate::Dreamer>(
      services.wiki, services.admission, services.config, *model, services.meaning);
  scheduler.every(60s, "orvane-dream",
                  [dreamer](const std::stop_token& stop) { dreamer->work(stop); });
}

}  // namespace

void schedule_upkeep(Scheduler& scheduler, const UpkeepServices& services) {
  schedule_dreams(scheduler, services);
  const MaintenanceSettings& settings = services.config.maintenance;
  if (!settings.enabled) return;
  schedule(scheduler, "orvane-forget", services.wiki.store(),
           {.job = MaintenanceJob::forget_sweep,
            .interval = std::chrono::seconds(settings.forget_sweep_interval_secs),
            .complaint = "scheduled forget sweep failed for scope",
            .pass = [services](const projects::Project& project, const std::stop_token& stop) {
              forget(services, project, stop);
            }});
  schedule_lint(scheduler, services);
}

}  // namespace orvane::cli

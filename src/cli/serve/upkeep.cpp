/*
 * Registers two repeating tasks with the scheduler: one lets a dreamer work, the other runs the
 * sweep and the lints over projects. Each maintenance job is described by an Upkeep with its
 * interval and the pass to do for one project, and do_when_due gets them one after the other. The
 * task wakes at least once a minute. The closures copy UpkeepServices, which holds references, so
 * the objects behind it must live as long as the scheduler.
 */
#include "cli/serve/upkeep.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "base/log.h"
#include "knowledge/upkeep/dream.h"
#include "knowledge/upkeep/lint.h"
#include "knowledge/upkeep/sweep.h"
#include "knowledge/upkeep/upkeep.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;
using knowledge::Upkeep;

constexpr log::Target log_upkeep{"orvane_cli::commands::serve"};

// Pages that should become one would go one by one instead.
bool may_forget(const UpkeepServices& services) {
  // Without merging of cold pages the sweep may run at once. With it, the sweep waits until
  // `meaning` is settled.
  return !services.config.decay.dedup_cold_clusters || services.meaning.is_settled();
}

void forget(const UpkeepServices& services, const projects::Project& project,
            const std::stop_token& stop) {
  const DecaySettings& settings = services.config.decay;
  // No space is handed over where merging is turned off, even if `meaning` has one.
  const knowledge::SweepReport report = knowledge::sweep(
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

Upkeep forgetting(const UpkeepServices& services) {
  return {.job = MaintenanceJob::forget_sweep,
          .interval = std::chrono::seconds(services.config.maintenance.forget_sweep_interval_secs),
          .complaint = "scheduled forget sweep failed for scope",
          .pass = [services](const projects::Project& project, const std::stop_token& stop) {
            forget(services, project, stop);
          }};
}

// Serves both lint jobs: a null `model` is passed for the job that goes by rules, a real one for
// the other. The closure copies the pointer, so the chains that own the model must outlive the
// scheduler.
Upkeep linting(const UpkeepServices& services, MaintenanceJob job, std::chrono::seconds interval,
               llm::Model* model) {
  // What a model has found stays in the report only as long as one looks again.
  const bool repeats_last_pass = services.config.maintenance.lint_llm_interval_secs > 0;
  return {.job = job,
          .interval = interval,
          .complaint = "scheduled lint failed for scope",
          .pass = [=](const projects::Project& project, const std::stop_token& stop) {
            knowledge::lint(services.wiki, services.config,
                              {.project = project.scope,
                               .model = model,
                               .repeats_last_pass = repeats_last_pass,
                               .stop = stop});
          }};
}

llm::Model* model_for_lint(const UpkeepServices& services) {
  // An interval of zero or missing chains mean that no such lint is wanted here, so both return
  // without a word. Only an interval that is set while no model serves lint earns the warning
  // below.
  if (services.config.maintenance.lint_llm_interval_secs == 0 || !services.models) return nullptr;
  llm::Model* const model = services.models->find(llm::Workload::lint);
  if (!model)
    log_upkeep.warn(
        "[maintenance] lint_llm_interval_secs is set but no LLM provider serves lint; the "
        "scheduled LLM lint pass is skipped");
  return model;
}

void schedule_dreams(Scheduler& scheduler, const UpkeepServices& services) {
  llm::Model* const model = services.models ? services.models->find(llm::Workload::dream) : nullptr;
  if (!services.config.dream.enabled || !model) return;
  // The task shares ownership of the dreamer, which so keeps its state from one run to the next.
  const auto dreamer = std::make_shared<knowledge::Dreamer>(
      services.wiki, services.admission, services.config, *model, services.meaning,
      &services.active_projects);
  scheduler.every(60s, "orvane-dream",
                  [dreamer](const std::stop_token& stop) { dreamer->work(stop); });
}

}  // namespace

void schedule_upkeep(Scheduler& scheduler, const UpkeepServices& services) {
  // Dreams have their own switch and are scheduled before `settings.enabled` is looked at, so
  // turning maintenance off leaves them running.
  schedule_dreams(scheduler, services);
  const MaintenanceSettings& settings = services.config.maintenance;
  if (!settings.enabled) return;
  // One after the other: a report names no page that is forgotten in the same minute.
  std::vector<Upkeep> jobs = {forgetting(services),
                              linting(services, MaintenanceJob::rule_lint,
                                      std::chrono::seconds(settings.lint_interval_secs), nullptr)};
  if (llm::Model* const model = model_for_lint(services))
    jobs.push_back(linting(services, MaintenanceJob::llm_lint,
                           std::chrono::seconds(settings.lint_llm_interval_secs), model));
  // This has to come before the shortest interval is taken: a job with 0 seconds would otherwise
  // make the pause 0.
  std::erase_if(jobs, [](const Upkeep& job) { return job.interval == 0s; });  // turned off
  if (jobs.empty()) return;
  std::chrono::seconds pause = 60s;
  // Intervals of 3600 and 86400 seconds leave the pause at 60, while one of 20 brings it down to
  // 20, so that no job has to wait longer than its own interval for the next look.
  for (const Upkeep& job : jobs) pause = std::min(pause, job.interval);
  scheduler.every(pause, "orvane-upkeep",
                  [services, &store = services.wiki.store(),
                   jobs = std::move(jobs)](const std::stop_token& stop) {
                    // A sweep that may not run yet is passed over without do_when_due and is
                    // considered again at the next wake-up. The lints don't wait for it.
                    for (const Upkeep& job : jobs)
                      if (job.job != MaintenanceJob::forget_sweep || may_forget(services))
                        knowledge::do_when_due(store, job, stop);
                  });
}

}  // namespace orvane::cli

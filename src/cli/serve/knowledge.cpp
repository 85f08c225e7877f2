/*
 * Owns the passes that work on the wiki with the help of models, and the workers that repeat them
 * in the background. The constructor makes what the configured models allow, schedule() hands the
 * workers to the scheduler, session_has_ended() wakes them early, and stop() reaches the passes
 * themselves. Parts that were not made stay null, so each use tests for them.
 */
#include "cli/serve/knowledge.h"

#include <chrono>

namespace orvane::cli {

using namespace std::chrono_literals;

Knowledge::Knowledge(const Services& services, bool is_lasting)
    : config_(services.config),
      store_(services.wiki.store()),
      is_lasting_(is_lasting),
      bootstrapper_(services.wiki, services.sanitizer, services.config, services.models) {
  const auto& [wiki, admission, sanitizer, config, models, route, leaves_checkpoints] = services;
  if (models.find(llm::Workload::auto_improve))
    improver_ = std::make_unique<knowledge::Improver>(wiki, config, models);
  if (llm::Model* const model = models.find(llm::Workload::consolidation))
    consolidator_ =
        std::make_unique<knowledge::Consolidator>(wiki, admission, sanitizer, config, *model,
                                                    leaves_checkpoints);
  // Without a lasting process there are no workers, and schedule() has nothing to do.
  if (!is_lasting) return;
  profiles_ = std::make_unique<knowledge::ProfilePass>(wiki, sanitizer, config, &models);
  profile_worker_ = std::make_unique<knowledge::ProfileWorker>(*profiles_);
  // The worker refers to the consolidator, so it exists only together with it. Its callback keeps
  // a reference to the models, which must outlive it.
  if (consolidator_)
    session_worker_ = std::make_unique<knowledge::SessionWorker>(
        store_, *consolidator_, std::chrono::seconds(config.llm_quota_cooldown_secs),
        knowledge::StoredPause(config.data_dir, route),
        [&models] { return models.answered_at(llm::Workload::consolidation); });
}

// The callbacks hold this, so the object must neither move nor go while the scheduler can still
// run them.
void Knowledge::schedule(Scheduler& scheduler) {
  if (!is_lasting_) return;
  if (session_worker_)
    scheduler.every(15s, "orvane-knowledge",
                    [this](const std::stop_token& stop) { session_worker_->run(stop); });
  scheduler.every(15s, "orvane-profile",
                  [this](const std::stop_token& stop) { profile_worker_->run(stop); });
  scheduler.every(60s, "orvane-privacy",
                  [this](const std::stop_token&) { profiles_->withdraw_words(); });
  const auto review_interval = knowledge::ReviewSchedule::interval(config_.auto_improve);
  // Reviews need both a model for them and an interval; the jobs above are scheduled without
  // either.
  if (!improver_ || !review_interval) return;
  reviews_ =
      std::make_unique<knowledge::ReviewSchedule>(store_, *improver_, config_.auto_improve);
  scheduler.every(*review_interval, "orvane-reviews",
                  [this](const std::stop_token& stop) { reviews_->run(stop); });
}

void Knowledge::session_has_ended() {
  if (session_worker_) session_worker_->wake();
  if (profile_worker_) profile_worker_->wake();
}

// The workers are not told here: they get the scheduler's stop token in run().
void Knowledge::stop() {
  bootstrapper_.stop();
  if (improver_) improver_->stop();
  if (consolidator_) consolidator_->stop();
}

}  // namespace orvane::cli

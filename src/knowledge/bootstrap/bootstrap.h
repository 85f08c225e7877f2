// A wiki for a project that is older than its memory: a language model reads what its repository
// says, part by part, and writes the first pages.
//
// Each answer is kept at once. Whatever ends a run, the next one can go on behind the last answer.
#pragma once

#include <cstdint>
#include <set>
#include <stdexcept>
#include <stop_token>
#include <string>
#include <vector>

#include "core/sanitize.h"
#include "core/settings.h"
#include "knowledge/bootstrap/pages.h"
#include "knowledge/bootstrap/plan.h"
#include "knowledge/profile/project_turns.h"
#include "llm/chains.h"
#include "wiki/wiki.h"

namespace orvane::knowledge {

class AlreadyBootstrapped : public std::runtime_error {
 public:
  AlreadyBootstrapped()
      : std::runtime_error(
            "this project is already bootstrapped (its bootstrap manifest already "
            "exists). Pass --force to re-run.") {}
};

struct BootstrapRun {
  Scope project;
  std::string workspace_name;
  std::string project_name;
  Caller caller;
  BootstrapPlan plan;
  BootstrapBudget budget;
  std::uint64_t collected;  // sources that there were, before anything was given up
  bool is_forced = false;   // also where there has been one
  bool goes_on = false;     // takes the answers that an earlier run has left
  std::stop_token gone{};   // nobody waits for it any more
};

// Any number of threads may use it.
class Bootstrapper {
 public:
  // All of them have to outlive it.
  Bootstrapper(Wiki& wiki, const Sanitizer& sanitizer, const Config& config,
               const llm::Chains& models)
      : wiki_(wiki),
        sanitizer_(sanitizer),
        config_(config),
        models_(models),
        turns_(config.bootstrap_max_concurrent) {}

  BootstrapPlan plan(std::vector<BootstrapSource> sources, const BootstrapBudget& budget) const {
    return plan_bootstrap(std::move(sources), budget, sanitizer_);
  }
  bool has_model() const { return models_.find(llm::Workload::bootstrap) != nullptr; }

  // Waits for its turn and asks the model as often as the plan says: for many minutes. Throws
  // AlreadyBootstrapped, what the model throws (llm::Stopped too when the caller has gone), or what
  // the wiki throws.
  BootstrapOutcome run(const BootstrapRun& run);

  // Ends all runs, those to come included.
  void stop() { stopping_.request_stop(); }

 private:
  struct Answers {
    BootstrapPages pages;
    std::vector<std::string> rationales;
  };
  Answers kept_answers(const BootstrapRun& run, const std::string& fingerprint);
  BootstrapBatch ask(const BootstrapRun& run, std::size_t number, const BootstrapPages& written);
  // Why the page was left out; empty when it is written.
  std::string write(PageWrite page, const Caller& caller);
  BootstrapOutcome write_all(const BootstrapRun& run, const Answers& answers);

  Wiki& wiki_;
  const Sanitizer& sanitizer_;
  const Config& config_;
  const llm::Chains& models_;
  ProjectTurns turns_;
  std::stop_source stopping_;
};

}  // namespace orvane::knowledge

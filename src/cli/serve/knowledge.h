// What a server makes of all that agents report: the pages of sessions, proposals for the wiki, and
// what holds for a person in every project. Models think about it for minutes, so it is done beside
// the requests.
#pragma once

#include <memory>

#include "base/digest.h"
#include "base/scheduler.h"
#include "consolidate/bootstrap.h"
#include "consolidate/consolidator.h"
#include "consolidate/improver.h"
#include "consolidate/profile_worker.h"
#include "consolidate/review_schedule.h"
#include "consolidate/session_worker.h"

namespace orvane::cli {

class Knowledge {
 public:
  struct Services {
    Wiki& wiki;
    AdmissionChain& admission;
    const Sanitizer& sanitizer;
    const Config& config;
    llm::Chains& models;
    digest::Sha256 consolidation_route;
    bool leaves_checkpoints = true;  // of what it has written
  };
  // A server that does not last ends with the agent that started it: what it begins by itself would
  // be paid for again by the next one, so it only does what it is asked for.
  Knowledge(const Services& services, bool is_lasting);

  // The jobs must end before this does.
  void schedule(Scheduler& scheduler);
  void session_has_ended();
  void stop();

  consolidate::Bootstrapper& bootstrapper() { return bootstrapper_; }
  // Null without a model for it...
  consolidate::Consolidator* consolidator() const { return consolidator_.get(); }
  consolidate::Improver* improver() const { return improver_.get(); }
  // ...and where the server does not last.
  consolidate::SessionWorker* session_worker() const { return session_worker_.get(); }
  consolidate::ProfilePass* profiles() const { return profiles_.get(); }

 private:
  const Config& config_;
  Store& store_;
  const bool is_lasting_;
  consolidate::Bootstrapper bootstrapper_;
  std::unique_ptr<consolidate::Consolidator> consolidator_;
  std::unique_ptr<consolidate::SessionWorker> session_worker_;
  std::unique_ptr<consolidate::Improver> improver_;
  std::unique_ptr<consolidate::ReviewSchedule> reviews_;
  std::unique_ptr<consolidate::ProfilePass> profiles_;
  std::unique_ptr<consolidate::ProfileWorker> profile_worker_;
};

}  // namespace orvane::cli

// What a server makes of all that agents report: the pages of sessions, proposals for the wiki, and
// what holds for a person in every project. Models think about it for minutes, so it is done beside
// the requests.
#pragma once

#include <memory>

#include "base/digest.h"
#include "base/scheduler.h"
#include "knowledge/bootstrap/bootstrap.h"
#include "knowledge/profile/worker.h"
#include "knowledge/reviews/improver.h"
#include "knowledge/reviews/schedule.h"
#include "knowledge/sessions/consolidator.h"
#include "knowledge/sessions/worker.h"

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

  knowledge::Bootstrapper& bootstrapper() { return bootstrapper_; }
  // Null without a model for it...
  knowledge::Consolidator* consolidator() const { return consolidator_.get(); }
  knowledge::Improver* improver() const { return improver_.get(); }
  // ...and where the server does not last.
  knowledge::SessionWorker* session_worker() const { return session_worker_.get(); }
  knowledge::ProfilePass* profiles() const { return profiles_.get(); }

 private:
  const Config& config_;
  Store& store_;
  const bool is_lasting_;
  knowledge::Bootstrapper bootstrapper_;
  std::unique_ptr<knowledge::Consolidator> consolidator_;
  std::unique_ptr<knowledge::SessionWorker> session_worker_;
  std::unique_ptr<knowledge::Improver> improver_;
  std::unique_ptr<knowledge::ReviewSchedule> reviews_;
  std::unique_ptr<knowledge::ProfilePass> profiles_;
  std::unique_ptr<knowledge::ProfileWorker> profile_worker_;
};

}  // namespace orvane::cli

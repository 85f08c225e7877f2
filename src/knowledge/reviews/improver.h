// Learns from sessions: has them reviewed, proposes what the reviews say should be written down,
// and accepts at once what the operator's policy lets pass. The schedule, agents and commands all
// come here; they differ in whose limits count and in whose name it is done.
#pragma once

#include <optional>
#include <set>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "knowledge/reviews/session_review.h"
#include "knowledge/shared_answers.h"
#include "llm/chains.h"
#include "store/learning/proposals.h"
#include "wiki/wiki.h"

namespace orvane::knowledge {

struct ProposalOutcome {
  std::string id;
  std::string sidecar_path{};  // of the file that shows the proposal
  std::string status;
  std::optional<std::string> page_id{};  // of the version that it became

  static const record::Table& table();
};

struct ImprovementReport {
  std::string run_id;
  bool approval_required = false;
  std::string approval_policy;  // "manual", "manual_for_prefixes" or "auto_approve"
  std::string session_id;
  std::string summary;
  std::vector<std::string> warnings;
  std::uint64_t rejected_candidates_count = 0;
  std::vector<ProposalOutcome> proposals;
  std::vector<SkippedProposal> skipped;

  std::size_t count(ProposalStatus status) const;

  static const record::Table& table();
};

// In whose name something is learned.
struct Learner {
  Caller caller{};
  std::optional<std::string> owner{};  // of the proposals, where people are told apart
  std::string_view approver = proposals::approvers::on_request;
  std::string_view trigger{};  // of what begins by itself
  bool is_awaited = false;
  std::stop_token stop{};

  // Somebody asks for it, and waits. What is proposed is theirs where people are told apart.
  static Learner asked_by(const Caller& caller, bool tells_people_apart, std::stop_token stop) {
    return {.caller = caller,
            .owner = tells_people_apart ? caller.actor.identity_key() : std::nullopt,
            .is_awaited = true,
            .stop = std::move(stop)};
  }
};

// Any number of threads may use it.
class Improver {
 public:
  // All of them have to outlive it.
  Improver(Wiki& wiki, const Config& config, const llm::Chains& models)
      : wiki_(wiki), config_(config), models_(models) {}

  // Whether there is a model for it. Without one the others must not be called.
  bool can_learn(llm::Workload workload = llm::Workload::auto_improve) const {
    return models_.find(workload) != nullptr;
  }

  // Both throw what the model throws, and a ReviewError. `limits` are for the review; what becomes
  // of its proposals follows the configuration alone.
  ImprovementReport learn_from(const Scope& scope, const Uuid& session,
                               const AutoImproveSettings& limits, const Learner& learner);
  // From several sessions side by side. Nothing while there are too few.
  std::optional<ImprovementReport> learn_from_sessions(const Scope& scope, const Learner& learner);

  // What policy accepted and could not become a page at once.
  void finish_approvals(const Scope& scope, const Learner& learner);

  // Ends all of it: the server ends. The operator's own check of proposals may take minutes.
  void stop() { stopping_.request_stop(); }

 private:
  Reviewing reviewing(llm::Workload workload, const AutoImproveSettings& limits,
                      const Learner& learner, const std::stop_token& stop) const;
  ImprovementReport settle(const Scope& scope, const std::optional<Uuid>& session,
                           ReviewReport review, const AutoImproveSettings& limits,
                           const Learner& learner);
  bool waits_for_person(const ReviewProposal& proposal) const;
  std::optional<std::string> owner_of_slots(const std::optional<Uuid>& session) const;
  // `waiting` are the paths for which a person has to decide.
  std::optional<ProposalOutcome> decide(const Scope& scope, const Uuid& proposal,
                                        const std::set<std::string>& waiting,
                                        const Learner& learner);

  Wiki& wiki_;
  const Config& config_;
  const llm::Chains& models_;
  SharedAnswers<ImprovementReport> asked_;
  std::stop_source stopping_;
};

}  // namespace orvane::knowledge

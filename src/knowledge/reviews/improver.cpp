/*
 * Runs a review of one session or of several and carries its proposals through to pages. Both
 * learn_from and learn_from_sessions end in settle, which first finishes older approvals, then
 * stores the run with its proposals, and then decides on each of them. What policy lets through is
 * approved at once; the rest waits for a person. The limits of a review may come from the caller,
 * but whether a person is needed follows from the configuration and the proposal itself.
 */
#include "knowledge/reviews/improver.h"

#include <algorithm>
#include <fmt/format.h>
#include <ranges>
#include <set>

#include "base/either_stop.h"
#include "base/error.h"
#include "base/log.h"
#include "core/page_path.h"
#include "knowledge/reviews/experience.h"
#include "wiki/proposal_pages.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_improve{"orvane_consolidate::auto_improve"};

// The limits of a review, as its run keeps them.
constexpr std::string_view kept_settings[] = {
    "min_observations",       "min_session_duration_secs",      "min_confidence",
    "max_input_tokens",       "max_proposals_per_run",          "include_raw_fallback",
    "max_patchable_pages",    "max_patchable_body_chars",       "max_edits_per_proposal",
    "max_edit_content_chars", "max_changed_chars_per_proposal", "max_patch_edits_per_run",
    "max_rejection_context",  "rejection_context_days",         "max_final_body_chars",
    "max_rule_page_tokens",   "max_procedure_page_tokens",      "eval"};

// The limits are those the review ran with, the policy is the configured one. Without a trigger
// neither the trigger nor the approval rules are recorded.
json::Object config_of(const AutoImproveSettings& limits, const AutoImproveSettings& policy,
                       const ReviewReport& review, std::string_view trigger) {
  json::Object config;
  if (!trigger.empty()) config["trigger"] = trigger;
  const json::Value all = record::to_json(limits);
  // The result of the search is used unchecked, so each name in kept_settings has to be a field in
  // the record of AutoImproveSettings. Whoever renames a field there has to rename it here.
  for (const std::string_view name : kept_settings) config[name] = *json::find(all, name);
  config["eval_results"] = record::to_json(review.evaluations);
  if (!trigger.empty()) {
    config["require_approval"] = policy.require_approval;
    config["require_approval_prefixes"] = record::to_json(policy.require_approval_prefixes);
  }
  return config;
}

// Two digits make a byte: "1f" gives 1 * 16 + 15 = 31. Bytes for which the text has no full pair
// stay zero, and digits beyond the digest's length are ignored.
digest::Sha256 read_digest(std::string_view hex) {
  digest::Sha256 digest{};
  for (std::size_t i = 0; i < digest.size() && 2 * i + 1 < hex.size(); ++i)
    digest[i] = digest::hex_digit(hex[2 * i]) * 16 + digest::hex_digit(hex[2 * i + 1]);
  return digest;
}

// Leaves is_agreed to settle, which knows the final path.
proposals::NewProposal proposal_of(const ReviewProposal& proposal) {
  proposals::NewProposal change{.path = proposal.path,
                                .kind = proposal.kind,
                                .title = proposal.title,
                                .confidence = record::to_json(proposal.confidence).as_double(),
                                .rationale = proposal.rationale,
                                .evidence = record::to_json(proposal.evidence),
                                .body = proposal.body_markdown,
                                .needs_person = proposal.needs_person};
  // Only a patch carries edits and the digest of the body they were made for.
  if (proposal.edit_mode == record::name(EditMode::patch))
    change.patch = {record::to_json(proposal.edits),
                    read_digest(proposal.expected_base_body_sha256.value_or(""))};
  return change;
}

}  // namespace

std::size_t ImprovementReport::count(ProposalStatus status) const {
  return std::ranges::count(proposals, record::name(status), &ProposalOutcome::status);
}

// There has to be a model for the workload, as the result of the search is used unchecked.
Reviewing Improver::reviewing(llm::Workload workload, const AutoImproveSettings& limits,
                              const Learner& learner, const std::stop_token& stop) const {
  return {.store = wiki_.store(),
          .model = *models_.find(workload),
          .config = config_,
          .settings = limits,
          .sanitizer = wiki_.sanitizer(),
          .is_awaited = learner.is_awaited,
          .stop = stop};
}

// A learner that isn't awaited has its review run directly under its own stop. An awaited one goes
// through asked_, under a key made of the session and the limits, so the same session with other
// limits is another question.
ImprovementReport Improver::learn_from(const Scope& scope, const Uuid& session,
                                       const AutoImproveSettings& limits, const Learner& learner) {
  const auto learn = [&](const std::stop_token& asker) {
    // The review ends when either the asker or the improver itself is stopped.
    const EitherStop stop(asker, stopping_.get_token());
    ReviewReport review = review_session(
        reviewing(llm::Workload::auto_improve, limits, learner, stop.token()), scope, session);
    return settle(scope, session, std::move(review), limits, learner);
  };
  if (!learner.is_awaited) return learn(learner.stop);
  const std::string question =
      fmt::format("{} {}", session.text(), json::write(record::to_json(limits)));
  // The work gets an empty token, which never asks for a stop. The learner's own token goes to get
  // alone, so the review itself is ended only by stopping_.
  return asked_.get(question, learner.stop, [&] { return learn({}); });
}

std::optional<ImprovementReport> Improver::learn_from_sessions(const Scope& scope,
                                                               const Learner& learner) {
  const AutoImproveSettings& limits = config_.auto_improve;
  const EitherStop stop(learner.stop, stopping_.get_token());
  ReviewReport review =
      review_experience(reviewing(llm::Workload::experience, limits, learner, stop.token()), scope);
  // Without a question to the model nothing is stored, not even an empty run. learn_from, by
  // contrast, settles whatever its review returns.
  if (!review.has_asked()) return std::nullopt;
  return settle(scope, std::nullopt, std::move(review), limits, learner);
}

// Either is enough: the review's own mark on the proposal, or a policy that covers its path. The
// path should be the final one, see settle.
bool Improver::waits_for_person(const ReviewProposal& proposal) const {
  return proposal.needs_person || config_.auto_improve.needs_approval(proposal.path);
}

// What somebody is at is theirs, where people have slots of their own.
std::optional<std::string> Improver::owner_of_slots(const std::optional<Uuid>& session) const {
  // No owner either when the session can't be found any more.
  if (!session || !config_.slots.per_user) return std::nullopt;
  const auto found =
      wiki_.store().read([&](db::Connection& db) { return sessions::find(db, *session); });
  return found ? found->actor().slot_namespace() : std::nullopt;
}

// Nothing when its project has gone meanwhile.
std::optional<ProposalOutcome> Improver::decide(const Scope& scope, const Uuid& id,
                                                const std::set<std::string>& waiting,
                                                const Learner& learner) {
  // Read twice: approving changes what is stored, so the outcome is taken from a fresh read and
  // not from the copy that was approved.
  const auto stored = [&] {
    return wiki_.store().read([&](db::Connection& db) { return proposals::find(db, scope, id); });
  };
  auto proposal = stored();
  // With an empty set no proposal is held back, which is how finish_approvals uses it.
  if (proposal && !waiting.contains(proposal->summary.target_path)) {
    // A copy, so that the approver's name stands on the approval while the learner's caller stays
    // as it is.
    Caller approver = learner.caller;
    approver.actor.agent = std::string(learner.approver);
    // After a failure the proposal is read again all the same, and the outcome shows the status
    // that it really has.
    try {
      wiki::approve(wiki_, *proposal, approver);
    } catch (const std::exception& error) {  // costs this proposal alone
      log_improve.warn("a proposal that policy approves could not become a page",
                       {{"proposal_id", id.text()}, {"error", describe(error)}});
    }
    proposal = stored();
  }
  if (!proposal) return std::nullopt;
  ProposalOutcome outcome{.id = id.text(),
                          .status = std::string(record::name(proposal->summary.status))};
  if (proposal->applied_page_id) outcome.page_id = proposal->applied_page_id->text();
  return outcome;
}

// Takes up proposals that were agreed to before but haven't been carried out. The ids are
// collected before the first is decided, and the outcomes aren't part of any report.
void Improver::finish_approvals(const Scope& scope, const Learner& learner) {
  for (const Uuid& id :
       wiki_.store().read([&](db::Connection& db) { return proposals::agreed(db, scope); }))
    decide(scope, id, {}, learner);
}

// The order matters: paths are made final before the run is stored, the run is stored before its
// proposals are decided on, and the report's approval fields are worked out after that.
ImprovementReport Improver::settle(const Scope& scope, const std::optional<Uuid>& session,
                                   ReviewReport review, const AutoImproveSettings& limits,
                                   const Learner& learner) {
  const AutoImproveSettings& policy = config_.auto_improve;
  finish_approvals(scope, learner);  // they would stand in the way of others for the same pages
  // The review's fields are copied here, not moved, because the report below needs several of them
  // again.
  proposals::NewRun run{.scope = scope,
                        .session = session,
                        .compared = review.compared,
                        .provider = review.provider,
                        .model = review.model,
                        .summary = review.summary,
                        .warnings = review.warnings,
                        .rejected_candidates = record::to_json(review.rejected_candidates),
                        .config = config_of(limits, policy, review, learner.trigger),
                        .actor = {.agent = limits.proposal_actor},
                        .owner = learner.owner};
  // What somebody is at has no place where everybody reads, and several sessions no owner.
  if (!session && config_.slots.per_user)
    std::erase_if(review.proposals, [](const ReviewProposal& each) { return each.path.starts_with(page_path::slots); });
  const auto own_slots = owner_of_slots(session);
  std::set<std::string> waiting;  // paths
  for (ReviewProposal& proposal : review.proposals) {
    // Comes before the approval check and before the path enters waiting. Both go by the final
    // path, and decide compares waiting with the stored target path. Where for_writing gives no
    // path, the proposed one stays.
    proposal.path = page_path::for_writing(proposal.path, own_slots).value_or(proposal.path);
    run.proposals.push_back(proposal_of(proposal));
    run.proposals.back().is_agreed = !waits_for_person(proposal);
    if (!run.proposals.back().is_agreed) waiting.insert(proposal.path);
  }
  const wiki::Proposed proposed = wiki::propose(wiki_, std::move(run));

  ImprovementReport report{.run_id = proposed.id.text(),
                           .session_id = session ? session->text() : review.label,
                           .summary = std::move(review.summary),
                           .warnings = std::move(review.warnings),
                           .rejected_candidates_count = review.rejected_candidates.size(),
                           .skipped = proposed.skipped};
  // Whoever asked should know which limit kept the model from being asked, or what was wrong with
  // all that it proposed.
  constexpr std::size_t most_reasons = 10;
  // Looks at what is left after slot pages were taken out above. At most ten reasons are added,
  // while rejected_candidates_count has them all.
  if (review.proposals.empty())
    for (const RejectedCandidate& candidate :
         review.rejected_candidates | std::views::take(most_reasons))
      report.warnings.push_back(fmt::format("{}: {}", candidate.reason, candidate.evidence));
  // The ids and the files belong together by position. A proposal that can no longer be found is
  // left out of the report.
  for (std::size_t i = 0; i < proposed.proposals.size(); ++i)
    if (auto outcome = decide(scope, proposed.proposals[i], waiting, learner)) {
      outcome->sidecar_path = proposed.files[i];
      report.proposals.push_back(*std::move(outcome));
    }
  // One checkpoint covers the whole run, after the last decision. A run without outcomes makes
  // none.
  if (!report.proposals.empty())
    wiki_.history().checkpoint(fmt::format("auto-improve {}", report.session_id));

  // Has to follow the decisions, since it counts the statuses they left. A proposal still pending
  // for whatever reason sets it, even where policy alone would have asked for nobody.
  report.approval_required = policy.require_approval || report.count(ProposalStatus::pending) > 0;
  const bool has_prefixes = !policy.require_approval_prefixes.empty();
  // With require_approval it is "manual". With prefixes set and one proposal pending it is
  // "manual_for_prefixes". Without prefixes it stays "auto_approve", even if a proposal marked
  // needs_person is waiting and approval_required is true.
  report.approval_policy = policy.require_approval                    ? "manual"
                           : report.approval_required && has_prefixes ? "manual_for_prefixes"
                                                                      : "auto_approve";
  return report;
}

const record::Table& ProposalOutcome::table() {
  using O = ProposalOutcome;
  // decide fills all but sidecar_path, which settle adds from the stored run. page_id is there
  // only once the proposal has been applied to a page.
  static const auto table = record::Table::of<O>(
      "ProposalOutcome", {
                             record::required<&O::id>("id"),
                             record::required<&O::sidecar_path>("sidecar_path"),
                             record::required<&O::status>("status"),
                             record::optional<&O::page_id>("page_id"),
                         });
  return table;
}

const record::Table& ImprovementReport::table() {
  using record::required;
  using R = ImprovementReport;
  // session_id holds the review's label, such as "experience:4-sessions", when the run compared
  // several sessions, so readers can't count on a UUID.
  static const auto table = record::Table::of<R>(
      "StageResponse", {
                           required<&R::run_id>("run_id"),
                           required<&R::approval_required>("approval_required"),
                           required<&R::approval_policy>("approval_policy"),
                           required<&R::session_id>("session_id"),
                           required<&R::summary>("summary"),
                           required<&R::warnings>("warnings"),
                           required<&R::rejected_candidates_count>("rejected_candidates_count"),
                           required<&R::proposals>("proposals"),
                           record::defaulted<&R::skipped>("skipped"),
                       });
  return table;
}

}  // namespace orvane::knowledge

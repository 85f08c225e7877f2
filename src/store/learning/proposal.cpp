/*
 * Ties the types of a proposal to the names under which their values and fields are known outside
 * C++. Each enum has a names_of that pairs its values with words, and each struct a table() that
 * pairs its members with keys and says which may be missing. All of them build a static object at
 * the first call and hand out a reference to it, so callers share one that lives as long as the
 * program. Member pointers tie the tables to the structs: a renamed member needs a change here,
 * but its key can stay.
 */
#include "store/learning/proposal.h"

namespace orvane {

// The argument serves only to choose the overload and its value is not looked at. A new status
// needs its pair here, or it has no word.
const record::Names& names_of(ProposalStatus) {
  using enum ProposalStatus;
  // The words equal the enumerators' names but don't depend on them: renaming an enumerator leaves
  // stored or sent words as they were, while changing a string does not.
  static const record::Names names("ProposalStatus", {
                                                         {pending, "pending"},
                                                         {approved, "approved"},
                                                         {rejected, "rejected"},
                                                         {conflict, "conflict"},
                                                         {failed, "failed"},
                                                     });
  return names;
}

// Works as for the status. The default in ProposalSummary is create, so a summary that nobody
// filled in goes by that word.
const record::Names& names_of(ProposalOperation) {
  using enum ProposalOperation;
  static const record::Names names("ProposalOperation", {{create, "create"}, {update, "update"}});
  return names;
}

// The words must stay apart from the C++ names here too, since Proposal has its edit_mode written
// through them.
const record::Names& names_of(EditMode) {
  using enum EditMode;
  static const record::Names names("EditMode", {{full_page, "full_page"}, {patch, "patch"}});
  return names;
}

// A summary stands by itself and is also the first part of a Proposal, so a key changed here
// changes both.
const record::Table& ProposalSummary::table() {
  using record::optional;
  using record::required;
  using S = ProposalSummary;
  // Required and optional follow the types: only decided_at is a std::optional, and only it may be
  // absent. A member that becomes optional in the struct has to change its entry here as well.
  static const auto table =
      record::Table::of<S>("ProposalSummary", {
                                                  required<&S::id>("id"),
                                                  required<&S::run_id>("run_id"),
                                                  required<&S::workspace_id>("workspace_id"),
                                                  required<&S::project_id>("project_id"),
                                                  required<&S::status>("status"),
                                                  required<&S::operation>("operation"),
                                                  required<&S::target_path>("target_path"),
                                                  required<&S::kind>("kind"),
                                                  required<&S::title>("title"),
                                                  required<&S::confidence>("confidence"),
                                                  required<&S::staged_at>("staged_at"),
                                                  optional<&S::decided_at>("decided_at"),
                                              });
  return table;
}

// The number of an event is an integer, unlike the Uuid of its proposal. Only author_id may be
// absent; the JSON of the actor and of the details has to be there.
const record::Table& ProposalEvent::table() {
  using record::optional;
  using record::required;
  using E = ProposalEvent;
  static const auto table =
      record::Table::of<E>("ProposalEvent", {
                                                required<&E::id>("id"),
                                                required<&E::proposal_id>("proposal_id"),
                                                required<&E::event>("event"),
                                                required<&E::actor_json>("actor_json"),
                                                optional<&E::author_id>("author_id"),
                                                required<&E::detail_json>("detail_json"),
                                                required<&E::at>("at"),
                                            });
  return table;
}

// The table is called "ProposalDetail", not Proposal, so a search for the type's name won't find
// it under that word.
const record::Table& Proposal::table() {
  using record::optional;
  using record::required;
  using P = Proposal;
  // The summary goes in as one field under its own key, so id, status and the rest of it are found
  // below "summary" and not beside the rationale. The list of events is required though it can be
  // empty: a proposal without events has an empty list, not a missing key. What describes the
  // target at staging is optional throughout.
  static const auto table = record::Table::of<P>(
      "ProposalDetail",
      {
          required<&P::summary>("summary"),
          required<&P::rationale>("rationale"),
          required<&P::evidence_json>("evidence_json"),
          required<&P::body_markdown>("body_markdown"),
          required<&P::body_sha256>("body_sha256"),
          required<&P::artifact_path>("artifact_path"),
          optional<&P::artifact_sha256>("artifact_sha256"),
          optional<&P::target_latest_page_id_at_stage>("target_latest_page_id_at_stage"),
          optional<&P::target_body_sha256_at_stage>("target_body_sha256_at_stage"),
          optional<&P::target_updated_at_at_stage>("target_updated_at_at_stage"),
          optional<&P::decision_reason>("decision_reason"),
          optional<&P::decided_by_author_id>("decided_by_author_id"),
          optional<&P::decided_by_actor_json>("decided_by_actor_json"),
          optional<&P::applied_page_id>("applied_page_id"),
          optional<&P::checkpoint>("checkpoint"),
          required<&P::edit_mode>("edit_mode"),
          optional<&P::patch_json>("patch_json"),
          optional<&P::expected_base_body_sha256>("expected_base_body_sha256"),
          optional<&P::materialized_base_body_sha256>("materialized_base_body_sha256"),
          required<&P::events>("events"),
          optional<&P::staged_by_actor_user>("staged_by_actor_user"),
      });
  return table;
}

// Names the project by words instead of ids, unlike ProposalSummary. All three fields are
// required, so a count of 0 is still written as a number.
const record::Table& PendingProposals::table() {
  using P = PendingProposals;
  static const auto table =
      record::Table::of<P>("PendingProposals", {
                                                   record::required<&P::workspace>("workspace"),
                                                   record::required<&P::project>("project"),
                                                   record::required<&P::count>("count"),
                                               });
  return table;
}

// Has no id, only the path and the reason, and both must be there.
const record::Table& SkippedProposal::table() {
  using S = SkippedProposal;
  static const auto table =
      record::Table::of<S>("SkippedProposal", {
                                                  record::required<&S::target_path>("target_path"),
                                                  record::required<&S::reason>("reason"),
                                              });
  return table;
}

}  // namespace orvane

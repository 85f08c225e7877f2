// Changes of pages that somebody proposed and nobody has decided on yet, and what became of earlier
// ones.
//
// A run is one look at something: a session, several of them, the state of the wiki. What it
// proposes waits until policy or a person decides, and is decided once. What was turned down is
// remembered, see store/rejections.h.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/digest.h"
#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "core/caller.h"
#include "core/scope.h"
#include "store/pages.h"

namespace orvane {

enum class ProposalStatus {
  pending,
  approved,
  rejected,
  conflict,  // the page changed before anybody decided
  failed,    // a webhook refused it
};
const record::Names& names_of(ProposalStatus);

enum class ProposalOperation { create, update };
const record::Names& names_of(ProposalOperation);

enum class EditMode { full_page, patch };
const record::Names& names_of(EditMode);

struct ProposalSummary {
  Uuid id;
  Uuid run_id;
  Uuid workspace_id;
  Uuid project_id;
  ProposalStatus status = ProposalStatus::pending;
  ProposalOperation operation = ProposalOperation::create;
  std::string target_path;
  std::string kind;
  std::string title;
  double confidence = 0;
  Micros staged_at = 0;
  std::optional<Micros> decided_at;

  static const record::Table& table();
};

struct ProposalEvent {
  std::int64_t id = 0;
  Uuid proposal_id;
  std::string event;
  json::Value actor_json;
  std::optional<Uuid> author_id;
  json::Value detail_json;
  Micros at = 0;

  static const record::Table& table();
};

struct Proposal {
  ProposalSummary summary;
  std::string rationale;
  json::Value evidence_json;
  std::string body_markdown;
  db::Blob body_sha256;
  std::string artifact_path;  // of the file that shows it to people
  std::optional<db::Blob> artifact_sha256;
  // The page as it was when the change was proposed.
  std::optional<Uuid> target_latest_page_id_at_stage;
  std::optional<db::Blob> target_body_sha256_at_stage;
  std::optional<Micros> target_updated_at_at_stage;
  std::optional<std::string> decision_reason;
  std::optional<Uuid> decided_by_author_id;
  std::optional<json::Value> decided_by_actor_json;
  std::optional<Uuid> applied_page_id;
  std::optional<std::string> checkpoint;
  EditMode edit_mode = EditMode::full_page;
  std::optional<json::Value> patch_json;
  std::optional<db::Blob> expected_base_body_sha256;
  std::optional<db::Blob> materialized_base_body_sha256;
  std::vector<ProposalEvent> events;
  std::optional<std::string> staged_by_actor_user;

  Scope scope() const { return {summary.workspace_id, summary.project_id}; }

  static const record::Table& table();
};

struct SkippedProposal {
  std::string target_path;
  std::string reason;

  static const record::Table& table();
};

// How many of a project's proposals wait for somebody.
struct PendingProposals {
  std::string workspace;
  std::string project;
  std::uint64_t count = 0;

  static const record::Table& table();
};

namespace proposals {

// --- Proposing -----------------------------------------------------------------------------------

struct Patch {
  json::Value edits;
  digest::Sha256 base;  // of the page's text that the edits were made for
};

struct NewProposal {
  std::string path;
  std::string kind;
  std::string title;
  double confidence = 0;
  std::string rationale;
  json::Value evidence = json::Array();
  std::string body;  // all of it, also after a patch
  std::optional<Patch> patch{};
};

struct NewRun {
  Scope scope;
  std::optional<Uuid> session{};  // that it was about
  std::optional<std::string> provider{};
  std::optional<std::string> model{};
  std::optional<std::string> summary{};
  std::vector<std::string> warnings{};
  json::Value rejected_candidates = json::Array();  // objects with a `reason`
  json::Value config = json::Object();
  ActorContext actor{};                // that proposes
  std::optional<std::string> owner{};  // ActorContext::identity_key, where people are told apart
  std::vector<NewProposal> proposals{};
};

struct StagedRun {
  Uuid id;
  std::vector<Uuid> proposals;
  // What can't be proposed as things stand. It costs none of the others.
  std::vector<SkippedProposal> skipped;
};

// Only a patch replaces a page that is there, and whoever tells the present focus; see
// page_path::is_slot. Fails with invalid_state when the session is none of the project.
StagedRun stage(db::Connection& db, const NewRun& run, Micros now);

// --- Deciding ------------------------------------------------------------------------------------

// Agents that approve by policy. What only they have seen is nobody's word.
namespace approvers {
constexpr std::string_view on_request = "auto_improve_auto_approve";
constexpr std::string_view on_schedule = "auto_improve_scheduler_auto_approve";
}  // namespace approvers

bool is_policy(const ActorContext& decider);

struct Decider {
  ActorContext actor;
  std::optional<Uuid> author{};  // with an account here
};

constexpr std::string_view changed_since = "target changed since proposal was staged";
// Why the page may no longer be changed as proposed; nothing if it may.
std::optional<std::string> obstacle(db::Connection& db, const Proposal& proposal);

// In the transaction that writes the page.
bool approve(db::Connection& db, const Proposal& proposal, const Uuid& version,
             const Decider& decider, Micros now);
// With any other status than `pending` and `approved`, and remembers that this was turned down.
bool turn_down(db::Connection& db, const Proposal& proposal, ProposalStatus status,
               const std::optional<std::string>& reason, const Decider& decider, Micros now);
// Both return false, and change nothing, when somebody else has decided meanwhile. This is what
// they are told.
constexpr std::string_view decided_already = "auto-improve proposal is not pending or not in scope";

// --- Reading -------------------------------------------------------------------------------------

std::optional<Proposal> find(db::Connection& db, const Scope& scope, const Uuid& proposal);

// The newest first.
std::vector<ProposalSummary> list(db::Connection& db, const Scope& scope,
                                  std::optional<ProposalStatus> status, std::int64_t limit);

// Of all projects that have some, by name.
std::vector<PendingProposals> pending(db::Connection& db);

// What a page is founded on that came of a run.
std::vector<PageEvidence> evidence(db::Connection& db, const Uuid& run);
// Whether a run was told what no person or agent has said, as far as anybody knows.
bool may_repeat_tools(db::Connection& db, const Uuid& run);

// The agent that decided, which may be one of the program's own; see approvers.
std::optional<std::string> deciding_agent(db::Connection& db, const Scope& scope,
                                          const Uuid& proposal);

}  // namespace proposals
}  // namespace orvane

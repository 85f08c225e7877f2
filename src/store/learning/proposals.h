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
#include "core/caller.h"
#include "store/fingerprints.h"
#include "store/learning/proposal.h"
#include "store/pages/pages.h"

namespace orvane::proposals {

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
  std::optional<std::string> needs_person{};  // why policy must not decide
  bool is_agreed = false;  // policy accepts it, as soon as the page can be written
};

struct NewRun {
  Scope scope;
  std::optional<Uuid> session{};  // that it was about
  std::vector<Uuid> compared{};   // where there were several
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
  // That waited for the same pages, and have been overtaken. They are decided now.
  std::vector<Proposal> outdated;
};

// Only a patch replaces a page that is there, and whoever tells the present focus; see
// page_path::is_slot. Fails as `sources::require` does when a session is none of the project.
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

// That still wait though policy accepts them: a webhook was away, or the server was killed.
std::vector<Uuid> agreed(db::Connection& db, const Scope& scope);

// With what a person has to read before they decide.
struct Waiting : ProposalSummary {
  std::string workspace;
  std::string project;
  std::string rationale;
  std::string body;
};
// Of one project, or of all; the oldest first.
std::vector<Waiting> waiting(db::Connection& db, const std::optional<Scope>& scope, std::int64_t limit);

// Of all projects that have some, by name.
std::vector<PendingProposals> pending(db::Connection& db);

// Whether somebody has turned down what was last proposed for a page, or under the same title.
bool was_refused(db::Connection& db, const Scope& scope, std::string_view path,
                 std::string_view title);

// The files that show people what a run has proposed, or the runs about a session.
std::vector<WikiFile> files_of(db::Connection& db, const Uuid& run_or_session);

// What a page is founded on that came of a run.
std::vector<PageEvidence> evidence(db::Connection& db, const Uuid& run);
// Whether a run was told what no person or agent has said, as far as anybody knows.
bool may_repeat_tools(db::Connection& db, const Uuid& run);

}  // namespace orvane::proposals

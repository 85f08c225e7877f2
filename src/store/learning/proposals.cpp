/*
 * Keeps proposed page changes in the database from staging to decision. stage writes a run, then
 * takes its proposals one by one: what has been overtaken is given up, the target page is looked
 * up, and the change is either recorded as pending or skipped with a reason. approve and turn_down
 * both go through decide, which changes a row only while it is pending, so the first decision
 * stands. obstacle compares the page as it is with what insert recorded about it, and has to be
 * asked before the proposed version is written. find, list and waiting rely on the column order of
 * summary_columns.
 */
#include "store/learning/proposals.h"

#include <fmt/format.h>

#include "base/text.h"
#include "core/page_path.h"
#include "core/topic_words.h"
#include "store/errors.h"
#include "store/learning/rejections.h"
#include "store/sessions/sources.h"

namespace orvane::proposals {
namespace {

// summary_from reads these as columns 0 to 11, by position. find and waiting append their own from
// 12 on, so a column added here moves the numbers in proposal_from and in waiting as well.
constexpr std::string_view summary_columns =
    "id, run_id, workspace_id, project_id, status, operation, target_path, kind, title, confidence,"
    " staged_at, decided_at";

// decided_at is the one column read as optional: insert leaves it out, and decide fills it in.
ProposalSummary summary_from(const db::Row& row) {
  return {
      .id = row.get<Uuid>(0),
      .run_id = row.get<Uuid>(1),
      .workspace_id = row.get<Uuid>(2),
      .project_id = row.get<Uuid>(3),
      .status = record::parse<ProposalStatus>(row.get<std::string_view>(4)),
      .operation = record::parse<ProposalOperation>(row.get<std::string_view>(5)),
      .target_path = row.get<std::string>(6),
      .kind = row.get<std::string>(7),
      .title = row.get<std::string>(8),
      .confidence = row.get<double>(9),
      .staged_at = row.get<Micros>(10),
      .decided_at = row.get<std::optional<Micros>>(11),
  };
}

// A null column gives nothing. That differs from a column holding the JSON text null, which is
// parsed and gives a value.
std::optional<json::Value> json_from(const db::Row& row, int column) {
  const auto text = row.get<std::optional<std::string>>(column);
  return text ? std::optional(json::parse(*text)) : std::nullopt;
}

// Columns 12 to 30 follow the SELECT in find. Both have to be changed together, since a shifted
// number would read another column of perhaps the same type.
Proposal proposal_from(const db::Row& row) {
  using Bytes = std::optional<db::Blob>;
  return {
      .summary = summary_from(row),
      .rationale = row.get<std::string>(12),
      .evidence_json = json::parse(row.get<std::string_view>(13)),
      .body_markdown = row.get<std::string>(14),
      .body_sha256 = row.get<db::Blob>(15),
      .artifact_path = row.get<std::string>(16),
      .artifact_sha256 = row.get<Bytes>(17),
      .target_latest_page_id_at_stage = row.get<std::optional<Uuid>>(18),
      .target_body_sha256_at_stage = row.get<Bytes>(19),
      .target_updated_at_at_stage = row.get<std::optional<Micros>>(20),
      .decision_reason = row.get<std::optional<std::string>>(21),
      .decided_by_author_id = row.get<std::optional<Uuid>>(22),
      .decided_by_actor_json = json_from(row, 23),
      .applied_page_id = row.get<std::optional<Uuid>>(24),
      .checkpoint = row.get<std::optional<std::string>>(25),
      .edit_mode = record::parse<EditMode>(row.get<std::string_view>(26)),
      .patch_json = json_from(row, 27),
      .expected_base_body_sha256 = row.get<Bytes>(28),
      .materialized_base_body_sha256 = row.get<Bytes>(29),
      .staged_by_actor_user = row.get<std::optional<std::string>>(30),
  };
}

// The event is "staged" or the name of the status decided on. The detail is more than a log:
// agreed searches it to learn what policy accepted.
void add_event(db::Connection& db, const Uuid& proposal, std::string_view event, const Decider& by,
               const json::Value& detail, Micros now) {
  db.run(
      "INSERT INTO auto_improve_proposal_events (proposal_id, event, actor_json, author_id,"
      " detail_json, at) VALUES (?1, ?2, ?3, ?4, ?5, ?6)",
      proposal, event, json::write(record::to_json(by.actor)), by.author, json::write(detail), now);
}

// --- Proposing -----------------------------------------------------------------------------------

struct Target {
  // Of the latest version. insert stores it, and obstacle compares it with the version that is
  // current later on.
  Uuid version;
  // Hashed at each lookup, to be compared with the base that a patch was made for.
  digest::Sha256 body;
  Micros updated_at;
};

// Nothing comes back where the path has no latest version. insert then records a create instead of
// an update.
std::optional<Target> target_at(db::Connection& db, const Scope& scope, std::string_view path) {
  db::Rows rows = db.query(
      "SELECT id, body, updated_at FROM pages"
      " WHERE workspace_id = ?1 AND project_id = ?2 AND path = ?3 AND is_latest = 1",
      scope.workspace, scope.project, path);
  if (!rows.next()) return std::nullopt;
  const db::Row& row = rows.row();
  return Target{row.get<Uuid>(0), digest::sha256(row.get<std::string_view>(1)), row.get<Micros>(2)};
}

// Slots are pinned in any case.
constexpr std::string_view is_pinned =
    "target page is pinned; pinned pages are never rewritten by auto-improvement";
// Outside the slots a pin is enough. Within them the page must also have the slot_kind
// "invariant", in any letter case: a pinned slot of kind "state" may be rewritten, one of kind
// "Invariant" may not.
bool is_protected(const std::optional<pages::Page>& page, std::string_view path) {
  if (!page || !page->pinned) return false;
  return !path.starts_with(page_path::slots) ||
         text::equal_ignoring_ascii_case(json::text_of(page->frontmatter, "slot_kind"),
                                         "invariant");
}

// This page is the exception twice: fault_of lets a whole new text replace it, and is_old_news
// lets a later session push out a proposal that still waits.
bool tells_present_focus(std::string_view path) {
  return page_path::is_slot(path, "current-focus.md");
}

// Compares the owner with IS, because = is never true for null in SQL, and proposals without an
// owner would not find each other. Two owners can each have one waiting for the same path.
std::optional<Uuid> pending_for(db::Connection& db, const NewRun& run, std::string_view path) {
  return db.one<Uuid>(
      "SELECT id FROM auto_improve_proposals"
      " WHERE workspace_id = ?1 AND project_id = ?2 AND target_path = ?3 AND status = 'pending'"
      " AND staged_by_actor_user IS ?4",
      run.scope.workspace, run.scope.project, path, run.owner);
}

// A web page that is read again asks again, and a model finds another path for it each time.
bool is_asked_already(db::Connection& db, const NewRun& run, std::string_view title) {
  // Looks at all that the same owner has pending in the project, whatever the path, and whether or
  // not those proposals need a person themselves.
  for (const db::Row& row :
       db.query("SELECT title FROM auto_improve_proposals WHERE workspace_id = ?1"
                " AND project_id = ?2 AND status = 'pending' AND staged_by_actor_user IS ?3",
                run.scope.workspace, run.scope.project, run.owner))
    if (name_the_same(row.get<std::string_view>(0), title)) return true;
  return false;
}

// What stands in the way of a proposal; nothing for one that may be decided on.
std::optional<std::string> fault_of(db::Connection& db, const NewRun& run,
                                    const NewProposal& proposal,
                                    const std::optional<Target>& target,
                                    std::optional<Micros> ended_at) {
  // The order decides which reason is reported when several apply. A full page for a path that is
  // taken and pinned is told that the target exists, not that it is pinned.
  if (const auto fault = page_path::fault(proposal.path)) return "invalid page path: " + *fault;
  if (proposal.patch && !target) return "update proposal target does not exist";
  // The edits fit only the text they were made for. The hash of the present body has to equal the
  // one the patch was based on, or they would be applied to something else.
  if (proposal.patch && target->body != proposal.patch->base)
    return "auto-improve proposal target changed since patch materialization";
  // A full page would overwrite what is there, so it passes only for the present focus. Even then
  // the page must not have been updated after the session ended: an update at 60 stops a session
  // that ended at 50, one at 50 does not. Without an end there is nothing to compare, and the
  // proposal goes on.
  if (!proposal.patch && target) {
    if (!tells_present_focus(proposal.path)) return "create proposal target already exists";
    // Sessions are looked at long after their end, the oldest first.
    if (ended_at && target->updated_at > *ended_at)
      return "the page is newer than what the session tells";
  }
  if (is_protected(pages::latest(db, run.scope, proposal.path), proposal.path))
    return std::string(is_pinned);
  // Asked only for new paths, as a page that exists would not be hindered by its own name. It
  // looks at pages, not at other proposals, so new.md and New.md can both be pending.
  if (!target && pages::twin(db, run.scope, proposal.path))
    return "a page already exists whose path differs only in letter case or accents";
  // give_up_outdated has run by now, so whatever still waits has held its ground. This keeps it to
  // one pending proposal for each owner and path.
  if (pending_for(db, run, proposal.path))
    return "a proposal is already pending review for this path";
  // Only for a new page that a person must decide on. Once the same thing no longer needs a
  // person, it may be staged beside the one that waits.
  if (!target && proposal.needs_person && is_asked_already(db, run, proposal.title))
    return "a proposal of this title waits for a person already";
  return std::nullopt;
}

// What agents were at in an earlier session.
bool is_old_news(db::Connection& db, const Proposal& proposal, std::optional<Micros> ended_at) {
  // The outer optional is empty when the run had no session, as the join then finds no row. The
  // inner one is empty when that session has no end. In neither case can the proposal be called
  // older.
  const auto earlier = db.one<std::optional<Micros>>(
      "SELECT s.ended_at FROM auto_improve_runs r JOIN sessions s ON s.id = r.session_id"
      " WHERE r.id = ?1",
      proposal.summary.run_id);
  // Strictly earlier, so the same session read twice does not displace its own proposal: 50 gives
  // way to 60, but not to another 50.
  return tells_present_focus(proposal.summary.target_path) && ended_at && earlier && *earlier &&
         **earlier < *ended_at;
}

// Nobody can approve it any more, or should, and it would keep all later ones from being proposed.
void give_up_outdated(db::Connection& db, const NewRun& run, const NewProposal& next,
                      std::optional<Micros> ended_at, Micros now, std::vector<Proposal>& outdated) {
  // Finds only what the same owner has waiting for this path. Proposals of other owners are left
  // alone, even if their page has changed.
  const auto waiting = pending_for(db, run, next.path);
  auto proposal = waiting ? find(db, run.scope, *waiting) : std::nullopt;
  // The reasons are tried in turn and the first one is kept: the page has changed or is pinned, a
  // later session tells more, or policy accepts the new one.
  auto why = proposal ? obstacle(db, *proposal) : std::nullopt;
  if (proposal && !why && is_old_news(db, *proposal, ended_at)) why = "a later session tells more";
  // A waiting proposal that policy has accepted as well is not replaced. It stays, and the new one
  // is then skipped by fault_of.
  if (proposal && !why && next.is_agreed &&
      std::ranges::count(agreed(db, run.scope), *waiting) == 0)
    why = "it needs nobody's approval any more";
  // turn_down returns false when somebody has decided in the meantime, and then the proposal is
  // not reported as outdated. The copy handed back was read before the decision, so its own fields
  // still show it as pending.
  if (why && turn_down(db, *proposal, ProposalStatus::conflict, why, {run.actor}, now))
    outdated.push_back(*std::move(proposal));
}

// In the project's directory of the wiki. Must not change.
std::string artifact_path(const Uuid& proposal) {
  // Needs nothing but the id, so insert can store the path along with the row. files_of reads it
  // back from there.
  return fmt::format("{}/auto-improve/{}.md", page_path::proposals, proposal.text());
}

Uuid insert(db::Connection& db, const NewRun& run, const Uuid& run_id, const NewProposal& proposal,
            const std::optional<Target>& target, Micros now) {
  const Uuid id = Uuid::generate();
  std::optional<std::string> edits;
  std::optional<digest::Sha256> base, body_at_stage;
  // Both stay null for a full page. For a patch the same base goes into expected_base_body_sha256
  // and materialized_base_body_sha256, which is why ?21 stands twice in the statement.
  if (proposal.patch) {
    edits = json::write(proposal.patch->edits);
    base = proposal.patch->base;
  }
  // Null for a page that does not exist yet, like the version and the time of update further down.
  // obstacle takes the missing version to mean that there must still be no page.
  if (target) body_at_stage = target->body;
  // The operation follows from the target, the edit mode from the patch. They are independent: a
  // new focus text for an existing page is an update and a full_page. A create with a patch does
  // not get here, as fault_of asks for a target.
  db.run(
      "INSERT INTO auto_improve_proposals (id, run_id, workspace_id, project_id, status, operation,"
      " target_path, kind, title, confidence, rationale, evidence_json, body_markdown, body_sha256,"
      " artifact_path, target_latest_page_id_at_stage, target_body_sha256_at_stage,"
      " target_updated_at_at_stage, staged_at, edit_mode, patch_json, expected_base_body_sha256,"
      " materialized_base_body_sha256, staged_by_actor_user)"
      " VALUES (?1, ?2, ?3, ?4, 'pending', ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?15, ?16,"
      " ?17, ?18, ?19, ?20, ?21, ?21, ?22)",
      id, run_id, run.scope.workspace, run.scope.project,
      record::name(target ? ProposalOperation::update : ProposalOperation::create), proposal.path,
      proposal.kind, proposal.title, proposal.confidence, proposal.rationale,
      json::write(proposal.evidence), proposal.body, digest::sha256(proposal.body),
      artifact_path(id), target ? std::optional(target->version) : std::nullopt, body_at_stage,
      target ? std::optional(target->updated_at) : std::nullopt, now,
      record::name(proposal.patch ? EditMode::patch : EditMode::full_page), edits, base, run.owner);
  // agreed looks for exactly this policy value in the staged event. If either the key or the word
  // changed here alone, accepted proposals would no longer be found there.
  json::Object detail;
  if (proposal.needs_person) detail["reason"] = *proposal.needs_person;
  if (proposal.is_agreed) detail["policy"] = "approve";
  add_event(db, id, "staged", {run.actor}, detail, now);
  return id;
}

}  // namespace

// Both checks of sessions come before the first INSERT, so a session of another project fails the
// call before it has written anything. A proposal that can't stand is skipped instead and doesn't
// end the run.
StagedRun stage(db::Connection& db, const NewRun& run, Micros now) {
  std::optional<Micros> ended_at;
  if (run.session) {
    // The scope is part of the lookup, so a session of another project looks just like one that
    // doesn't exist.
    db::Rows session = db.query(
        "SELECT ended_at FROM sessions WHERE id = ?1 AND workspace_id = ?2 AND project_id = ?3",
        *run.session, run.scope.workspace, run.scope.project);
    if (!session.next())
      throw StoreError(StoreError::Kind::invalid_state,
                       "auto-improve session is not in proposal scope");
    // Stays empty while the session has not ended, which turns off the comparisons of time in
    // fault_of and is_old_news.
    ended_at = session.row().get<std::optional<Micros>>(0);
  }
  sources::require(db, run.scope, run.compared);
  // A copy, because the run is const. The compared sessions are added under "sessions" and replace
  // what the caller may have put there; the config has to be a JSON object for that.
  json::Value config = run.config;
  if (!run.compared.empty()) {
    json::Array& compared = (config.get_object()["sessions"] = json::Array()).get_array();
    for (const Uuid& session : run.compared) compared.emplace_back(session.text());
  }
  StagedRun staged{.id = Uuid::generate()};
  // Written even if no proposal follows or all are skipped, so there is a record that the look was
  // taken. It comes first because candidates and proposals refer to its id.
  db.run(
      "INSERT INTO auto_improve_runs (id, workspace_id, project_id, session_id, provider, model,"
      " summary, warnings_json, rejected_candidates_json, config_json, proposal_actor_json,"
      " created_at) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12)",
      staged.id, run.scope.workspace, run.scope.project, run.session, run.provider, run.model,
      run.summary, json::write(record::to_json(run.warnings)), json::write(run.rejected_candidates),
      json::write(config), json::write(record::to_json(run.actor)), now);
  rejections::add_candidates(db, run.scope, staged.id, run.rejected_candidates, now);
  // Each proposal sees what the ones before it have left in the database. Of two equal proposals
  // for new.md the first is staged, and the second finds it pending and is skipped.
  for (const NewProposal& proposal : run.proposals) {
    // Has to run before fault_of, which would otherwise refuse the new proposal because of the
    // outdated one.
    give_up_outdated(db, run, proposal, ended_at, now, staged.outdated);
    const auto target = target_at(db, run.scope, proposal.path);
    if (const auto fault = fault_of(db, run, proposal, target, ended_at))
      staged.skipped.push_back({proposal.path, *fault});
    else
      staged.proposals.push_back(insert(db, run, staged.id, proposal, target, now));
  }
  return staged;
}

// --- Deciding ------------------------------------------------------------------------------------

namespace {

// Who decides first has decided.
bool decide(db::Connection& db, const Proposal& proposal, ProposalStatus status,
            const std::optional<std::string>& reason, const std::optional<Uuid>& version,
            const Decider& decider, const json::Value& detail, Micros now) {
  // Checking for pending and changing the status are one statement, so of two callers only one can
  // change the row. Reading the status first would leave a gap between them.
  const int decided = db.run(
      "UPDATE auto_improve_proposals SET status = ?4, decided_at = ?5, decision_reason = ?6,"
      " decided_by_author_id = ?7, decided_by_actor_json = ?8, applied_page_id = ?9"
      " WHERE id = ?1 AND workspace_id = ?2 AND project_id = ?3 AND status = 'pending'",
      proposal.summary.id, proposal.summary.workspace_id, proposal.summary.project_id,
      record::name(status), now, reason, decider.author,
      json::write(record::to_json(decider.actor)), version);
  // No event is written for a decision that came too late, so the history has one entry for the
  // decision that counted.
  if (decided == 0) return false;
  add_event(db, proposal.summary.id, record::name(status), decider, detail, now);
  return true;
}

}  // namespace

// Goes by the agent's name alone, and covers approval on request as well as on schedule.
bool is_policy(const ActorContext& decider) {
  return decider.agent == approvers::on_request || decider.agent == approvers::on_schedule;
}

// Checks the pin first, since a page may have been pinned after staging. It changes nothing; the
// caller decides what becomes of the proposal.
std::optional<std::string> obstacle(db::Connection& db, const Proposal& proposal) {
  const auto page = pages::latest(db, proposal.scope(), proposal.summary.target_path);
  if (is_protected(page, proposal.summary.target_path)) return std::string(is_pinned);
  const auto latest = page ? std::optional(page->id) : std::nullopt;
  const bool is_update = proposal.summary.operation == ProposalOperation::update;
  // Two empty ids are equal, which is right for a page still to be created. The second comparison
  // covers an update without a recorded id whose page is missing: the ids would match, but there
  // is nothing to update.
  if (latest != proposal.target_latest_page_id_at_stage || latest.has_value() != is_update)
    return std::string(changed_since);
  return std::nullopt;
}

// The version is that of the page already written. It is kept in applied_page_id and in the event,
// and links the proposal to what came of it.
bool approve(db::Connection& db, const Proposal& proposal, const Uuid& version,
             const Decider& decider, Micros now) {
  return decide(db, proposal, ProposalStatus::approved, std::nullopt, version, decider,
                {{"applied_page_id", version.text()}}, now);
}

bool turn_down(db::Connection& db, const Proposal& proposal, ProposalStatus status,
               const std::optional<std::string>& reason, const Decider& decider, Micros now) {
  // A missing reason is stored as JSON null here, while the rejection below gets an empty text.
  const json::Value detail = {{"reason", reason ? json::Value(*reason) : json::Value()}};
  // Only the caller whose decision counted goes on to record a rejection. Otherwise a proposal
  // that was approved could also be remembered as turned down.
  if (!decide(db, proposal, status, reason, std::nullopt, decider, detail, now)) return false;
  const ProposalSummary& summary = proposal.summary;
  // A rejection has to say what it was about, so the rationale stands in for a blank title.
  rejections::add(db, proposal.scope(),
                  {.reason = reason.value_or(""),
                   .summary = text::is_blank(summary.title) ? proposal.rationale : summary.title,
                   .target_path = summary.target_path,
                   .kind = summary.kind,
                   .operation = std::string(record::name(summary.operation)),
                   .edit_mode = std::string(record::name(proposal.edit_mode)),
                   .evidence = proposal.evidence_json,
                   .run = summary.run_id,
                   .proposal = summary.id},
                  now);
  return true;
}

// --- Reading -------------------------------------------------------------------------------------

std::optional<Proposal> find(db::Connection& db, const Scope& scope, const Uuid& id) {
  // Built once, on the first call. The scope is part of the condition, so an id from another
  // project finds nothing.
  static const std::string statement = fmt::format(
      "SELECT {}, rationale, evidence_json, body_markdown, body_sha256, artifact_path,"
      " artifact_sha256, target_latest_page_id_at_stage, target_body_sha256_at_stage,"
      " target_updated_at_at_stage, decision_reason, decided_by_author_id, decided_by_actor_json,"
      " applied_page_id, checkpoint, edit_mode,"
      " patch_json, expected_base_body_sha256, materialized_base_body_sha256, staged_by_actor_user"
      " FROM auto_improve_proposals WHERE id = ?1 AND workspace_id = ?2 AND project_id = ?3",
      summary_columns);
  std::optional<Proposal> proposal;
  {
    // The block ends this query before the next one starts. Whatever is needed from the row has to
    // be in the proposal by then.
    db::Rows rows = db.query(statement, id, scope.workspace, scope.project);
    if (!rows.next()) return std::nullopt;
    proposal = proposal_from(rows.row());
  }
  // The id settles the order of events with the same time, so staged comes before a decision made
  // in the same microsecond.
  for (const db::Row& row : db.query("SELECT id, event, actor_json, author_id, detail_json, at"
                                     " FROM auto_improve_proposal_events WHERE proposal_id = ?1"
                                     " ORDER BY at, id",
                                     id)) {
    proposal->events.push_back({.id = row.get<std::int64_t>(0),
                                .proposal_id = id,
                                .event = row.get<std::string>(1),
                                .actor_json = json::parse(row.get<std::string_view>(2)),
                                .author_id = row.get<std::optional<Uuid>>(3),
                                .detail_json = json::parse(row.get<std::string_view>(4)),
                                .at = row.get<Micros>(5)});
  }
  return proposal;
}

// Without a status ?3 is null and the first half of the condition lets every status through. The
// id makes the order definite where staged_at is equal.
std::vector<ProposalSummary> list(db::Connection& db, const Scope& scope,
                                  std::optional<ProposalStatus> status, std::int64_t limit) {
  static const std::string statement = fmt::format(
      "SELECT {} FROM auto_improve_proposals WHERE workspace_id = ?1 AND project_id = ?2"
      " AND (?3 IS NULL OR status = ?3) ORDER BY staged_at DESC, id DESC LIMIT ?4",
      summary_columns);
  std::vector<ProposalSummary> found;
  for (const db::Row& row :
       db.query(statement, scope.workspace, scope.project,
                status ? std::optional(record::name(*status)) : std::nullopt, limit))
    found.push_back(summary_from(row));
  return found;
}

// Without a scope ?1 is null and all projects are included. The names are looked up by subqueries,
// and land in columns 12 and 13, before the rationale and the body.
std::vector<Waiting> waiting(db::Connection& db, const std::optional<Scope>& scope, std::int64_t limit) {
  static const std::string statement = fmt::format(
      "SELECT {}, (SELECT name FROM workspaces w WHERE w.id = workspace_id),"
      " (SELECT name FROM projects p WHERE p.id = project_id), rationale, body_markdown"
      " FROM auto_improve_proposals WHERE status = 'pending' AND (?1 IS NULL OR project_id = ?1)"
      " ORDER BY staged_at, id LIMIT ?2",
      summary_columns);
  std::vector<Waiting> found;
  for (const db::Row& row : db.query(statement, scope ? std::optional(scope->project) : std::nullopt, limit))
    found.push_back({{summary_from(row)}, row.get<std::string>(12), row.get<std::string>(13), row.get<std::string>(14),
                     row.get<std::string>(15)});
  return found;
}

// Goes by the event and not by a column of the proposal. EXISTS returns each proposal once,
// however many events match.
std::vector<Uuid> agreed(db::Connection& db, const Scope& scope) {
  return db.all<Uuid>(
      "SELECT p.id FROM auto_improve_proposals p WHERE p.workspace_id = ?1 AND p.project_id = ?2"
      " AND p.status = 'pending' AND EXISTS (SELECT 1 FROM auto_improve_proposal_events e"
      " WHERE e.proposal_id = p.id AND e.event = 'staged'"
      " AND json_extract(e.detail_json, '$.policy') = 'approve') ORDER BY p.staged_at, p.id",
      scope.workspace, scope.project);
}

// Grouped by id, so projects of the same name in different workspaces are counted apart. A project
// with nothing pending has no row to count and does not appear.
std::vector<PendingProposals> pending(db::Connection& db) {
  std::vector<PendingProposals> found;
  for (const db::Row& row :
       db.query("SELECT w.name, p.name, COUNT(*) FROM auto_improve_proposals"
                " JOIN workspaces w ON w.id = auto_improve_proposals.workspace_id"
                " JOIN projects p ON p.id = auto_improve_proposals.project_id"
                " WHERE status = 'pending' GROUP BY p.id ORDER BY w.name, p.name"))
    found.push_back({row.get<std::string>(0), row.get<std::string>(1), row.get<std::uint64_t>(2)});
  return found;
}

// Goes from the newest decision back and stops at the first that matches by path or by title.
// Rejected and later approved gives false, the other way round gives true. Proposals given up as
// conflict are passed over, since nobody judged them.
bool was_refused(db::Connection& db, const Scope& scope, std::string_view path,
                 std::string_view title) {
  for (const db::Row& row : db.query(
           "SELECT status = 'rejected', target_path, title FROM auto_improve_proposals"
           " WHERE workspace_id = ?1 AND project_id = ?2 AND status IN ('approved', 'rejected')"
           " ORDER BY decided_at DESC, id DESC",
           scope.workspace, scope.project))
    if (row.get<std::string_view>(1) == path || name_the_same(row.get<std::string_view>(2), title))
      return row.get<bool>(0);  // what was decided last
  return false;
}

// One parameter is compared with both ids, so callers need not say which they have. For a session
// with two runs this gives the files of both.
std::vector<WikiFile> files_of(db::Connection& db, const Uuid& run_or_session) {
  std::vector<WikiFile> files;
  for (const db::Row& row : db.query("SELECT a.workspace_id, a.project_id, a.artifact_path FROM auto_improve_proposals a"
                                     " JOIN auto_improve_runs r ON r.id = a.run_id"
                                     " WHERE r.id = ?1 OR r.session_id = ?1",
                                     run_or_session))
    files.push_back({{row.get<Uuid>(0), row.get<Uuid>(1)}, row.get<std::string>(2)});
  return files;
}

// Empty both for a run that isn't there and for one that was not about a single session, such as a
// comparison.
std::vector<PageEvidence> evidence(db::Connection& db, const Uuid& run) {
  const auto session =
      db.one<std::optional<Uuid>>("SELECT session_id FROM auto_improve_runs WHERE id = ?1", run);
  if (!session || !*session) return {};
  return {{PageEvidenceKind::session, (*session)->text()}};
}

// Answers true when in doubt: for an unknown run and for one without a session, as there is
// nothing to look through. It is false only if the run has a session and none of its observations
// is classed as tool_result.
bool may_repeat_tools(db::Connection& db, const Uuid& run) {
  return db.value<bool>(
      "SELECT NOT EXISTS (SELECT 1 FROM auto_improve_runs WHERE id = ?1 AND session_id IS NOT NULL)"
      " OR EXISTS (SELECT 1 FROM auto_improve_runs r JOIN observations o"
      " ON o.session_id = r.session_id"
      "  WHERE r.id = ?1 AND o.trust_class = 'tool_result')",
      run);
}

}  // namespace orvane::proposals

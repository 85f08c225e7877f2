/*
 * Keeps the page changes that were refused, in the table auto_improve_rejections, and reads them
 * back for later reviews. Both add_deleted and add_candidates shape their input into a
 * NewRejection and hand it to add, the one place that inserts, so that each row gets its
 * fingerprint there. On the way back, recent leaves out the rows that the condition in teaches
 * excludes, while was_deleted looks only at rows with the fixed reason that add_deleted writes.
 */
#include "store/learning/rejections.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/digest.h"
#include "base/text.h"
#include "core/page_path.h"
#include "core/topic_words.h"

namespace orvane::rejections {
namespace {

// Compared exactly, after trimming: a reason in other letter case does not match and is stored
// like any other.
constexpr std::string_view reasons_of_sessions[] = {
    "too_few_observations", "session_too_short", "input_budget_sampled", "input_budget_too_small"};

// On disk, and told to the model: must not change.
constexpr std::string_view deleted = "a person deleted the page";

// These say nothing against a page: there was no room left for it, the check itself has failed, or
// somebody changed the page meanwhile.
constexpr std::string_view teaches =
    "reason NOT IN ('max_proposals_exceeded', 'patch_run_edit_budget_exceeded', 'eval_gate_error',"
    " 'eval_gate_timeout') AND NOT EXISTS (SELECT 1 FROM auto_improve_proposals p"
    " WHERE p.id = source_proposal_id AND p.status = 'conflict')";

// On disk: must not change.
std::string fingerprint_of(const NewRejection& rejection) {
  // A missing text and an empty one come out the same, so an absent kind and a kind of "" do not
  // make two fingerprints.
  const auto normal = [](const std::optional<std::string>& text) {
    return text::ascii_lower(text::collapse_white_space(text.value_or("")));
  };
  // The order of the six fields and the line breaks between them are part of the hash. Evidence,
  // run and proposal are left out, so the same refusal from two runs gets one fingerprint: "Too
  // Vague" and "too vague" as reasons agree when the other fields do.
  return digest::sha256_hex(fmt::format("{}\n{}\n{}\n{}\n{}\n{}", normal(rejection.target_path),
                                        normal(rejection.kind), normal(rejection.operation),
                                        normal(rejection.edit_mode), normal(rejection.reason),
                                        normal(rejection.summary)));
}

// Blank text counts as not said, so callers can fall back to another member with a plain test of
// the optional.
std::optional<std::string> said(const json::Value& candidate, std::string_view member) {
  const std::string_view text = text::trim(json::text_of(candidate, member));
  return text.empty() ? std::nullopt : std::optional<std::string>(text);
}

// Models name the page in one member or another.
std::optional<std::string> target_of(const json::Value& candidate) {
  // The first member that isn't blank wins, even if it is no proper path; only evidence is checked
  // below.
  for (const std::string_view member : {"target_path", "path"})
    if (auto path = said(candidate, member)) return path;
  // Evidence is mostly free text, so it passes for the page only when page_path finds no fault in
  // it.
  auto evidence = said(candidate, "evidence");
  return evidence && !page_path::fault(*evidence) ? evidence : std::nullopt;
}

}  // namespace

// Writes a new row under a new id each time; no earlier row with the same fingerprint is looked
// for.
void add(db::Connection& db, const Scope& scope, const NewRejection& rejection, Micros now) {
  db.run(
      "INSERT INTO auto_improve_rejections (id, workspace_id, project_id, target_path, kind,"
      " operation, edit_mode, reason, normalized_fingerprint, summary, evidence_json,"
      " source_run_id, source_proposal_id, created_at)"
      " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14)",
      Uuid::generate(), scope.workspace, scope.project, rejection.target_path, rejection.kind,
      rejection.operation, rejection.edit_mode, rejection.reason, fingerprint_of(rejection),
      rejection.summary, json::write(rejection.evidence), rejection.run, rejection.proposal, now);
}

// The title goes into the summary because was_deleted compares titles with that column. Kind,
// operation, edit mode, run and proposal stay empty.
void add_deleted(db::Connection& db, const Scope& scope, std::string_view path,
                 std::string_view title, Micros now) {
  add(db, scope,
      {.reason = std::string(deleted),
       .summary = std::string(title),
       .target_path = std::string(path)},
      now);
}

bool was_deleted(db::Connection& db, const Scope& scope, std::string_view path,
                 std::string_view title, Micros said_at) {
  // Path or title is enough, so a page that comes back under another path is still found by its
  // title. A deletion at exactly said_at does not count, and a row without a path can match by
  // title only.
  for (const db::Row& row :
       db.query("SELECT target_path, summary FROM auto_improve_rejections"
                " WHERE workspace_id = ?1 AND project_id = ?2 AND reason = ?3 AND created_at > ?4",
                scope.workspace, scope.project, deleted, said_at))
    if (row.get<std::optional<std::string_view>>(0) == path ||
        name_the_same(row.get<std::string_view>(1), title))
      return true;
  return false;
}

void add_candidates(db::Connection& db, const Scope& scope, const Uuid& run,
                    const json::Value& candidates, Micros now) {
  // The value comes from a model: anything but an array is passed over without an error.
  if (!candidates.is_array()) return;
  for (const json::Value& candidate : candidates.get_array()) {
    const auto reason = said(candidate, "reason");
    if (!reason || std::ranges::count(reasons_of_sessions, *reason) > 0) continue;
    auto summary = said(candidate, "summary");
    // The summary falls back to the evidence, then to the reason, so it is never empty. For
    // {"reason": "duplicate", "evidence": "notes/a.md"} the summary becomes "notes/a.md", and so
    // does the target path if page_path accepts it.
    if (!summary) summary = said(candidate, "evidence");
    add(db, scope,
        {.reason = *reason,
         .summary = summary.value_or(*reason),
         .target_path = target_of(candidate),
         .kind = said(candidate, "kind"),
         .operation = said(candidate, "operation"),
         .edit_mode = said(candidate, "edit_mode"),
         .evidence = candidate,
         .run = run},
        now);
  }
}

std::vector<Rejection> recent(db::Connection& db, const Scope& scope, Micros since,
                              std::int64_t limit) {
  // In SQLite "IS NULL" yields 0 or 1, so rows with a proposal sort first. The limit cuts after
  // that: with a limit of 5 and five such rows, none without a proposal is returned. The id
  // settles ties in time, and a row created exactly at since is included.
  static const std::string statement = fmt::format(
      "SELECT target_path, kind, operation, edit_mode, reason, normalized_fingerprint, summary,"
      " evidence_json, source_run_id, source_proposal_id, created_at FROM auto_improve_rejections"
      " WHERE workspace_id = ?1 AND project_id = ?2 AND created_at >= ?3 AND {}"
      " ORDER BY source_proposal_id IS NULL, created_at DESC, id DESC LIMIT ?4",
      teaches);
  std::vector<Rejection> found;
  for (const db::Row& row : db.query(statement, scope.workspace, scope.project, since, limit)) {
    using Text = std::optional<std::string>;
    // Columns are read by position: whoever changes the SELECT list must change these numbers too.
    // The inner braces fill the NewRejection part, then come fingerprint and creation time.
    found.push_back({{.reason = row.get<std::string>(4),
                      .summary = row.get<std::string>(6),
                      .target_path = row.get<Text>(0),
                      .kind = row.get<Text>(1),
                      .operation = row.get<Text>(2),
                      .edit_mode = row.get<Text>(3),
                      .evidence = json::parse(row.get<std::string_view>(7)),
                      .run = row.get<std::optional<Uuid>>(8),
                      .proposal = row.get<std::optional<Uuid>>(9)},
                     row.get<std::string>(5),
                     row.get<Micros>(10)});
  }
  return found;
}

}  // namespace orvane::rejections

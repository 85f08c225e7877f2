/*
 * Reports sessions filed under the wrong project and projects that share a name, for the whole
 * store or for one project. The query's names are trimmed and resolved to an optional scope, which
 * narrows both searches. Both run inside one read; each hit becomes a finding and raises the
 * summary's counter for its kind, so the two counters add up to the number of findings. The tables
 * at the end give the records their names in JSON.
 */
#include "admin/audit_contamination.h"

#include <fmt/ranges.h>

#include "base/text.h"
#include "store/care/misplaced_sessions.h"

namespace orvane::admin {
namespace {

// In this report, ids are 32 digits without hyphens.
std::string digits(const Uuid& id) {
  // Findings carry ids in this form whether they are of sessions or of projects, so a reader has
  // to put the hyphens back to compare them with ids written the usual way.
  std::string text = id.text();
  std::erase(text, '-');
  return text;
}

// An absent name and one of blanks alone both come out empty. The result is a view into the
// caller's string and must not outlive the query.
std::string_view given(const std::optional<std::string>& name) { return text::trim(name ? *name : std::string_view()); }

}  // namespace

ContaminationReport audit_contamination(const ContaminationQuery& query, const Context& context) {
  const std::string_view workspace = given(query.workspace), project = given(query.project);
  // Comparing the two emptiness flags catches exactly one missing name: "a" with a blank project
  // gives false != true and is refused. Two blank names pass, and stand for the whole store.
  if (workspace.empty() != project.empty()) throw Refusal(400, "workspace and project must be provided together");
  std::optional<Scope> only;
  // Left unset, this puts no limit on the searches; the project is looked up only when both names
  // are there.
  if (!workspace.empty()) only = find_project(context, workspace, project).ids;
  ContaminationReport report;
  context.store.read([&](db::Connection& db) {
    // These findings come before all collisions in the report. They set the expected project and
    // the directory, and leave the fields that describe a collision unset.
    for (const misplaced::Session& session : misplaced::sessions(db, context.home, only)) {
      ++report.summary.sessions_misbucketed;
      report.findings.push_back({.check = "session_wrong_bucket",
                                 .confidence = "high",
                                 .entity_kind = "session",
                                 .entity_id = digits(session.id),
                                 .landed_workspace = session.project.workspace_name,
                                 .landed_project = session.project.name,
                                 .expected_project = session.expected.name,
                                 .cwd = session.directory});
    }
    // One finding stands for one project, with the others of its name joined into a single text.
    // The expected project and the directory stay unset, since no session is concerned.
    for (const misplaced::Namesake& namesake : misplaced::namesakes(db, only)) {
      ++report.summary.project_name_collisions;
      report.findings.push_back({.check = "project_name_collision",
                                 .confidence = "medium",
                                 .entity_kind = "project",
                                 .entity_id = digits(namesake.project.scope.project),
                                 .landed_workspace = namesake.project.workspace_name,
                                 .landed_project = namesake.project.name,
                                 .peer_projects = fmt::format("{}", fmt::join(namesake.others, ", ")),
                                 .pages = namesake.pages,
                                 .sessions = namesake.sessions,
                                 .collision_kind = namesake.difference,
                                 .last_activity_us = namesake.last_activity});
    }
  });
  return report;
}

// --- Records ---------------------------------------------------------------------------------------------------------

using record::optional, record::required;

const record::Table& ContaminationQuery::table() {
  using Q = ContaminationQuery;
  static const auto table = record::Table::of<Q>("ContaminationQuery", {
      optional<&Q::workspace>("workspace"),
      optional<&Q::project>("project"),
  });
  return table;
}

const record::Table& ContaminationFinding::table() {
  using F = ContaminationFinding;
  // The required fields are those that both loops above fill. The optional ones belong to one kind
  // of finding each, so a new field that only one loop sets has to be optional too.
  static const auto table = record::Table::of<F>("ContaminationFinding", {
      required<&F::check>("check"),
      required<&F::confidence>("confidence"),
      required<&F::entity_kind>("entity_kind"),
      required<&F::entity_id>("entity_id"),
      required<&F::landed_workspace>("landed_workspace"),
      required<&F::landed_project>("landed_project"),
      optional<&F::expected_project>("expected_project").left_out(),
      optional<&F::cwd>("cwd").left_out(),
      optional<&F::peer_projects>("peer_projects").left_out(),
      optional<&F::pages>("pages").left_out(),
      optional<&F::sessions>("sessions").left_out(),
      optional<&F::collision_kind>("collision_kind").left_out(),
      optional<&F::last_activity_us>("last_activity_us").left_out(),
  });
  return table;
}

const record::Table& ContaminationSummary::table() {
  using S = ContaminationSummary;
  static const auto table = record::Table::of<S>("ContaminationSummary", {
      required<&S::sessions_misbucketed>("sessions_misbucketed"),
      required<&S::project_name_collisions>("project_name_collisions"),
  });
  return table;
}

const record::Table& ContaminationReport::table() {
  using R = ContaminationReport;
  // The summary and the findings are written through their own tables, so a change to either
  // record is made there and not here.
  static const auto table = record::Table::of<R>("ContaminationReport", {
      required<&R::summary>("summary"),
      required<&R::findings>("findings"),
  });
  return table;
}

}  // namespace orvane::admin

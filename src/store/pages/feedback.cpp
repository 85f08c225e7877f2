/*
 * Takes in verdicts on pages and turns them into salience. record finds the latest version of a
 * path, works out its new salience, and writes the verdict, the page and the audit log with one
 * common time. The verdicts hang on the id of the version, not on the path, and complaints and
 * is_disputed read them back by that id.
 */
#include "store/pages/feedback.h"

#include <algorithm>
#include <fmt/format.h>

#include "store/pages/conditions.h"
#include "store/people/audit_log.h"

namespace orvane::page_feedback {
namespace {

constexpr double least_salience = 0.25;
constexpr double most_salience = 2;
constexpr double step = 0.25;

// From 1, helpful leads to 1.25 and not helpful to 0.75. Stale and wrong drop to 0.25 at once,
// from where one helpful leads to 0.5.
double changed(double salience, FeedbackKind kind) {
  switch (kind) {
    case FeedbackKind::helpful:
      salience += step;
      break;
    case FeedbackKind::not_helpful:
      salience -= step;
      break;
    case FeedbackKind::stale:
    case FeedbackKind::wrong:
      salience = least_salience;
  }
  // Further praise at 2 or blame at 0.25 changes nothing, and a value from outside the bounds is
  // drawn back into them.
  return std::clamp(salience, least_salience, most_salience);
}

}  // namespace

// A page that has expired still takes feedback, as only is_latest is asked for.
std::optional<Effect> record(db::Connection& db, const Scope& scope, std::string_view path,
                             FeedbackKind kind, const std::optional<std::string>& reason,
                             const std::optional<Uuid>& author, double salience) {
  Effect effect;
  {
    // A page that was never rated has no salience of its own and starts from the caller's value.
    // The block ends the query before the writes below, the last of which changes the row it read.
    db::Rows rows = db.query(
        "SELECT id, COALESCE(salience, ?4) FROM pages"
        " WHERE workspace_id = ?1 AND project_id = ?2 AND path = ?3 AND is_latest = 1",
        scope.workspace, scope.project, path, salience);
    if (!rows.next()) return std::nullopt;
    effect = {rows.row().get<Uuid>(0), changed(rows.row().get<double>(1), kind)};
  }
  const Micros now = now_micros();
  db.run(
      "INSERT INTO page_feedback (id, page_id, workspace_id, project_id, kind, reason,"
      " salience_after, author_id, created_at) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9)",
      Uuid::generate(), effect.page, scope.workspace, scope.project, record::name(kind), reason,
      effect.salience, author, now);
  db.run("UPDATE pages SET salience = ?2 WHERE id = ?1", effect.page, effect.salience);
  audit::record(db,
                {.op = "page_feedback",
                 .workspace = scope.workspace,
                 .project = scope.project,
                 .page = effect.page,
                 .author = author},
                now);
  return effect;
}

std::vector<Complaint> complaints(db::Connection& db, const Scope& scope) {
  // Rows are grouped by version and kind, so a page that was called both stale and wrong appears
  // twice. The reason is looked up separately, because the newest verdict may have none: the time
  // can then be that of a later verdict than the reason.
  static const std::string statement = fmt::format(
      "SELECT pg.path, f.kind, COUNT(*), MAX(f.created_at) AS latest,"
      " (SELECT reason FROM page_feedback r WHERE r.page_id = pg.id AND r.kind = f.kind"
      "  AND r.reason IS NOT NULL ORDER BY r.created_at DESC, r.id DESC LIMIT 1)"
      " FROM pages pg JOIN page_feedback f ON f.page_id = pg.id"
      " WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND {}"
      " AND f.kind IN ('stale', 'wrong') GROUP BY pg.id, f.kind"
      " ORDER BY latest DESC, pg.path, f.kind",
      pages::live("pg", 3));
  std::vector<Complaint> complaints;
  for (const db::Row& row : db.query(statement, scope.workspace, scope.project, now_micros()))
    complaints.push_back({row.get<std::string>(0), record::parse<FeedbackKind>(row.get<std::string_view>(1)),
                          row.get<std::int64_t>(2), row.get<Micros>(3),
                          row.get<std::optional<std::string>>(4)});
  return complaints;
}

// One such verdict is enough, and later praise does not lift it.
bool is_disputed(db::Connection& db, const Uuid& page) {
  return db.value<bool>(
      "SELECT EXISTS (SELECT 1 FROM page_feedback WHERE page_id = ?1"
      " AND kind IN ('stale', 'wrong'))",
      page);
}

}  // namespace orvane::page_feedback

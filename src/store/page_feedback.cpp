/*
 * Records an opinion on a page and turns it at once into a new salience. record finds the latest
 * version, works out the value, and then writes the feedback, the page and the audit entry with
 * one id and one time. It opens no transaction, so the three writes stand or fall together only
 * inside one of the caller's.
 */
#include "store/page_feedback.h"

#include <algorithm>

#include "store/audit_log.h"

namespace orvane::page_feedback {
namespace {

constexpr double least_salience = 0.25;
constexpr double most_salience = 2;
constexpr double step = 0.25;

// Helpful and not helpful move one step, so 1 becomes 1.25 or 0.75, and the clamp keeps 2 at 2.
// Stale and wrong drop straight to 0.25, from where one helpful leads to 0.5.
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
  return std::clamp(salience, least_salience, most_salience);
}

}  // namespace

std::optional<Effect> record(db::Connection& db, const Scope& scope, std::string_view path,
                             FeedbackKind kind, const std::optional<std::string>& reason,
                             const std::optional<Uuid>& author, double salience) {
  Effect effect;
  {
    // A page without a salience of its own starts from the caller's. The block ends the query
    // before the same table is written below.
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

// One such row is enough, and later helpful feedback doesn't lift it, even when the salience has
// risen again.
bool is_disputed(db::Connection& db, const Uuid& page) {
  return db.value<bool>(
      "SELECT EXISTS (SELECT 1 FROM page_feedback WHERE page_id = ?1 AND kind IN ('stale', "
      "'wrong'))",
      page);
}

}  // namespace orvane::page_feedback

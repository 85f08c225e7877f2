/*
 * Lists versions that ended without a successor and later deletes them with their history. Time
 * passes between the two steps, so the deletion checks the conditions again in its own statement
 * instead of relying on the list.
 */
#include "store/pages/retired_pages.h"

#include <fmt/format.h>

#include "store/clock.h"
#include "store/pages/entities.h"
#include "store/pages/trust.h"
#include "store/people/audit_log.h"

namespace orvane::pages {

std::vector<Retired> retired_until(db::Connection& db, const Scope& scope, Micros until) {
  // A version must have ended by `until` both by its stored time and by the time that the clock
  // expression gives.
  static const std::string statement = fmt::format(
      "SELECT id, path FROM pages WHERE workspace_id = ?1 AND project_id = ?2"
      " AND is_latest = 0 AND superseded_at <= ?3 AND {} <= ?3 ORDER BY superseded_at, id",
      clock::by_present_clock("superseded_at"));
  std::vector<Retired> retired;
  for (const db::Row& row : db.query(statement, scope.workspace, scope.project, until))
    retired.push_back({row.get<Uuid>(0), row.get<std::string>(1)});
  return retired;
}

int remove_retired(db::Connection& db, const Scope& scope, const Retired& page, Micros until) {
  // Trust and entities are read first, because the rows that tell them are gone after the
  // deletion.
  const auto trust = page_trust::of_versions(db, scope, page.path);
  const std::vector<Uuid> entities = entities::of_page(db, scope, page.path);
  // Follows `supersedes` backwards, but only within this path. A version that is the latest again
  // gives the chain no start, so nothing is deleted.
  const int removed = db.run(
      "WITH RECURSIVE chain (id) AS ("
      "  SELECT id FROM pages WHERE id = ?1 AND workspace_id = ?2 AND project_id = ?3 AND path = ?4"
      "   AND is_latest = 0 AND superseded_at <= ?5"
      "  UNION SELECT earlier.id FROM chain JOIN pages later ON later.id = chain.id"
      "   JOIN pages earlier ON earlier.id = later.supersedes"
      "   WHERE earlier.workspace_id = ?2 AND earlier.project_id = ?3 AND earlier.path = ?4)"
      " DELETE FROM pages WHERE id IN (SELECT id FROM chain)",
      page.version, scope.workspace, scope.project, page.path, until);
  if (removed == 0) return 0;
  entities::remove_unused(db, entities);
  audit::record(db,
                {.op = "hard_delete_decayed",
                 .workspace = scope.workspace,
                 .project = scope.project,
                 .page = page.version,
                 .detail = page_trust::deletion_detail(scope, page.path, *trust)},
                now_micros());
  return removed;
}

}  // namespace orvane::pages

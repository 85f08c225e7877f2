#include "store/audit_log.h"

namespace orvane::audit {

void record(db::Connection& db, const Entry& entry, Micros now) {
  db.run(
      "INSERT INTO audit_log (at, op, workspace_id, project_id, page_id, author_id, detail)"
      " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7)",
      now, entry.op, entry.workspace, entry.project, entry.page, entry.author, entry.detail);
}

}  // namespace orvane::audit

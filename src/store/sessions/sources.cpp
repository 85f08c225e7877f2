/*
 * Guards what is made of sessions: `require` asks `has` for each session and throws at the first
 * that the project no longer holds. It only reads, so it must run before the caller's result is
 * committed.
 */
#include "store/sessions/sources.h"

#include <fmt/format.h>

#include "store/errors.h"
#include "store/projects/successor.h"
#include "store/projects/tombstones.h"

namespace orvane::sources {

// Both tombstones and rows are looked up under the project's present id. One observation is
// enough, even if the session itself belongs to another project.
bool has(db::Connection& db, const Scope& project, const Uuid& session) {
  const Uuid now = projects::present_place(db, project).project;
  return !tombstones::refuses(db, now, session) &&
         db.value<bool>("SELECT EXISTS (SELECT 1 FROM sessions WHERE id = ?1 AND project_id = ?2)"
                        " OR EXISTS (SELECT 1 FROM observations WHERE session_id = ?1 AND project_id = ?2)",
                        session, now);
}

void require(db::Connection& db, const Scope& project, std::span<const Uuid> sessions) {
  for (const Uuid& session : sessions) {
    if (has(db, project, session)) continue;
    if (tombstones::refuses(db, project.project, session))
      throw StoreError(StoreError::Kind::session_purged, session.text());
    throw StoreError(StoreError::Kind::invalid_state,
                     fmt::format("session {} has left the project while something was made of it; nothing was written",
                                 session.text()));
  }
}

}  // namespace orvane::sources

/*
 * Counts each reading of a latest version and notes who read it, once per page and reader; without
 * an actor only the count and time change.
 */
#include "store/pages/access.h"

#include "base/time.h"

namespace orvane::page_access {

void count(db::Connection& db, const std::vector<Uuid>& pages,
           const std::optional<std::string>& actor) {
  const Micros now = now_micros();
  for (const Uuid& page : pages) {
    const bool exists = db.run(
        "UPDATE pages SET access_count = access_count + 1, last_accessed_at = ?2"
        " WHERE id = ?1 AND is_latest = 1",
        page, now);
    // The values go in by position, so this depends on the order and number of the table's
    // columns.
    if (exists && actor) db.run("INSERT OR IGNORE INTO page_access VALUES (?1, ?2)", page, *actor);
  }
}

}  // namespace orvane::page_access

/*
 * Counts readings on the pages themselves and keeps one row for each pair of page and reader. A
 * page listed twice counts twice, but its reader is remembered once.
 */
#include "store/page_readings.h"

namespace orvane::page_readings {

void add(db::Connection& db, const std::vector<Uuid>& pages,
         const std::optional<std::string>& reader, Micros now) {
  for (const Uuid& page : pages) {
    // The number of changed rows tells whether the page is still the latest version, which saves a
    // query.
    const bool is_latest =
        db.run("UPDATE pages SET access_count = access_count + 1, last_accessed_at = ?1"
               " WHERE id = ?2 AND is_latest = 1",
               now, page) > 0;
    if (is_latest && reader) {
      db.run("INSERT INTO page_access (page_id, actor) VALUES (?1, ?2)"
             " ON CONFLICT (page_id, actor) DO NOTHING",
             page, *reader);
    }
  }
}

}  // namespace orvane::page_readings

/*
 * Turns the table of fingerprints into a sorted map, and the difference between two such maps into
 * statements. `update` looks only at its two arguments and never reads the table, so a row that
 * `stored` doesn't mention is neither compared nor removed. It opens no transaction of its own;
 * its caller decides whether removals and additions land together.
 */
#include "store/fingerprints.h"

namespace orvane::fingerprints {

WikiFileFingerprints all(db::Connection& db) {
  WikiFileFingerprints fingerprints;
  for (const db::Row& row : db.query(
           "SELECT workspace_id, project_id, path, file_len, mtime_secs, mtime_nanos, inode,"
           " ctime_secs, ctime_nanos FROM wiki_file_fingerprints")) {
    // Columns 3 to 8 fill the fingerprint by position, so the order of the SELECT has to follow
    // the order of its members.
    const auto number = [&](int column) { return row.get<std::int64_t>(column); };
    fingerprints.emplace(
        WikiFile{{row.get<Uuid>(0), row.get<Uuid>(1)}, row.get<std::string>(2)},
        files::Fingerprint{number(3), number(4), number(5), number(6), number(7), number(8)});
  }
  return fingerprints;
}

void update(db::Connection& db, const WikiFileFingerprints& stored,
            const WikiFileFingerprints& present) {
  for (const auto& [file, fingerprint] : stored) {
    if (present.contains(file)) continue;
    db.run(
        "DELETE FROM wiki_file_fingerprints"
        " WHERE workspace_id = ?1 AND project_id = ?2 AND path = ?3",
        file.scope.workspace, file.scope.project, file.path);
  }
  for (const auto& [file, fingerprint] : present) {
    // A file that is new and one whose fingerprint differs take the same statement below; only an
    // equal fingerprint is skipped.
    if (const auto known = stored.find(file); known != stored.end() && known->second == fingerprint)
      continue;
    db.run(
        "INSERT OR REPLACE INTO wiki_file_fingerprints (workspace_id, project_id, path, file_len,"
        " mtime_secs, mtime_nanos, inode, ctime_secs, ctime_nanos)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9)",
        file.scope.workspace, file.scope.project, file.path, fingerprint.length,
        fingerprint.mtime_secs, fingerprint.mtime_nanos, fingerprint.inode, fingerprint.ctime_secs,
        fingerprint.ctime_nanos);
  }
}

}  // namespace orvane::fingerprints

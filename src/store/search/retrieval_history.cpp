/*
 * Keeps the latest searches of each session together with their hits, and reads them back in
 * portions. `record` writes the search, then its hits under the new id, then trims the session to
 * its newest entries. `of_session` sorts just as the trimming does, newest first, so what gets
 * trimmed is what the last portion would have shown.
 */
#include "store/search/retrieval_history.h"

#include <algorithm>

namespace orvane::retrieval_history {

void record(db::Connection& db, const Scope& scope, const Uuid& session, const Entry& entry,
            std::int64_t most) {
  const Uuid id = Uuid::generate();
  db.run(
      "INSERT INTO retrieval_history (id, workspace_id, project_id, session_id, created_at, query,"
      " scope_kind, source, result_limit, min_relevance, filters, duration_us, result_count,"
      " notice) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14)",
      id, scope.workspace, scope.project, session, entry.created_at, entry.query, entry.scope_kind,
      entry.source, entry.result_limit, entry.min_relevance, entry.filters, entry.duration_us,
      entry.hits.size(), entry.notice);
  // The position is stored because rows have no order of their own; `of_session` sorts by it.
  for (std::size_t position = 0; position < entry.hits.size(); ++position) {
    const Hit& hit = entry.hits[position];
    // Names no columns, so the values must follow the order of the table's columns.
    db.run("INSERT INTO retrieval_history_hits VALUES (?1, ?2, ?3, ?4, ?5, ?6)", id, position,
           hit.page_path, hit.page_version, hit.relevance, hit.explanation);
  }
  // SQLite takes OFFSET only after a LIMIT, and -1 means no limit. With `most` 3 and 5 entries,
  // the 2 oldest go; 0 or less counts as 1. Age is the entry's own `created_at`, so one dated
  // before those kept may go at once. The id settles ties.
  db.run(
      "DELETE FROM retrieval_history WHERE id IN (SELECT id FROM retrieval_history"
      " WHERE workspace_id = ?1 AND project_id = ?2 AND session_id = ?3"
      " ORDER BY created_at DESC, id DESC LIMIT -1 OFFSET ?4)",
      scope.workspace, scope.project, session, std::max<std::int64_t>(most, 1));
}

History of_session(db::Connection& db, const Scope& scope, const Uuid& session, std::int64_t limit,
                   std::int64_t offset) {
  History history;
  // Counts all entries of the session whatever the limit and offset, so a caller can tell whether
  // more follow. An offset past the end gives no entries but still the full total.
  history.total = db.value<std::int64_t>(
      "SELECT COUNT(*) FROM retrieval_history"
      " WHERE workspace_id = ?1 AND project_id = ?2 AND session_id = ?3",
      scope.workspace, scope.project, session);
  for (const db::Row& row :
       db.query("SELECT id, query, scope_kind, source, result_limit, min_relevance, filters,"
                " duration_us, notice, created_at FROM retrieval_history"
                " WHERE workspace_id = ?1 AND project_id = ?2 AND session_id = ?3"
                " ORDER BY created_at DESC, id DESC LIMIT ?4 OFFSET ?5",
                scope.workspace, scope.project, session, limit, offset)) {
    // The numbers follow the order of columns in the SELECT. The reference stays valid because
    // nothing is added to `entries` until the hits are in.
    Entry& entry = history.entries.emplace_back(Entry{
        .query = row.get<std::string>(1),
        .scope_kind = row.get<std::string>(2),
        .source = row.get<std::string>(3),
        .result_limit = row.get<std::optional<std::uint32_t>>(4),
        .min_relevance = row.get<std::optional<float>>(5),
        .filters = row.get<std::optional<std::string>>(6),
        .duration_us = row.get<std::int64_t>(7),
        .notice = row.get<std::optional<std::string>>(8),
        .created_at = row.get<Micros>(9),
    });
    // One more query for each entry, by the id in column 0 of the outer row.
    for (const db::Row& hit : db.query(
             "SELECT page_path, page_version, relevance, explanation FROM retrieval_history_hits"
             " WHERE history_id = ?1 ORDER BY position",
             row.get<Uuid>(0))) {
      entry.hits.push_back({hit.get<std::string>(0), hit.get<std::optional<std::string>>(1),
                            hit.get<std::optional<float>>(2),
                            hit.get<std::optional<std::string>>(3)});
    }
  }
  return history;
}

}  // namespace orvane::retrieval_history

/*
 * Remembers which searches led to which page and in how many sessions, and turns that into a
 * strength for a new search. `record` and `forget` find a row by the hash of the normalized
 * search, so case and blanks make no difference to them. `strength` compares the stored text word
 * by word instead, so a search that is merely similar profits too.
 */
#include "store/search/query_signals.h"

#include <algorithm>

#include "base/digest.h"
#include "base/time.h"
#include "store/search/query_text.h"

namespace orvane::query_signals {
namespace {

// A page that led as many sessions to their answer counts fully.
constexpr std::int64_t enough_sessions = 4;

// On disk: must not change.
db::Blob hash_of(std::string_view normalized) {
  // Half of the digest's 32 bytes. Another cut, or another way to normalize, would no longer find
  // the stored rows.
  const auto digest = digest::sha256(normalized);
  return {digest.begin(), digest.begin() + 16};
}

}  // namespace

void record(db::Connection& db, const Scope& scope, const Uuid& page, std::string_view query,
            const Uuid& session) {
  const std::string text = query_text::normalized(query);
  if (text.empty()) return;
  // The SELECT yields no row for an outdated page, so nothing is inserted. On conflict
  // `last_session` on the right is still the old value: sessions A, A, B add 0 and then 1, while
  // A, B, A add 1 each time.
  db.run(
      "INSERT INTO query_page_signals"
      " (workspace_id, project_id, query_hash, page_id, query_text, last_session, last_seen)"
      " SELECT workspace_id, project_id, ?4, id, ?5, ?6, ?7 FROM pages"
      " WHERE workspace_id = ?1 AND project_id = ?2 AND id = ?3 AND is_latest = 1"
      " ON CONFLICT DO UPDATE SET signal_count = signal_count + (last_session IS NOT ?6),"
      " last_session = ?6, last_seen = ?7",
      scope.workspace, scope.project, page, hash_of(text), text, session.text(), now_micros());
}

void forget(db::Connection& db, const Scope& scope, const Uuid& page, std::string_view query) {
  db.run(
      "DELETE FROM query_page_signals"
      " WHERE workspace_id = ?1 AND project_id = ?2 AND page_id = ?3 AND query_hash = ?4",
      scope.workspace, scope.project, page, hash_of(query_text::normalized(query)));
}

double strength(db::Connection& db, const Scope& scope, const Uuid& page, std::string_view query) {
  const std::string text = query_text::normalized(query);
  double strongest = 0;
  for (const db::Row& row :
       db.query("SELECT query_text, signal_count FROM query_page_signals"
                " WHERE workspace_id = ?1 AND project_id = ?2 AND page_id = ?3",
                scope.workspace, scope.project, page)) {
    // The cap keeps the result within 1: similarity 0.5 gives 0.25 after 2 sessions, and 0.5 after
    // 4 or 10. The best row decides; rows do not add up.
    const auto sessions = std::min(row.get<std::int64_t>(1), enough_sessions);
    strongest = std::max(strongest, query_text::similarity(text, row.get<std::string_view>(0)) *
                                        static_cast<double>(sessions) / enough_sessions);
  }
  return strongest;
}

}  // namespace orvane::query_signals

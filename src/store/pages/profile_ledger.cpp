/*
 * Keeps at most one row per path in a profile's scope, with the topic and the time of its entry,
 * so that an entry can be recognised after its page is gone. Writing and removing share that row,
 * and the later of them sets its time. note_removed reads the topic from the page itself, so it
 * has to run while the page still has a latest version.
 */
#include "store/pages/profile_ledger.h"

#include "base/json.h"
#include "base/text.h"
#include "core/profile_digest.h"
#include "core/topic_words.h"
#include "store/pages/pages.h"

namespace orvane::profile_ledger {

std::vector<Written> written(db::Connection& db, const Scope& profile) {
  std::vector<Written> entries;
  for (const db::Row& row : db.query("SELECT path, topic_key, written_at FROM profile_entry_ledger"
                                     " WHERE workspace_id = ?1 AND project_id = ?2 ORDER BY path",
                                     profile.workspace, profile.project))
    entries.push_back({row.get<std::string>(0), row.get<std::string>(1), row.get<Micros>(2)});
  return entries;
}

void note_written(db::Connection& db, const Scope& profile, const Written& entry) {
  db.run(
      "INSERT INTO profile_entry_ledger (workspace_id, project_id, path, topic_key, written_at)"
      " VALUES (?1, ?2, ?3, ?4, ?5) ON CONFLICT (workspace_id, project_id, path) DO UPDATE SET"
      " topic_key = excluded.topic_key, written_at = excluded.written_at",
      profile.workspace, profile.project, entry.path, entry.topic, entry.at);
}

void forget_written(db::Connection& db, const Scope& profile, std::string_view path) {
  db.run(
      "DELETE FROM profile_entry_ledger WHERE workspace_id = ?1 AND project_id = ?2 AND path = ?3",
      profile.workspace, profile.project, path);
}

// Outside profile/, or where the page does not read as a profile entry, nothing is noted.
void note_removed(db::Connection& db, const Scope& scope, std::string_view path, Micros now) {
  if (!path.starts_with("profile/")) return;
  const auto page = pages::latest(db, scope, path);
  const auto entry =
      page ? ProfileEntry::of(path, page->title, page->body, page->frontmatter) : std::nullopt;
  if (!entry) return;
  std::string topic(json::text_of(page->frontmatter, "topic"));
  // A topic in the frontmatter wins. A missing or blank one is derived from the summary.
  if (text::is_blank(topic)) topic = topic_key(entry->summary);
  note_written(db, scope, {std::string(path), std::move(topic), now});
}

}  // namespace orvane::profile_ledger

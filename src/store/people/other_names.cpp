/*
 * Moves what is stored under one identity to another. Some tables name people by identity text,
 * which rename_owner rewrites; projects and grants name them by id, which take_over_visitors
 * handles itself for each former identity. Many updates belong together here, so a caller needs
 * one transaction around them.
 */
#include "store/people/other_names.h"

#include <fmt/format.h>

#include "base/text.h"
#include "core/caller.h"
#include "store/access.h"
#include "store/people/visitors.h"

namespace orvane {

// IS also matches NULL, so an empty `from` picks the workstreams of nobody. If the new owner
// already has "main" in the same project and checkout, the one that moves becomes "main-" and its
// id.
void give_workstreams(db::Connection& db, const std::optional<std::string_view>& from, std::string_view to) {
  // In one checkout each has another name.
  db.run("UPDATE workstreams AS own SET owner_user = ?2, name = CASE WHEN EXISTS (SELECT 1 FROM workstreams other"
         "  WHERE other.owner_user = ?2 AND other.name = own.name AND other.project_id = own.project_id"
         "  AND other.worktree_fingerprint = own.worktree_fingerprint) THEN name || '-' || uuid_text(id) ELSE name END"
         " WHERE owner_user IS ?1",
         from, to);
  db.run("UPDATE managed_runs SET owner_user = ?2 WHERE owner_user IS ?1", from, to);
}

void rename_owner(db::Connection& db, std::string_view from, std::string_view to) {
  db.run("UPDATE handoffs SET owner_user = ?2 WHERE owner_user = ?1", from, to);
  db.run("UPDATE agent_messages SET from_owner_user = ?2 WHERE from_owner_user = ?1", from, to);
  db.run("UPDATE profile_candidates SET contributor = ?2 WHERE contributor = ?1", from, to);
  db.run("UPDATE sessions SET actor_user = ?2 WHERE actor_user = ?1", from, to);
  db.run("UPDATE pages SET owner = ?2 WHERE owner = ?1", from, to);
  // Where both names have settings for the same key, the moved row replaces the one already there.
  db.run("UPDATE OR REPLACE checkout_settings SET owner_user = ?2 WHERE owner_user = ?1", from, to);
  give_workstreams(db, from, to);
}

bool is_same_name(std::string_view one, std::string_view other) {
  const auto folded = [](std::string_view name) { return text::lower(text::composed(text::trim(name))); };
  return folded(one) == folded(other);
}

std::vector<std::string> visitors_called(db::Connection& db, std::string_view name) {
  static const std::string statement =
      fmt::format("SELECT DISTINCT identity FROM visitors WHERE identity GLOB 'user:*' AND {}", visitors::without_account);
  std::vector<std::string> found = db.all<std::string>(statement);
  // Names are compared here because SQLite's own lower() folds ASCII letters only.
  std::erase_if(found, [&](const std::string& identity) {
    return !is_same_name(ActorContext::of_identity(identity).user.value_or(""), name);
  });
  return found;
}

void take_over_visitors(db::Connection& db, std::string_view username, const Uuid& account) {
  const std::string own = *ActorContext{.user = std::string(username)}.identity_key();
  std::vector<std::string> former = visitors_called(db, username);
  // The account's own identity needs its ids moved as well, even if visitors_called did not return
  // it.
  former.push_back(own);
  for (const std::string& identity : former) {
    const Uuid visitor = visitor_id(identity);
    db.run("UPDATE projects SET created_by = ?1, created_by_person = NULL WHERE created_by_person = ?2", account, visitor);
    db.run("UPDATE OR REPLACE project_grants SET user_id = ?1 WHERE user_id = ?2", account, visitor);
    // Its texts are right already. Renaming it to itself would do harm: each workstream would find
    // itself as the one with the same name and get its id appended.
    if (identity == own) continue;
    rename_owner(db, identity, own);
    db.run("UPDATE visitors SET identity = ?2 WHERE identity = ?1", identity, own);  // files name them by the id
  }
}

}  // namespace orvane

/*
 * Looks up and updates accounts on the connection it is given, so its statements belong to
 * whatever transaction the caller has open.
 */
#include "store/users.h"

namespace orvane::users {

bool any_exist(db::Connection& db) {
  return db.value<bool>("SELECT EXISTS (SELECT 1 FROM users)");
}

std::optional<Uuid> find(db::Connection& db, std::string_view username) {
  return db.one<Uuid>("SELECT id FROM users WHERE username = ?1", username);
}

void touch_last_seen(db::Connection& db, const Uuid& user, Micros now) {
  db.run("UPDATE users SET last_seen_at = ?2 WHERE id = ?1", user, now);
}

}  // namespace orvane::users

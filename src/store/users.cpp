#include "store/users.h"

namespace orvane::users {

bool any_exist(db::Connection& db) {
  return db.value<bool>("SELECT EXISTS (SELECT 1 FROM users)");
}

void touch_last_seen(db::Connection& db, const Uuid& user, Micros now) {
  db.run("UPDATE users SET last_seen_at = ?2 WHERE id = ?1", user, now);
}

}  // namespace orvane::users

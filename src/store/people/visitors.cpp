/*
 * Remembers visitors by an id derived from their identity, and finds one from the other.
 */
#include "store/people/visitors.h"

#include <fmt/format.h>

#include "core/caller.h"
#include "store/access.h"

namespace orvane::visitors {

void note(db::Connection& db, std::string_view identity) {
  // The same identity gives the same id, so noting it again changes nothing.
  db.run("INSERT INTO visitors (id, identity) VALUES (?1, ?2) ON CONFLICT (id) DO NOTHING", visitor_id(identity),
         identity);
}

std::optional<Uuid> find(db::Connection& db, std::string_view name) {
  const auto by_name = ActorContext{.user = std::string(name)}.identity_key();
  // "zed" also looks for "user:zed"; a row that equals the name as given comes first.
  return db.one<Uuid>("SELECT id FROM visitors WHERE identity IN (?1, ?2) ORDER BY identity = ?1 DESC", name,
                      by_name);
}

std::optional<std::string> identity_of(db::Connection& db, const Uuid& visitor) {
  return db.one<std::string>("SELECT identity FROM visitors WHERE id = ?1", visitor);
}

std::string name_of(std::string_view id) {
  return fmt::format("COALESCE((SELECT identity FROM visitors WHERE id = {0}), uuid_text({0}))", id);
}

}  // namespace orvane::visitors

#include "store/people/ownership.h"

#include <fmt/format.h>

namespace orvane {

std::string visible_to_owner(std::string_view owner, int first_parameter) {
  return fmt::format("(?{1} OR {0} IS NULL OR {0} = ?{2})", owner, first_parameter,
                     first_parameter + 1);
}

bool is_visible(const std::optional<std::string>& owner, const OwnerVisibility& visibility) {
  return visibility.sees_all || !owner || owner == visibility.owner;
}

int give_all_to(db::Connection& db, std::string_view owner) {
  const bool has_owners = db.value<bool>(
      "SELECT EXISTS (SELECT 1 FROM sessions WHERE actor_user IS NOT NULL)"
      " OR EXISTS (SELECT 1 FROM handoffs WHERE owner_user IS NOT NULL)");
  db.run("UPDATE handoffs SET owner_user = ?1 WHERE owner_user IS NULL AND (manual = 0 OR NOT ?2)", owner,
         has_owners);
  return db.run("UPDATE sessions SET actor_user = ?1 WHERE actor_user IS NULL", owner);
}

int rename_owner(db::Connection& db, std::string_view from, std::string_view to) {
  db.run("UPDATE handoffs SET owner_user = ?2 WHERE owner_user = ?1", from, to);
  db.run("UPDATE profile_candidates SET contributor = ?2 WHERE contributor = ?1", from, to);
  return db.run("UPDATE sessions SET actor_user = ?2 WHERE actor_user = ?1", from, to);
}

}  // namespace orvane

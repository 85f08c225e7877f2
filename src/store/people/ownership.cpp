#include "store/people/ownership.h"

#include <fmt/format.h>

#include "core/caller.h"
#include "store/access.h"
#include "store/people/other_names.h"
#include "store/people/users.h"
#include "store/people/visitors.h"

namespace orvane {

std::string visible_to_owner(std::string_view owner, int first_parameter) {
  return fmt::format(
      "(?{1} OR {0} IS NULL OR {0} = ?{2} OR ({0} = ''"
      " AND NOT EXISTS (SELECT 1 FROM root_owner WHERE owns_the_rest AND root_owner.owner IS NOT ?{2})))",
      owner, first_parameter, first_parameter + 1);
}

bool is_visible(const std::optional<std::string>& owner, const OwnerVisibility& visibility) {
  return visibility.sees_all || !owner || owner == visibility.owner;
}

namespace {

// Where the settings give root no name.
constexpr std::string_view usual_key = "user:root";

// An account that a person uses, not only a name.
std::optional<users::User> account_of(db::Connection& db, std::string_view key) {
  const auto name = ActorContext::of_identity(key).user;
  const auto user = name ? users::find(db, *name) : std::nullopt;
  return user ? users::get(db, *user) : std::nullopt;
}

}  // namespace

std::optional<std::string> follow_root(db::Connection& db, std::string_view root) {
  std::string former =
      db.one<std::string>("SELECT owner FROM root_owner").value_or(std::string(usual_key));
  // Else an ordinary account would get what is root's: it waits for a name of its own.
  if (const auto namesake = account_of(db, root); namesake && namesake->role != users::Role::root)
    return std::nullopt;
  db.run("INSERT INTO root_owner (id, owner) VALUES (1, ?1)"
         " ON CONFLICT (id) DO UPDATE SET owner = excluded.owner",
         root);
  // Whom a proxy names is somebody else, too. What was done with the server's own token alone follows the settings.
  if (former == root || account_of(db, former) || visitors::identity_of(db, visitor_id(former))) return std::nullopt;
  rename_owner(db, former, root);
  return former;
}

int give_rest_to(db::Connection& db, std::string_view owner) {
  follow_root(db, owner);
  db.run("UPDATE root_owner SET owns_the_rest = 1");
  db.run("UPDATE handoffs SET owner_user = ?1 WHERE owner_user = ''", owner);
  give_workstreams(db, std::nullopt, owner);
  return db.run("UPDATE sessions SET actor_user = ?1 WHERE actor_user IS NULL", owner);
}

std::optional<std::string> owner_of_the_rest(db::Connection& db) {
  return db.one<std::string>("SELECT owner FROM root_owner WHERE owns_the_rest");
}

bool hides_sessions(db::Connection& db, const OwnerVisibility& visibility) {
  return !visibility.sees_all && owner_of_the_rest(db);
}

}  // namespace orvane

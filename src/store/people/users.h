// People who have an account on this server. Passwords and who may sign in: accounts.h.
#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "base/record_change.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "base/uuid.h"

namespace orvane::users {

enum class Role { root, user };
const record::Names& names_of(Role);

// As it is shown. The hash of the password never leaves the database but for a sign-in.
struct User {
  Uuid id;
  std::string username;
  std::optional<std::string> name;
  std::optional<std::string> email;
  Micros created_at = 0;
  std::optional<Micros> last_seen_at;
  Role role = Role::user;
  bool must_change_password = false;
  std::optional<Micros> disabled_at;
  bool has_password = false;

  static const record::Table& table();
};

// The accounts don't allow it, and nothing has changed. The text says why.
class Conflict : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

bool any_exist(db::Connection& db);
std::optional<Uuid> find(db::Connection& db, std::string_view username);
// Whom somebody else means by a name: directories take "Anna" for "anna". More than one where nobody is called
// exactly so, and the accounts' names differ in their letter case alone.
std::vector<User> meant_by(db::Connection& db, std::string_view name);
std::optional<User> get(db::Connection& db, const Uuid& user);
// The oldest first.
std::vector<User> all(db::Connection& db);
void touch_last_seen(db::Connection& db, const Uuid& user, Micros now);

struct NewUser {
  std::string username;
  std::optional<std::string> name{};
  std::optional<std::string> email{};
  Role role = Role::user;
  std::optional<std::string> password_hash{};
  bool must_change_password = false;
};
// Throws Conflict where somebody has the name or the address.
User create(db::Connection& db, const NewUser& user, Micros now);

struct Changes {
  record::Change<std::string> name{};
  record::Change<std::string> email{};
  std::optional<Role> role{};
};
// Throws Conflict for an address that somebody else has, and where no root would be left that can
// sign in.
void change(db::Connection& db, const Uuid& user, const Changes& changes);

// Roots that can sign in.
int count_usable_roots(db::Connection& db);
// Throws Conflict when the user is the last of them: nobody could manage accounts any more.
void keep_a_usable_root(db::Connection& db, const Uuid& user);

// For statements that read a user behind other columns: the columns of `users AS u`, and how they
// are read.
inline constexpr std::string_view columns =
    "u.id, u.username, u.name, u.email, u.created_at, u.last_seen_at, u.role, "
    "u.must_change_password, u.disabled_at,"
    " u.password_hash IS NOT NULL";
User read(const db::Row& row, int first_column);

}  // namespace orvane::users

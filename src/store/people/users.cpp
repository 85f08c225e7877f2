/*
 * Keeps the accounts in the users table: looks them up, creates and changes them, and guards the
 * rules that need more than one row. Rows become a User through the shared column list and read,
 * which have to agree on their order. Checks run before the writes they protect and throw
 * Conflict, so a refused call has written nothing.
 */
#include "store/people/users.h"

#include <fmt/format.h>

#include "base/text.h"
#include "core/caller.h"
#include "store/people/other_names.h"

namespace orvane::users {
namespace {

// Shared by the count and the guard below, so that both mean the same by a root that can sign in.
constexpr std::string_view usable_root =
    "role = 'root' AND password_hash IS NOT NULL AND disabled_at IS NULL";

// Without a user, as for a new account, "id IS NOT NULL" holds for every id and the address must
// be free altogether. With one, that user's own row doesn't count, so saving an unchanged address
// passes. No address is no conflict.
void check_email_is_free(db::Connection& db, const std::optional<std::string>& email,
                         const std::optional<Uuid>& user) {
  if (email &&
      db.value<bool>("SELECT EXISTS (SELECT 1 FROM users WHERE email = ?1 AND id IS NOT ?2)",
                     *email, user))
    throw Conflict("email already in use");
}

}  // namespace

// Reads ten columns in the order of `columns`, beginning at `first`. A statement with four columns
// of its own passes 4 and gets the username from column 5. A column that is added or moved there
// must be moved here too.
User read(const db::Row& row, int first) {
  return {.id = row.get<Uuid>(first),
          .username = row.get<std::string>(first + 1),
          .name = row.get<std::optional<std::string>>(first + 2),
          .email = row.get<std::optional<std::string>>(first + 3),
          .created_at = row.get<Micros>(first + 4),
          .last_seen_at = row.get<std::optional<Micros>>(first + 5),
          .role = record::parse<Role>(row.get<std::string_view>(first + 6)),
          .must_change_password = row.get<bool>(first + 7),
          .disabled_at = row.get<std::optional<Micros>>(first + 8),
          .has_password = row.get<bool>(first + 9)};
}

// These words are stored in the role column and parsed by read; usable_root also spells out
// 'root', so renaming one here would part it from the stored rows and that condition.
const record::Names& names_of(Role) {
  static const record::Names names("UserRole", {{Role::root, "root"}, {Role::user, "user"}});
  return names;
}

const record::Table& User::table() {
  static const auto table = record::Table::of<User>("UserRow", {
      record::required<&User::id>("id"),
      record::required<&User::username>("username"),
      record::optional<&User::name>("name"),
      record::optional<&User::email>("email"),
      record::required<&User::created_at>("created_at"),
      record::optional<&User::last_seen_at>("last_seen_at"),
      record::required<&User::role>("role"),
      record::required<&User::must_change_password>("must_change_password"),
      record::optional<&User::disabled_at>("disabled_at"),
      record::required<&User::has_password>("has_password"),
  });
  return table;
}

bool any_exist(db::Connection& db) {
  return db.value<bool>("SELECT EXISTS (SELECT 1 FROM users)");
}

std::optional<Uuid> find(db::Connection& db, std::string_view username) {
  return db.one<Uuid>("SELECT id FROM users WHERE username = ?1", username);
}

std::vector<User> meant_by(db::Connection& db, std::string_view name) {
  // An exact match ends the search: with accounts "anna" and "Anna", the name "anna" means the
  // first alone. Otherwise every account is loaded and compared by is_same_name, which may leave
  // none or several.
  if (const auto exact = find(db, name)) return {*get(db, *exact)};
  std::vector<User> users = all(db);
  std::erase_if(users, [&](const User& user) { return !is_same_name(user.username, name); });
  return users;
}

std::optional<User> get(db::Connection& db, const Uuid& user) {
  static const std::string sql = fmt::format("SELECT {} FROM users u WHERE u.id = ?1", columns);
  db::Rows rows = db.query(sql, user);
  return rows.next() ? std::optional(read(rows.row(), 0)) : std::nullopt;
}

std::vector<User> all(db::Connection& db) {
  // The id settles the order of accounts created in the same microsecond.
  static const std::string sql =
      fmt::format("SELECT {} FROM users u ORDER BY u.created_at, u.id", columns);
  std::vector<User> users;
  for (const db::Row& row : db.query(sql)) users.push_back(read(row, 0));
  return users;
}

void touch_last_seen(db::Connection& db, const Uuid& user, Micros now) {
  db.run("UPDATE users SET last_seen_at = ?2 WHERE id = ?1", user, now);
}

User create(db::Connection& db, const NewUser& user, Micros now) {
  if (find(db, user.username)) throw Conflict("username already taken");
  check_email_is_free(db, user.email, std::nullopt);
  const Uuid id = Uuid::generate();
  db.run(
      "INSERT INTO users (id, username, name, email, created_at, role, password_hash,"
      " must_change_password) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8)",
      id, user.username, user.name, user.email, now, record::name(user.role), user.password_hash,
      user.must_change_password);
  take_over_visitors(db, user.username, id);
  // Read back from the table, because has_password is worked out by the statement and isn't part
  // of NewUser.
  return *get(db, id);
}

// Both checks come before the first update, so that a Conflict over the address doesn't leave a
// new name behind. A change that is given without a value sets the column to null; one that is not
// given leaves it alone.
void change(db::Connection& db, const Uuid& user, const Changes& changes) {
  // Only a change to the plain role can take a root away.
  if (changes.role == Role::user) keep_a_usable_root(db, user);
  if (changes.email.is_given) check_email_is_free(db, changes.email.value, user);
  if (changes.name.is_given)
    db.run("UPDATE users SET name = ?2 WHERE id = ?1", user, changes.name.value);
  if (changes.email.is_given)
    db.run("UPDATE users SET email = ?2 WHERE id = ?1", user, changes.email.value);
  if (changes.role)
    db.run("UPDATE users SET role = ?2 WHERE id = ?1", user, record::name(*changes.role));
}

int count_usable_roots(db::Connection& db) {
  static const std::string sql = fmt::format("SELECT COUNT(*) FROM users WHERE {}", usable_root);
  return db.value<int>(sql);
}

// Throws only if this user is a usable root and no other row is one. A root without a password or
// a disabled one passes, since losing it doesn't lower the count. The check writes nothing, so it
// has to come before the update that it guards.
void keep_a_usable_root(db::Connection& db, const Uuid& user) {
  static const std::string sql = fmt::format(
      "SELECT EXISTS (SELECT 1 FROM users WHERE id = ?1 AND {0}) AND"
      " NOT EXISTS (SELECT 1 FROM users WHERE id <> ?1 AND {0})",
      usable_root);
  if (db.value<bool>(sql, user))
    throw Conflict("cannot demote or disable the last recoverable root");
}

}  // namespace orvane::users

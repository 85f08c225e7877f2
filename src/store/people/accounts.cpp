/*
 * Reads accounts and changes who can sign in to them, together with the web sessions that depend
 * on it. A caller gets an Account from find, checks the password against it, and hands the same
 * Account to sign_in or change_password, which compare it with the row as it is now. Replacing a
 * password or disabling an account also ends sessions, so the two stay in step. The first root and
 * a recovered one both go through put_root.
 */
#include "store/people/accounts.h"

#include <fmt/format.h>

namespace orvane::accounts {
namespace {

void put_root(db::Connection& db, const Root& root, bool must_change_password, Micros now) {
  if (const auto user = users::find(db, root.username)) {
    users::Changes changes{.role = users::Role::root};
    // Name and email are replaced only when given, so an existing account keeps what it had.
    if (root.name) changes.name = {true, root.name};
    if (root.email) changes.email = {true, root.email};
    users::change(db, *user, changes);
    enable(db, *user);
    db.run("UPDATE users SET password_hash = ?2, must_change_password = ?3 WHERE id = ?1", *user,
           root.password_hash, must_change_password);
    // Sessions opened with the former password must not carry over into the root account.
    web_sessions::revoke_all(db, *user, now);
  } else {
    users::create(db,
                  {.username = root.username,
                   .name = root.name,
                   .email = root.email,
                   .role = users::Role::root,
                   .password_hash = root.password_hash,
                   .must_change_password = must_change_password},
                  now);
  }
  // Set on recovery as well, after which create_first_root refuses.
  db.run("UPDATE human_auth_state SET bootstrap_completed = 1");
}

}  // namespace

std::optional<Account> find(db::Connection& db, std::string_view username) {
  static const std::string sql =
      fmt::format("SELECT u.password_hash, {} FROM users u WHERE u.username = ?1", users::columns);
  db::Rows rows = db.query(sql, username);
  if (!rows.next()) return std::nullopt;
  // The password hash takes column 0, so the user's columns start at 1.
  return Account{users::read(rows.row(), 1), rows.row().get<std::optional<std::string>>(0)};
}

bool people_sign_in(db::Connection& db) {
  return has_had_root(db) ||
         db.value<bool>("SELECT EXISTS (SELECT 1 FROM users WHERE password_hash IS NOT NULL)");
}

std::optional<Micros> sign_in(db::Connection& db, const Account& verified,
                              const web_sessions::Tokens& tokens, Micros now) {
  // In SQL a comparison with NULL is never true, so an account without a password hash can't pass
  // this.
  const bool is_as_it_was = db.value<bool>(
      "SELECT EXISTS (SELECT 1 FROM users WHERE id = ?1 AND password_hash = ?2 AND role = ?3"
      " AND must_change_password = ?4 AND disabled_at IS NULL)",
      verified.user.id, verified.password_hash, record::name(verified.user.role),
      verified.user.must_change_password);
  if (!is_as_it_was) return std::nullopt;
  return web_sessions::create(db, verified.user.id, tokens, now);
}

bool change_password(db::Connection& db, const Account& verified, const std::string& new_hash,
                     const web_sessions::Session& session, const web_sessions::Tokens& tokens,
                     Micros now) {
  const Uuid& user = verified.user.id;
  // The old hash in the condition makes this a compare-and-swap: if another change came first, no
  // row matches and nothing is written.
  const bool has_changed = db.run(
                               "UPDATE users SET password_hash = ?3, must_change_password = 0"
                               " WHERE id = ?1 AND password_hash = ?2 AND disabled_at IS NULL",
                               user, verified.password_hash, new_hash) > 0;
  if (has_changed && web_sessions::renew(db, session.id, user, tokens, now)) {
    // The renewed session keeps its id, which is why it can be left out here by that id.
    web_sessions::revoke_all(db, user, now, session.id);
    return true;
  }
  // The password may already be updated when the session can't be renewed. Rolling back undoes
  // that, so the caller has to run this inside a transaction.
  db.roll_back_at_end();
  return false;
}

void reset_password(db::Connection& db, const Uuid& user, const std::string& hash, Micros now) {
  db.run("UPDATE users SET password_hash = ?2, must_change_password = 1 WHERE id = ?1", user, hash);
  web_sessions::revoke_all(db, user, now);
}

void disable(db::Connection& db, const Uuid& user, Micros now) {
  // Comes before the update, as it throws for the last usable root and the row must then be
  // untouched.
  users::keep_a_usable_root(db, user);
  // Disabling twice keeps the first time.
  db.run("UPDATE users SET disabled_at = COALESCE(disabled_at, ?2) WHERE id = ?1", user, now);
  web_sessions::revoke_all(db, user, now);
}

// Sessions that were ended by disable stay ended; the user has to sign in again.
void enable(db::Connection& db, const Uuid& user) {
  db.run("UPDATE users SET disabled_at = NULL WHERE id = ?1", user);
}

bool has_had_root(db::Connection& db) {
  return db.value<bool>("SELECT bootstrap_completed FROM human_auth_state WHERE id = 1");
}

void create_first_root(db::Connection& db, const Root& root, Micros now) {
  if (has_had_root(db)) throw users::Conflict("bootstrap already completed");
  put_root(db, root, true, now);
}

void recover_root(db::Connection& db, const Root& root, Micros now) {
  put_root(db, root, false, now);
}

}  // namespace orvane::accounts

// Who may sign in with a password, and how the first root comes to be.
//
// Checking a password takes longer than the writer may wait. So it is checked against what was read
// before, and what is done then happens only while the account is still as it was.
#pragma once

#include "store/people/web_sessions.h"

namespace orvane::accounts {

struct Account {
  users::User user;
  std::optional<std::string> password_hash;
};
std::optional<Account> find(db::Connection& db, std::string_view username);

// Whether people sign in here: there was a first root, or somebody has a password.
bool people_sign_in(db::Connection& db);

// Opens a session for whoever has proven to be the user, and returns when it expires. Nothing when
// the account has changed since it was read.
std::optional<Micros> sign_in(db::Connection& db, const Account& verified,
                              const web_sessions::Tokens& tokens, Micros now);

// By the user, in one of their sessions, which gets the new tokens; all others end. False when the
// account or the session has changed since they were read.
bool change_password(db::Connection& db, const Account& verified, const std::string& new_hash,
                     const web_sessions::Session& session, const web_sessions::Tokens& tokens,
                     Micros now);

// By root. The user must choose another one, and is signed out everywhere; who is disabled stays
// so.
void reset_password(db::Connection& db, const Uuid& user, const std::string& hash, Micros now);

// Who is disabled can't sign in, and is signed out everywhere. Throws users::Conflict for the last
// root.
void disable(db::Connection& db, const Uuid& user, Micros now);
void enable(db::Connection& db, const Uuid& user);

struct Root {
  std::string username;
  std::optional<std::string> name;
  std::optional<std::string> email;
  std::string password_hash;
};
bool has_had_root(db::Connection& db);
// Once: makes the named account, or turns it into, a root who must choose another password.
void create_first_root(db::Connection& db, const Root& root, Micros now);
// At any time, for whoever can't get in any more. The password is their own.
void recover_root(db::Connection& db, const Root& root, Micros now);

}  // namespace orvane::accounts

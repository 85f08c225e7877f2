/*
 * Lists, creates and changes accounts, and gives them temporary passwords. The operations on an
 * existing account go through change_named_user, which finds it by the request's path, applies the
 * change and reads the result back within one write. add_user takes the name from the request body
 * instead, and renames slot folders once the account is stored. Passwords are made and hashed
 * before the write begins; the store is handed the hash, and the answer carries the plain text.
 */
#include "admin/users.h"

#include <fmt/format.h>

#include "auth/new_password.h"
#include "auth/secret_hash.h"
#include "base/given.h"
#include "base/text.h"
#include "core/account.h"
#include "store/people/accounts.h"
#include "store/people/api_credentials.h"
#include "store/people/other_names.h"
#include "wiki/slot_folders.h"

namespace orvane::admin {
namespace {

// A missing address and one of nothing but blanks both come out as nullopt, without a fault. The
// check sees the trimmed, lower-case form, which is also what is returned, so spellings that
// differ only in case become the same.
std::optional<std::string> clean_email(const std::optional<std::string>& email) {
  const std::string address = text::lower(text::trim(email.value_or("")));
  if (address.empty()) return std::nullopt;
  if (const auto fault = account::email_fault(address))
    throw Refusal(400, "invalid email: " + *fault);
  return address;
}

// All that root has done would be theirs.
template <class User>
void check_is_not_root(const User& user, const Context& context) {
  // A template because it serves both a NewUser that is not stored yet and a stored User. The role
  // root passes under whatever name; others pass unless the name is root's.
  if (user.role == users::Role::root || !context.auth.is_name_of_root(user.username)) return;
  throw Refusal(
      409,
      fmt::format("{} is the name of this server's root: give the account the role root, or set "
                  "[auth].root_username to another name first",
                  user.username));
}

// `change` gets the user of the request's path. What it throws undoes all.
template <class Change>
users::User change_named_user(const Context& context, std::string_view operation, Change&& change) {
  return context.store.write(operation, [&](db::Connection& db) {
    // Looked up inside the write, so that the change applies to the account as this write sees it.
    const Uuid user = find_user(db, context.request.parameter("username"));
    change(db, user);
    // Read back after the change, so the answer shows what is now stored. The dereference relies
    // on `change` leaving the user's row in place.
    return *users::get(db, user);
  });
}

}  // namespace

const record::Table& Users::table() {
  static const auto table =
      record::Table::of<Users>("UserList", {
                                               record::required<&Users::users>("users"),
                                           });
  return table;
}

const record::Table& NewUserRequest::table() {
  static const auto table = record::Table::of<NewUserRequest>(
      "CreateUserRequest", {
                               record::required<&NewUserRequest::username>("username"),
                               record::optional<&NewUserRequest::name>("name").left_out(),
                               record::optional<&NewUserRequest::email>("email").left_out(),
                               record::optional<&NewUserRequest::role>("role").left_out(),
                           });
  return table;
}

const record::Table& UserChangeRequest::table() {
  static const auto table = record::Table::of<UserChangeRequest>(
      "PatchUserRequest", {
                              record::defaulted<&UserChangeRequest::name>("name").left_out(),
                              record::defaulted<&UserChangeRequest::email>("email").left_out(),
                              record::optional<&UserChangeRequest::role>("role").left_out(),
                          });
  return table;
}

const record::Table& UserAnswer::table() {
  static const auto table =
      record::Table::of<UserAnswer>("UserResponse", {
                                                        record::required<&UserAnswer::user>("user"),
                                                    });
  return table;
}

const record::Table& UserWithPassword::table() {
  // The temporary password is in plain text here, hence the mark holds_secrets() on that field
  // alone.
  static const auto table = record::Table::of<UserWithPassword>(
      "UserWithPassword",
      {
          record::required<&UserWithPassword::user>("user"),
          record::required<&UserWithPassword::temporary_password>("temporary_password")
              .holds_secrets(),
          record::defaulted<&UserWithPassword::valid_keys>("valid_keys").left_out(),
      });
  return table;
}

Users list_users(const Context& context) {
  return {context.store.read(users::all)};
}

UserWithPassword add_user(const NewUserRequest& request, const Context& context) {
  // Whoever makes the account sees its first password, so it is created with the duty to choose
  // another. A request without a role gives an ordinary user.
  users::NewUser user{.username = std::string(text::trim(request.username)),
                      .name = given(request.name),
                      .email = clean_email(request.email),
                      .role = request.role.value_or(users::Role::user),
                      .must_change_password = true};
  // Checked after trimming, on the very name that will be stored, and before a password is made or
  // a write begun.
  if (const auto fault = account::username_fault(user.username))
    throw Refusal(400, "invalid username: " + *fault);
  check_is_not_root(user, context);
  const std::string password = new_temporary_password();
  user.password_hash = hash_secret(password);
  // Declared outside the write because the names are gathered within it but needed after it, for
  // the folders.
  std::vector<std::string> former_names;
  UserWithPassword added{context.store.write("create_human_user",
                                             [&](db::Connection& db) {
                                               former_names = visitors_called(db, user.username);
                                               return users::create(db, user, now_micros());
                                             }),
                         password};
  // Runs only when the account is stored, so a refused creation leaves the folders alone. Two
  // former identities mean two passes, both to the same username; with none, nothing is renamed.
  for (const std::string& identity : former_names)
    wiki::rename_slot_folders(context.store, context.wiki.files(), ActorContext::of_identity(identity),
                              {.user = user.username});
  return added;
}

UserAnswer change_user(const UserChangeRequest& request, const Context& context) {
  users::Changes changes{.name = request.name, .email = request.email, .role = request.role};
  // Only `value` is replaced, so whatever else record::Change holds about the field stays as the
  // request had it.
  changes.name.value = given(request.name.value);
  changes.email.value = clean_email(request.email.value);
  return {change_named_user(context, "patch_user", [&](db::Connection& db, const Uuid& user) {
    users::change(db, user, changes);
    // The check needs the stored user, since the request may carry no role and never a username.
    // If the account with root's name goes from role root to user, this throws, and the change
    // just made is undone.
    check_is_not_root(*users::get(db, user), context);
  })};
}

UserAnswer enable_user(const Context& context) {
  // accounts::enable takes the connection and the user, just what `change` is called with, so it
  // needs no lambda; disabling also needs the time.
  return {change_named_user(context, "enable_user", accounts::enable)};
}

UserAnswer disable_user(const Context& context) {
  return {change_named_user(context, "disable_user", [](db::Connection& db, const Uuid& user) {
    accounts::disable(db, user, now_micros());
  })};
}

UserWithPassword reset_password(const Context& context) {
  // Declarators are initialized from left to right, so `password` is ready when `hash` is made
  // from it.
  const std::string password = new_temporary_password(), hash = hash_secret(password);
  UserWithPassword answer{change_named_user(context, "reset_human_password",
                                            [&](db::Connection& db, const Uuid& user) {
                                              accounts::reset_password(db, user, hash, now_micros());
                                            }),
                          password};
  const Micros now = now_micros();
  // Looks for the keys after the reset is stored. A revoked key is left out; one without an expiry
  // counts as valid, and one that expires exactly at `now` does not.
  for (const api_credentials::Credential& key :
       context.store.read([&](db::Connection& db) { return api_credentials::of_user(db, answer.user.id); }))
    if (!key.revoked_at && (!key.expires_at || *key.expires_at > now)) answer.valid_keys.push_back(key.id.text());
  return answer;
}

}  // namespace orvane::admin

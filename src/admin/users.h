// People with accounts: /admin/users and /admin/human-users
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "admin/operation.h"
#include "store/people/users.h"

namespace orvane::admin {

struct Users {
  std::vector<users::User> users;
  static const record::Table& table();
};

struct NewUserRequest {
  std::string username;
  std::optional<std::string> name;
  std::optional<std::string> email;
  std::optional<users::Role> role;
  static const record::Table& table();
};

struct UserChangeRequest {
  record::Change<std::string> name;
  record::Change<std::string> email;
  std::optional<users::Role> role;
  static const record::Table& table();
};

struct UserAnswer {
  users::User user;
  static const record::Table& table();
};

// The only place where the password is ever shown. Its user must choose another one with it.
struct UserWithPassword {
  users::User user;
  std::string temporary_password;
  std::vector<std::string> valid_keys{};  // ids of keys that go on working: whoever knew the old password may have made one
  static const record::Table& table();
};

Users list_users(const Context& context);
UserWithPassword add_user(const NewUserRequest& request, const Context& context);
// These are about the user whom the path names.
UserAnswer change_user(const UserChangeRequest& request, const Context& context);
UserAnswer enable_user(const Context& context);
UserAnswer disable_user(const Context& context);
UserWithPassword reset_password(const Context& context);

}  // namespace orvane::admin

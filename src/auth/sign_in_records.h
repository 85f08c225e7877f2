// What the routes of sign_in_routes.h take and answer.
#pragma once

#include "base/record.h"
#include "store/people/users.h"

namespace orvane {

// What log_in reads, with a body of at most 64 KiB.
struct Credentials {
  std::string username;
  std::string password;
  static const record::Table& table();
};

struct PasswordChange {
  std::string current_password;
  std::string new_password;
  std::string new_password_confirmation;
  static const record::Table& table();
};

// The token must equal the one in the settings; where those have none, no token fits.
struct Recovery {
  std::string recovery_token;
  std::string new_password;
  std::string new_password_confirmation;
  static const record::Table& table();
};

// All false until summary_of grants them, which it does not do while a password change is due.
struct Capabilities {
  bool normal_read = false;
  bool normal_write = false;
  bool admin = false;
  bool user_management = false;
  static const record::Table& table();
};

// The defaults describe somebody without a session; tell_who then sets the capabilities alone.
struct SignedIn {
  std::optional<std::string> username;
  std::optional<std::string> name;
  std::optional<users::Role> role;
  bool must_change_password = false;
  std::string via = "anonymous";
  Capabilities capabilities;
  static const record::Table& table();
};

struct SessionQuestion {
  std::string session;
  std::string method;  // of the request that the proxy is about to let through
  // Needed when `method` changes something.
  std::optional<std::string> csrf;
  static const record::Table& table();
};

// As it stands by default, this is the refusal that introspect answers.
struct SessionVerdict {
  bool authenticated = false;
  std::optional<std::string> username;
  bool can_manage_api_keys = false;
  static const record::Table& table();
};

}  // namespace orvane

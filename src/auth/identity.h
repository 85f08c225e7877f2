// GET /identity tells callers how this server sees them.
#pragma once

#include <optional>
#include <string>

#include "auth/auth_state.h"
#include "base/record.h"

namespace orvane {

inline constexpr const char* former_key_header = "x-orvane-former-key";

struct Identity {
  std::string version;
  AuthLevel level = AuthLevel::anonymous;
  std::optional<std::string> operator_key;  // under which their work is noted
  bool distinguishes_operators = false;     // without it, all callers are one operator
  // Whether the key in the header `former_key_header` was theirs, too: for whoever keeps what was said under that.
  std::optional<bool> owns_former_key{};

  static const record::Table& table();
};

http::Router identity_routes(AuthState& auth);

}  // namespace orvane

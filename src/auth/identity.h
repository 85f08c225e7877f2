// GET /identity tells callers how this server sees them.
#pragma once

#include <optional>
#include <string>

#include "auth/auth_state.h"
#include "base/record.h"

namespace orvane {

struct Identity {
  std::string version;
  AuthLevel level = AuthLevel::anonymous;
  std::optional<std::string> operator_key;  // under which their work is noted
  bool distinguishes_operators = false;     // without it, all callers are one operator

  static const record::Table& table();
};

http::Router identity_routes(AuthState& auth);

}  // namespace orvane

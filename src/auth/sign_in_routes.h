// How people get in with a password, and out again:
//
//   POST /auth/login       GET /auth/me       POST /auth/password       POST /auth/logout
//   POST /auth/recovery    makes a root again when nobody can sign in as one
//   POST /internal/auth/session-introspect    tells a trusted proxy whose session it sees
#pragma once

#include "auth/gates.h"

namespace orvane {

// All paths of the server, and so its cookies, lie below `base_path`.
void add_sign_in_routes(GuardedRoutes& routes, AuthState& auth, std::string_view base_path);

}  // namespace orvane

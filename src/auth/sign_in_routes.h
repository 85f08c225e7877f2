// How people get in with a password, and out again:
//
//   POST /auth/login       GET /auth/me       POST /auth/password       POST /auth/logout
//   POST /auth/recovery    makes a root again when nobody can sign in as one
//   POST /internal/auth/session-introspect    tells a trusted proxy whose session it sees
//
// The routes look at their callers themselves.
#pragma once

#include "auth/auth_state.h"

namespace orvane {

http::Router sign_in_routes(AuthState& auth);

}  // namespace orvane

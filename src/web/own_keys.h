// Keys that people who signed in with a browser make for their own agents, without an administrator:
//
//   GET /management/v1/credentials     POST /management/v1/credentials
//   POST /management/v1/credentials/{id}/revoke
#pragma once

#include "auth/auth_state.h"

namespace orvane::web {

// For Gate::people.
http::Router own_keys_routes(AuthState& auth);

}  // namespace orvane::web

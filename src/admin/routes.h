#pragma once

#include "admin/operation.h"

namespace orvane::admin {

// Everything below /admin/. The routes stand behind `protect` (auth/auth_state.h), and where people
// have accounts only the server's root gets past them.
http::Router routes(Services services);

}  // namespace orvane::admin

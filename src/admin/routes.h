#pragma once

#include "admin/operation.h"

namespace orvane::admin {

// Everything below /admin/, for Gate::operators (auth/gates.h).
http::Router routes(Services services);

// The same for Gate::root: who the people are that use this server, and what they may.
http::Router routes_for_root(const Services& services);

}  // namespace orvane::admin

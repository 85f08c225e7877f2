#pragma once

#include "admin/routes.h"
#include "cli/line/invocation.h"
#include "cli/serve/arguments.h"

namespace orvane::cli {

// All that a server answers over HTTP, each route behind its gate. `for_agents` are those of the
// tools and hooks. `invocation` has to outlive them.
http::Router server_routes(const ServeArgs& args, http::Router for_agents,
                           AdmissionChain& admission, const admin::Services& services,
                           const Invocation& invocation);

}  // namespace orvane::cli

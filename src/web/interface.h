// Everything that people get in a browser: pages, sign-in, what they load. The JSON API stands beside it (api/routes.h).
#pragma once

#include <memory>

#include "auth/gates.h"
#include "web/frame/site.h"

namespace orvane::web {

// `slug` is where the pages lie below the server's base path: "/web", or empty.
void add_interface(GuardedRoutes& routes, std::shared_ptr<const Site> site, std::string_view slug);

}  // namespace orvane::web

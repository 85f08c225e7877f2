// Everything that `--enable-web` adds to a server: pages, sign-in, what they load.
#pragma once

#include "auth/gates.h"
#include "web/frame/site.h"

namespace orvane::web {

// `slug` is where the pages lie below the server's base path: "/web", or empty. The routes use the site for
// as long as they are served.
void add_interface(GuardedRoutes& routes, const Site& site, std::string_view slug);

}  // namespace orvane::web

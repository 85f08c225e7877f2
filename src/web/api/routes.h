#pragma once

#include <memory>

#include "auth/gates.h"
#include "web/frame/site.h"

namespace orvane::web {

// Pages of the origins in `cors_allow_origins` may read it too.
void add_api(GuardedRoutes& routes, std::shared_ptr<const Site> site);

}  // namespace orvane::web

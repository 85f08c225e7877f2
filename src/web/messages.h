// What people do with the messages that wait for agents, asked by the scripts of the pages:
//
//   GET inbox/notifications       how many wait, and where
//   POST messages                 writes one to an agent
//   POST messages/{id}/edit       holds one while somebody corrects it: no agent reads half a correction
//   POST messages/{id}/save       puts it back with other words
//   POST messages/{id}/release    puts it back as it was
#pragma once

#include <memory>
#include <string_view>

#include "auth/gates.h"
#include "web/frame/site.h"

namespace orvane::web {

// `slug` stands before each path.
void add_message_routes(GuardedRoutes& routes, std::shared_ptr<const Site> site, std::string_view slug);

}  // namespace orvane::web

#include "auth/identity.h"

namespace orvane {

const record::Table& Identity::table() {
  static const auto table = record::Table::of<Identity>("Identity", {
      record::required<&Identity::version>("version"),
      record::required<&Identity::level>("level"),
      record::optional<&Identity::operator_key>("operator"),
      record::required<&Identity::distinguishes_operators>("distinguishes_operators"),
  });
  return table;
}

http::Router identity_routes(AuthState& auth) {
  http::Router router;
  router.get("/identity", [&auth](const http::Request& request) {
    const Caller& caller = caller_of(request);
    http::Response response = http::Response::json(record::to_json(Identity{
        .version = ORVANE_VERSION,
        .level = caller.level,
        .operator_key = caller.actor.identity_key(),
        .distinguishes_operators = auth.distinguishes_operators(),
    }));
    response.headers.add("cache-control", "private, no-store");
    return response;
  });
  return router;
}

}  // namespace orvane

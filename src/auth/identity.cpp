/*
 * Answers GET /identity with the caller's level and key as this server sees them, and, if the
 * request names a former key, whether that was the caller's.
 */
#include "auth/identity.h"

namespace orvane {

const record::Table& Identity::table() {
  static const auto table = record::Table::of<Identity>("Identity", {
      record::required<&Identity::version>("version"),
      record::required<&Identity::level>("level"),
      record::optional<&Identity::operator_key>("operator"),
      record::required<&Identity::distinguishes_operators>("distinguishes_operators"),
      record::optional<&Identity::owns_former_key>("owns_former_key").left_out(),
  });
  return table;
}

namespace {

// Nothing if the header is missing, so that "not asked" differs from "not yours".
std::optional<bool> owns_former_key(AuthState& auth, const http::Request& request) {
  const auto key = request.headers.find(former_key_header);
  if (!key) return std::nullopt;
  // All callers are one operator here, so any key was theirs.
  if (!auth.distinguishes_operators()) return true;
  const Caller& caller = caller_of(request);
  const auto& pepper = auth.settings().token_pepper;
  // Without a pepper there is no hash to look up, which counts as no holder found.
  const auto holder = pepper ? auth.store().read([&](db::Connection& db) {
    return api_credentials::former_holder(db, api_credentials::hash_of(*key, *pepper));
  })
                             : std::nullopt;
  // A key with a known holder belongs to that user alone, not even to root; one without a holder
  // falls to root.
  return holder ? holder == caller.user_id : caller.level == AuthLevel::root;
}

}  // namespace

http::Router identity_routes(AuthState& auth) {
  http::Router router;
  router.get("/identity", [&auth](const http::Request& request) {
    const Caller& caller = caller_of(request);
    http::Response response = http::Response::json(record::to_json(Identity{
        .version = ORVANE_VERSION,
        .level = caller.level,
        .operator_key = caller.actor.identity_key(),
        .distinguishes_operators = auth.distinguishes_operators(),
        .owns_former_key = owns_former_key(auth, request),
    }));
    response.headers.add("cache-control", "private, no-store");
    return response;
  });
  return router;
}

}  // namespace orvane

/*
 * Lets people list, create and revoke their own API keys as JSON. Each handler takes the user from
 * the request's caller and works on the store that AuthState holds, while own_keys_routes wraps
 * them all so that an exception ends as a logged 500. The caller's user_id is dereferenced without
 * a check, so the routes need a gate that lets only callers with a user through.
 */
#include "web/own_keys.h"

#include "auth/browser_sessions.h"
#include "base/error.h"
#include "base/http_input.h"
#include "base/log.h"
#include "base/text.h"
#include "store/people/api_credentials.h"

namespace orvane::web {
namespace {

using browser::refuse;

constexpr log::Target log_keys{"orvane_mcp::self_service_keys"};

// Handed to the store as the limit and quoted in the refusal, so both change together.
constexpr std::int64_t most_active = 20;
constexpr std::size_t longest_label = 128;

struct KeyBody {
  std::string label;
  static const record::Table& table() {
    static const auto table =
        record::Table::of<KeyBody>("KeyBody", {record::required<&KeyBody::label>("label")});
    return table;
  }
};

http::Response create(const http::Request& request, AuthState& auth) {
  KeyBody body;
  // A body that does not fit the table yields a finished refusal; otherwise `body` is filled.
  // `label` below is a view into it, so `body` has to live until the key is issued.
  if (auto refusal = http::read_body(request, KeyBody::table(), &body)) return *std::move(refusal);
  const std::string_view label = text::trim(body.label);
  // Counted in code points after trimming: 128 letters between blanks pass, and blanks alone are
  // refused.
  if (label.empty() || text::count_code_points(label) > longest_label)
    return refuse(400, "label must be 1 to 128 characters after trimming");
  const auto& pepper = auth.settings().token_pepper;
  if (!pepper) return refuse(409, "API keys are not configured");
  // The limit is passed into the same write that creates the key, and an empty result is answered
  // as the limit being reached.
  const auto issued = auth.store().write("create_api_credential", [&](db::Connection& db) {
    return api_credentials::issue(db, *caller_of(request).user_id, label, *pepper, now_micros(),
                                  most_active);
  });
  if (!issued)
    return refuse(
        409, fmt::format("active API key limit reached ({}); revoke a key before creating another",
                         most_active));
  return http::Response::json({{"id", issued->credential.id.text()}, {"token", issued->token}});
}

http::Response list(const http::Request& request, AuthState& auth) {
  return http::Response::json(
      {{"credentials", record::to_json(auth.store().read([&](db::Connection& db) {
          return api_credentials::of_user(db, *caller_of(request).user_id);
        }))}});
}

http::Response revoke(const http::Request& request, AuthState& auth) {
  const auto id = Uuid::parse(request.parameter("id"));
  if (!id) return refuse(400, "the credential's id is no UUID");
  // Lookup, ownership check and revocation share one write. An unknown key, somebody else's and
  // one already revoked all give false, so revoking twice gets 404 the second time.
  const bool was_active = auth.store().write("revoke_api_credential", [&](db::Connection& db) {
    const auto key = api_credentials::find(db, *id);
    if (!key || key->user != caller_of(request).user_id || key->revoked_at) return false;
    api_credentials::revoke(db, *id, now_micros());
    return true;
  });
  // Nobody learns which keys others have.
  if (!was_active) return refuse(404, "credential not found");
  auth.end_lost_answers();
  return http::Response::json({{"revoked", true}});
}

}  // namespace

http::Router own_keys_routes(AuthState& auth) {
  // Handlers keep a reference to `auth`, which therefore has to outlive the router.
  const auto answered_by = [&auth](http::Response (*handle)(const http::Request&, AuthState&)) {
    return [&auth, handle](const http::Request& request) {
      try {
        return handle(request, auth);
      } catch (const std::exception& error) {
        // What went wrong goes to the log; the client gets only a general text.
        log_keys.warn("management store operation failed", {{"error", describe(error)}});
        return refuse(500, "management operation failed");
      }
    };
  };
  http::Router router;
  router.get("/management/v1/credentials", answered_by(list));
  router.post("/management/v1/credentials", answered_by(create));
  router.post("/management/v1/credentials/{id}/revoke", answered_by(revoke));
  return router;
}

}  // namespace orvane::web

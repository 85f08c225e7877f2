#include "auth/gates.h"

#include "base/error.h"
#include "base/log.h"

namespace orvane {
namespace {

constexpr log::Target log_auth{"orvane_mcp::auth"};

http::Response refuse(int status, std::string_view text) {
  return http::Response::json({{"error", text}}, status);
}

http::Layer for_operators(AuthState& auth) {
  return [&auth](http::Request& request, const http::Handler& next) {
    const Caller& caller = caller_of(request);
    try {
      if (const auto refusal = auth.refuses_as_operator(caller))
        return refuse(caller.level == AuthLevel::user ? 403 : 401, *refusal);
    } catch (const std::exception& error) {
      log_auth.error("admin authorization could not determine whether users exist",
                     {{"error", describe(error)}});
      return refuse(500, "admin authorization unavailable: could not verify user configuration");
    }
    return next(request);
  };
}

http::Layer for_root(AuthState& auth) {
  return [&auth](http::Request& request, const http::Handler& next) {
    const AuthLevel level = caller_of(request).level;
    if (level == AuthLevel::anonymous) return refuse(401, "user management requires authentication");
    if (level != AuthLevel::root) return refuse(403, "user management is root-only");
    http::Response response = next(request);
    if (request.method != "GET") auth.end_lost_answers();
    return response;
  };
}

}  // namespace

const record::Names& names_of(Gate) {
  static const record::Names names("Gate", {{Gate::everybody, "everybody"},
                                            {Gate::programs, "programs"},
                                            {Gate::operators, "operators"},
                                            {Gate::root, "root"}});
  return names;
}

// Strangers don't learn either which paths there are.
GuardedRoutes::GuardedRoutes(AuthState& auth) : auth_(auth), router_(protect({}, auth)) {}

void GuardedRoutes::add(Gate gate, http::Router routes) {
  for (const auto& [method, path] : routes.entries())
    log_auth.debug("route", {{"method", method}, {"path", path}, {"gate", record::name(gate)}});
  if (gate == Gate::root) routes.wrap(for_root(auth_));
  if (gate >= Gate::operators) routes.wrap(for_operators(auth_));
  if (gate != Gate::everybody) routes = protect(std::move(routes), auth_);
  router_.merge(std::move(routes));
}

http::Router GuardedRoutes::router() && {
  return std::move(router_);
}

}  // namespace orvane

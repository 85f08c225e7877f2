/*
 * Puts the checks for a gate around a group of routes and collects the groups in one router. Each
 * check is a layer that either answers with a refusal or calls the next one, so the order of
 * wrapping decides which refusal a caller sees.
 */
#include "auth/gates.h"

#include "auth/actor_headers.h"
#include "auth/browser_sessions.h"
#include "base/error.h"
#include "base/log.h"

namespace orvane {
namespace {

constexpr log::Target log_auth{"orvane_mcp::auth"};

using browser::refuse;

http::Layer for_proxy(AuthState& auth) {
  return [&auth](http::Request& request, const http::Handler& next) {
    // Asked before the credential, so even the proxy itself can't send them.
    if (has_actor_headers(request.headers))
      return refuse(400, "X-Memory-Actor-* headers are not allowed on /internal");
    if (!auth.comes_from_proxy(request.headers)) return refuse(401, "auth required");
    return next(request);
  };
}

http::Layer for_operators(AuthState& auth) {
  return [&auth](http::Request& request, const http::Handler& next) {
    const Caller& caller = caller_of(request);
    try {
      // Anonymous callers get 401, as a credential may help them; the others are known and get
      // 403.
      if (const auto refusal = auth.refuses_as_operator(caller))
        return refuse(caller.level == AuthLevel::anonymous ? 401 : 403, *refusal);
    } catch (const std::exception& error) {
      log_auth.error("admin authorization could not determine whether users exist",
                     {{"error", describe(error)}});
      // When this can't be found out the route stays shut.
      return refuse(500, "admin authorization unavailable: could not verify user configuration");
    }
    return next(request);
  };
}

http::Layer for_root(AuthState& auth) {
  return [&auth](http::Request& request, const http::Handler& next) {
    const AuthLevel level = caller_of(request).level;
    if (level == AuthLevel::anonymous)
      return refuse(401, "user management requires authentication");
    if (level != AuthLevel::root) return refuse(403, "user management is root-only");
    http::Response response = next(request);
    // After the route has run, so that its changes are in place. Any method but GET counts,
    // whatever the route answered.
    if (request.method != "GET") auth.end_lost_answers();
    return response;
  };
}

}  // namespace

// The argument only picks the overload; its value isn't used.
const record::Names& names_of(Gate) {
  static const record::Names names("Gate", {{Gate::everybody, "everybody"},
                                            {Gate::proxy, "proxy"},
                                            {Gate::signed_in, "signed_in"},
                                            {Gate::people, "people"},
                                            {Gate::pages, "pages"},
                                            {Gate::programs, "programs"},
                                            {Gate::operators, "operators"},
                                            {Gate::root, "root"}});
  return names;
}

// Strangers don't learn either which paths there are.
GuardedRoutes::GuardedRoutes(AuthState& auth) : auth_(auth), router_(protect({}, auth)) {}

void GuardedRoutes::add(Gate gate, http::Router routes, const http::Layer& around) {
  for (const auto& [method, path] : routes.entries())
    log_auth.debug("route", {{"method", method}, {"path", path}, {"gate", record::name(gate)}});
  // Each wrap stands around the ones before, so the innermost layer comes first and the
  // fallthrough adds the outer ones: a root request passes protect, for_operators and for_root in
  // this order. A new gate needs its case here, or its routes get no layer from this switch.
  switch (gate) {
    case Gate::everybody:
      break;
    case Gate::proxy:
      routes.wrap(for_proxy(auth_));
      break;
    case Gate::people:
      routes.wrap(browser::with_own_password);
      [[fallthrough]];
    case Gate::signed_in:
      routes.wrap(browser::for_signed_in(auth_));
      break;
    case Gate::pages:
      routes = protect(std::move(routes), auth_, Callers::readers);
      break;
    case Gate::programs:
      routes = protect(std::move(routes), auth_);
      break;
    case Gate::root:
      routes.wrap(for_root(auth_));
      [[fallthrough]];
    case Gate::operators:
      routes.wrap(for_operators(auth_));
      routes = protect(std::move(routes), auth_, Callers::programs_and_people);
  }
  if (around) routes.wrap(around);
  router_.merge(std::move(routes));
}

http::Router GuardedRoutes::router() && {
  // Leaves the object without its routes, hence the && on the method.
  return std::move(router_);
}

}  // namespace orvane

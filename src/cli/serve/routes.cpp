#include "cli/serve/routes.h"

#include "auth/gates.h"
#include "auth/request_guards.h"
#include "auth/sign_in_routes.h"
#include "base/log.h"
#include "base/url.h"
#include "web/own_keys.h"
#include "web/session_management.h"

namespace orvane::cli {
namespace {

constexpr log::Target log_serve{"orvane_cli::commands::serve"};

http::Router health_route(Store& store) {
  http::Router health;
  health.get("/healthz", [&store](const http::Request&) {
    if (store.is_in_place()) return http::Response::json({{"status", "ok"}});
    return http::Response::json(
        {{"status", "the database was moved or replaced: restart the server"}}, 503);
  });
  return health;
}

std::string base_path_of(const ServeArgs& args, const Config& config) {
  const std::string raw_path = args.base_path.value_or(config.base_path);
  std::string base_path = normalise_base_path(raw_path);
  if (base_path.empty() && raw_path.find_first_not_of("/ ") != raw_path.npos)
    log_serve.warn("configured base path is not a safe path prefix; serving at root instead",
                   {{"raw", raw_path}});
  return base_path;
}

}  // namespace

http::Router server_routes(const ServeArgs& args, http::Router for_agents,
                           AdmissionChain& admission, const admin::Services& services) {
  AuthState& auth = services.auth;
  GuardedRoutes guarded(auth);
  guarded.add(Gate::everybody, health_route(services.store));
  guarded.add(Gate::programs, std::move(for_agents));
  guarded.add(Gate::operators, admin::routes(services));
  guarded.add(Gate::root, admin::routes_for_root(services));
  add_sign_in_routes(guarded, auth);
  if (args.enable_session_management)
    guarded.add(Gate::people,
                web::session_management_routes({services.config, auth, services.wiki, admission}));
  if (args.enable_self_service_keys) guarded.add(Gate::people, web::own_keys_routes(auth));
  http::Router router = std::move(guarded).router();
  router.wrap(host_guard(services.config.allowed_hosts));
  router.nest_under(base_path_of(args, services.config));
  return router;
}

}  // namespace orvane::cli

/*
 * Puts together one router out of groups of routes, each added under the gate that decides who may
 * call it. Health, agents, operators and root are served in any case; session management,
 * self-service keys and the web parts depend on the arguments. The host guard and the base path
 * are applied last, to the finished router.
 */
#include "cli/serve/routes.h"
#include "cli/serve/web_health.h"

#include "auth/gates.h"
#include "auth/request_guards.h"
#include "auth/sign_in_routes.h"
#include "base/log.h"
#include "base/url.h"
#include "hooks/mailbox_routes.h"
#include "llm/chains.h"
#include "web/api/routes.h"
#include "web/interface.h"
#include "web/own_interface.h"
#include "web/own_keys.h"
#include "web/session_management.h"

namespace orvane::cli {
namespace {

constexpr log::Target log_serve{"orvane_cli::commands::serve"};

http::Router health_route(Store& store) {
  http::Router health;
  // A store that is no longer in place answers 503, so a probe that reads only the status code
  // notices it too. The handler keeps a reference to the store, which has to outlive the router.
  health.get("/healthz", [&store](const http::Request&) {
    if (store.is_in_place()) return http::Response::json({{"status", "ok"}});
    return http::Response::json(
        {{"status", "the database was moved or replaced: restart the server"}}, 503);
  });
  return health;
}

// What can be no prefix of a path counts as none; `warning` says so.
std::string safe_prefix(const std::string& raw, std::string_view warning) {
  std::string prefix = normalise_base_path(raw);
  // An empty value, "/" or " / " asks for no prefix and passes silently. The warning is for a
  // value with other characters in it that still came out empty.
  if (prefix.empty() && raw.find_first_not_of("/ ") != raw.npos) log_serve.warn(warning, {{"raw", raw}});
  return prefix;
}

}  // namespace

http::Router server_routes(const ServeArgs& args, http::Router for_agents,
                           AdmissionChain& admission, const admin::Services& services,
                           const Invocation& invocation) {
  AuthState& auth = services.auth;
  GuardedRoutes guarded(auth);
  guarded.add(Gate::everybody, health_route(services.store));
  guarded.add(Gate::programs, std::move(for_agents));
  guarded.add(Gate::operators, admin::routes(services));
  const Sanitizer& sanitizer = services.wiki.sanitizer();
  guarded.add(Gate::programs, hooks::mailbox_routes(services.store, auth, admission, sanitizer));
  // The same mailbox routes a second time, under /admin and behind the gate for operators.
  guarded.add(Gate::operators, hooks::mailbox_routes(services.store, auth, admission, sanitizer, "/admin"));
  guarded.add(Gate::root, admin::routes_for_root(services));
  if (args.enable_session_management)
    guarded.add(Gate::people,
                web::session_management_routes({services.config, auth, services.wiki, admission}));
  if (args.enable_self_service_keys) guarded.add(Gate::people, web::own_keys_routes(auth));
  const std::string base_path =
      safe_prefix(args.base_path.value_or(services.config.base_path),
                  "configured base path is not a safe path prefix; serving at root instead");
  add_sign_in_routes(guarded, auth, base_path);
  if (args.enable_web || args.enable_api) {
    const std::string slug = safe_prefix(
        args.web_slug,
        "ORVANE_WEB_SLUG is not a safe path prefix; serving the web UI at the base-path root instead");
    // The API and the interface share this one site. It dereferences `ingest` and `recall`, so
    // both must be set whenever the web or the API is enabled.
    const auto site = std::make_shared<const web::Site>(
        web::Site{services.store, services.wiki, admission, services.config, auth, *services.ingest,
                  {.base = base_path, .root = base_path + slug}, web_health(services, invocation),
                  {services.store, services.config, services.meaning, services.reranking},
                  services.models && services.models->find(llm::Workload::consolidation),
                  *services.recall});
    web::add_api(guarded, site);
    // A directory of one's own takes the place of the built-in interface, and it is served even
    // where only the API is enabled.
    if (args.web_ui_dir)
      web::add_own_interface(guarded, site->paths, slug, *args.web_ui_dir);
    else if (args.enable_web)
      web::add_interface(guarded, site, slug);
  }
  http::Router router = std::move(guarded).router();
  // Wrapping comes after the last route was added, so that the guard stands before all of them.
  router.wrap(host_guard(services.config.allowed_hosts));
  // The routes above are written without the base path: with "/team", health is found at
  // /team/healthz.
  router.nest_under(base_path);
  return router;
}

}  // namespace orvane::cli

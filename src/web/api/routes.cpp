/*
 * Serves the JSON API under /api/v1: a table maps each GET path to a function that builds a value
 * from a visit. add_api turns the table into a router, adds an index and the POST form of search,
 * and hands it to the guarded routes behind the pages gate. A request then reaches answer_as_json,
 * which builds the visit, runs the function and turns what it throws into a JSON error with a
 * status. Page answers also pass through tagged, which can shorten them to a 304.
 */
#include "web/api/routes.h"

#include "base/digest.h"
#include "base/error.h"
#include "base/http_input.h"
#include "base/log.h"
#include "store/projects/scope_status.h"
#include "web/api/cors.h"
#include "web/api/search.h"

namespace orvane::web {
namespace {

constexpr log::Target log_api{"orvane_web::routes::api"};

struct Route {
  std::string_view path;
  json::Value (*answer)(const Visit&);
};
// Both the router and the index at /api/v1 are made from these rows, so a new row appears in both.
// The handlers keep references to the rows, which works because the array lives as long as the
// program.
constexpr Route routes[] = {
    {"/workspaces", api::workspaces},
    {"/projects", api::projects},
    {"/source-files", api::source_files},
    {"/graph", api::graph},
    {"/search", api::search},
    {"/docs", api::guides},
    {"/docs/{guide}", api::guide},
    {"/docs/features/status", api::feature_status},
    {"/workspaces/{workspace}/overview", api::workspace_overview},
    {"/workspaces/{workspace}/projects/{project}/pages", api::pages},
    {"/workspaces/{workspace}/projects/{project}/pages/{*path}", api::page},
    {"/workspaces/{workspace}/projects/{project}/history/{*path}", api::history},
    {"/workspaces/{workspace}/projects/{project}/recent", api::recent},
    {"/workspaces/{workspace}/projects/{project}/briefing", api::briefing},
    {"/workspaces/{workspace}/projects/{project}/overview", api::overview},
    {"/workspaces/{workspace}/projects/{project}/graph", api::project_graph},
    {"/workspaces/{workspace}/projects/{project}/handoffs", api::handoffs},
    {"/workspaces/{workspace}/projects/{project}/sessions", api::sessions},
    {"/workspaces/{workspace}/projects/{project}/sessions/{session}/observations", api::observations},
};

// The paths are listed as they stand in the table, without the /api/v1 that add_api puts before
// them.
json::Value addresses(const Visit&) {
  json::Array all;
  for (const Route& route : routes) all.push_back(json::Value(route.path));
  return {{"guide", "/api/v1/docs/api"}, {"addresses", std::move(all)}};
}

http::Response refuse(int status, std::string_view text) { return http::Response::json({{"error", text}}, status); }

// Who holds the same answer already gets only that.
http::Response tagged(const http::Request& request, http::Response response) {
  if (response.status != 200) return response;
  // The tag is the first 32 hex digits of the body's SHA-256, in the quotes that HTTP asks for, so
  // equal bodies get equal tags.
  const std::string tag = "\"" + digest::hex(digest::sha256(response.body)).substr(0, 32) + "\"";
  const auto known = request.headers.find_text("if-none-match");
  // The header may carry several tags or a weak one such as W/"…", so the quoted tag is searched
  // for within it. The new response has neither body nor headers, which is why the headers are set
  // after this line.
  if (known && (known->find(tag) != known->npos || *known == "*")) response = {.status = 304};
  // Takes the place of the no-store from answer_as_json: a client must be able to keep the body
  // for its tag to be of use, but has to ask again before using it.
  response.headers.set("cache-control", "private, no-cache");
  response.headers.add("etag", tag);
  return response;
}

}  // namespace

http::Response answer_as_json(const Site& site, const http::Request& request, const MakeAnswer& make) {
  try {
    // The visit is built inside the try block, so an exception from that step becomes an error
    // answer too.
    http::Response response = http::Response::json(make(Visit::of(site, request)));
    response.headers.set("cache-control", "private, no-store");
    return response;
  } catch (const api::Refusal& refusal) {
    return refuse(refusal.status(), refusal.what());
  } catch (const ScopeError& error) {
    return refuse(status_of(error.kind()), error.what());
  } catch (const record::Error& error) {
    return http::refuse_query(error);
  } catch (const std::exception& error) {
    // Handlers are tried in order, so this general one has to stay last. The details go to the
    // log, and the client gets a fixed text.
    log_api.error("web API internal error", {{"path", request.path}, {"error", describe(error)}});
    return refuse(500, "internal server error");
  }
}

void add_api(GuardedRoutes& guarded, std::shared_ptr<const Site> site) {
  http::Router router;
  for (const Route& route : routes)
    router.get(fmt::format("/api/v1{}", route.path), [site, &route](const http::Request& request) {
      http::Response response = answer_as_json(*site, request, route.answer);
      return route.answer == api::page ? tagged(request, std::move(response)) : response;
    });
  router.get("/api/v1", [site](const http::Request& request) { return answer_as_json(*site, request, addresses); });
  router.post("/api/v1/search", taking(site, api::search_with));
  const std::vector<std::string>& origins = site->config.cors_allow_origins;
  guarded.add(Gate::pages, std::move(router), origins.empty() ? http::Layer() : allow_origins(origins));
}

}  // namespace orvane::web

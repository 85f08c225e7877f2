/*
 * Binds paths to functions that turn a Visit into a response, and adds them in two groups, one
 * behind Gate::pages and one behind Gate::everybody. A guarded request goes through not_framed,
 * the sign-in redirect and compressed before its handler builds the Visit and passes it to answer.
 * Pages report failure by throwing, and answer picks the response for each kind of exception. The
 * message routes are added between the two groups.
 */
#include "web/interface.h"

#include <memory>

#include "base/embedded.h"
#include "base/error.h"
#include "base/gzip.h"
#include "base/http_input.h"
#include "base/log.h"
#include "web/files.h"
#include "web/frame/sign_in_redirect.h"
#include "web/messages.h"
#include "web/pages/pages.h"

namespace orvane::web {
namespace {

constexpr log::Target log_web{"orvane_web::routes"};

using Page = http::Response (*)(const Visit&);

struct Route {
  std::string_view path;
  Page page;
};
constexpr Route pages[] = {
    {"", home_page},
    {"/docs", guides_page},
    {"/docs/{guide}", guide_page},
    {"/graph", graph_page},
    {"/health", health_page},
    {"/inbox", inbox_page},
    {"/search", search_page},
    {"/pending", pending_page},
    {"/workstreams", workstreams_page},
    {"/w/{workspace}/{project}", project_page},
    {"/w/{workspace}/{project}/graph", project_graph_page},
    {"/w/{workspace}/{project}/h/{*path}", history_page},
    {"/w/{workspace}/{project}/agents/{agent}", agent_page},
    {"/w/{workspace}/{project}/s/{session}", session_page},
    {"/w/{workspace}/{project}/s/{session}/retrievals", retrievals_page},
    {"/w/{workspace}/{project}/p/{*path}", wiki_page},
};

constexpr Route public_pages[] = {
    {"/login", sign_in_page},
    {"/change-password", new_password_page},
};

// What goes wrong is told to the visitor in a page, and to the log.
http::Response answer(const Visit& visit, Page page) {
  // The special cases have to stand before std::exception: NotFound and Forbidden derive from it,
  // and a general handler placed first would turn a 404 or 403 into the failure page.
  try {
    return page(visit);
  } catch (const NotFound&) {
    return not_found_page(visit);
  } catch (const Forbidden&) {
    return forbidden_page(visit);
  } catch (const record::Error& error) {
    return http::refuse_query(error);
  } catch (const std::exception& error) {
    log_web.error("a page could not be made", {{"path", visit.request.path}, {"error", describe(error)}});
    return failed_page(visit);
  }
}

// Pages say much in the same words: a tenth of their size goes over the wire.
http::Response compressed(http::Request& request, const http::Handler& next) {
  constexpr std::size_t smallest = 1024;
  // Settled before `next` runs, because `next` gets the request as something it may change.
  const bool is_understood = request.headers.find_text("accept-encoding").value_or("").find("gzip") != std::string_view::npos;
  http::Response response = next(request);
  // A body of 1023 bytes goes out as it is, one of 1024 is compressed.
  if (!is_understood || response.body.size() < smallest) return response;
  response.body = gzip(response.body);
  response.headers.add("content-encoding", "gzip");
  response.headers.add("vary", "Accept-Encoding");
  return response;
}

http::Response static_file(std::string_view name) {
  const std::string path = fmt::format("web/static/{}", name);
  const auto known = embedded::paths("web/static/");
  // The name is only compared with the list of embedded paths, never opened on disk: "../x"
  // becomes "web/static/../x", is not in the list and gets 404.
  if (std::ranges::find(known, path) == known.end()) return {.status = 404};
  http::Response response = file_answer(path, std::string(embedded::text(path)));
  // They change with the program alone.
  response.headers.add("cache-control", "public, max-age=86400");
  return response;
}

}  // namespace

void add_interface(GuardedRoutes& routes, std::shared_ptr<const Site> site, std::string_view slug) {
  // With the slug "/web", "" becomes "/web" and "/inbox" becomes "/web/inbox". With an empty slug,
  // "" has to become "/", since it would otherwise be no path at all.
  const auto at = [&](std::string_view path) {
    return path.empty() && slug.empty() ? "/" : fmt::format("{}{}", slug, path);
  };

  http::Router for_visitors;
  // Each handler holds its own shared_ptr to the site, which keeps it alive as long as the route
  // exists.
  for (const Route& route : pages)
    for_visitors.get(at(route.path), [site, page = route.page](const http::Request& request) {
      return answer(Visit::of(*site, request), page);
    });
  const http::Layer redirect = sign_in_redirect(site);
  // not_framed is outermost, so it also handles the answers that the redirect gives without
  // reaching a page.
  routes.add(Gate::pages, std::move(for_visitors), [redirect](http::Request& request, const http::Handler& next) {
    return not_framed(request, [&](http::Request& inner) {
      return redirect(inner, [&](http::Request& page) { return compressed(page, next); });
    });
  });

  add_message_routes(routes, site, slug);

  http::Router for_everybody;
  for (const Route& route : public_pages)
    for_everybody.get(at(route.path), [site, page = route.page](const http::Request& request) {
      return answer(Visit::of_anybody(*site, request), page);
    });
  for_everybody.get(at("/static/{file}"),
                    [](const http::Request& request) { return static_file(request.parameter("file")); });
  // Browsers look for it beside answers that are no pages.
  for_everybody.get("/favicon.ico", [](const http::Request&) { return static_file("logo.png"); });
  // Only with a slug: without one, at("/") is "/", which the home page already has. The query is
  // carried along, so "a=1" ends up as the root followed by "?a=1".
  if (!slug.empty())
    for_everybody.get(at("/"), [where = site->paths.root](const http::Request& request) {
      http::Response response{.status = 308};
      response.headers.add("location", where + (request.query.empty() ? "" : "?" + request.query));
      return response;
    });
  // These routes get neither the sign-in redirect nor compression: somebody who has yet to sign in
  // must be able to load the sign-in page.
  routes.add(Gate::everybody, std::move(for_everybody), not_framed);
}

}  // namespace orvane::web

/*
 * Registers routes on a router and asks it directly, without a network: `ask` matches a request
 * and then calls whatever handler the match names. Refusals such as 404 and 405 come from handlers
 * as well, so the tests read them like other answers.
 */
#include "base/http_router.h"

#include <gtest/gtest.h>

namespace orvane::http {
namespace {

Response ask(const Router& router, std::string method, std::string path) {
  Request request{.method = std::move(method), .path = std::move(path)};
  const Router::Match match = router.match(request);
  return (*match.handler)(request);
}

// Captures only the pointer, so the text must outlive the handler, as literals do.
Handler saying(const char* text) {
  return [=](const Request&) { return Response::text(text); };
}

TEST(RouterTest, FindsTheHandlerAndItsParameters) {
  Router router;
  router.get("/runs/{id}", [](const Request& request) {
    return Response::text(request.parameter("id"));
  });
  // Wins over `{id}` for this path although it was registered later.
  router.get("/runs/recent", saying("recent"));
  router.post("/runs", saying("created"));
  router.get("/mcp/*", saying("below"));
  router.get("/p/{*path}", [](const Request& request) { return Response::text(request.parameter("path")); });

  // `%2F` becomes a slash without splitting the segment, and `%zz`, being no valid escape, stays
  // as it is.
  EXPECT_EQ(ask(router, "GET", "/runs/a%20b%2Fc%zz").body, "a b/c%zz");
  EXPECT_EQ(ask(router, "GET", "/runs/recent").body, "recent");
  EXPECT_EQ(ask(router, "HEAD", "/runs/recent").status, 200);
  for (const char* path : {"/mcp", "/mcp/", "/mcp/a/b"}) EXPECT_EQ(ask(router, "GET", path).body, "below");
  EXPECT_EQ(ask(router, "GET", "/mcpx").status, 404);
  EXPECT_EQ(ask(router, "GET", "/p/notes/a%20b.md").body, "notes/a b.md");
  EXPECT_EQ(ask(router, "GET", "/p/").status, 404);
  EXPECT_EQ(ask(router, "GET", "/runs/").status, 404);
  EXPECT_EQ(ask(router, "GET", "/runs/a/b").status, 404);
  const Response refused = ask(router, "DELETE", "/runs/recent");
  EXPECT_EQ(refused.status, 405);
  EXPECT_EQ(refused.headers.find("Allow"), "GET,HEAD");
  EXPECT_THROW(router.post("/runs", saying("again")), std::logic_error);
}

TEST(RouterTest, ALayerCoversWhatStandsThereAlready) {
  const Layer closed = [](Request& request, const Handler& next) {
    return request.path == "/open" ? next(request) : Response{.status = 401};
  };
  Router router;
  router.get("/open", saying("open"));
  router.get("/secret", saying("secret"));
  // Covers the router's own 404 and 405 answers too, but not what is merged afterwards: `/healthz`
  // stays open.
  router.wrap(closed);
  Router later;
  later.get("/healthz", saying("ok"));
  router.merge(std::move(later));
  Router writing;
  writing.post("/open", saying("written"));
  router.merge(std::move(writing));

  EXPECT_EQ(ask(router, "GET", "/open").status, 200);
  EXPECT_EQ(ask(router, "GET", "/secret").status, 401);
  EXPECT_EQ(ask(router, "POST", "/secret").status, 401);
  EXPECT_EQ(ask(router, "GET", "/unknown").status, 401);
  EXPECT_EQ(ask(router, "GET", "/healthz").status, 200);
  EXPECT_EQ(ask(router, "POST", "/open").body, "written");
  // The layer lets this path through, and the refusal lists the methods of both merged routers.
  EXPECT_EQ(ask(router, "PUT", "/open").headers.find("allow"), "GET,HEAD,POST");
}

TEST(RouterTest, ServesBelowABasePath) {
  Router router;
  router.get("/", saying("root"));
  router.get("/healthz", saying("ok"));
  router.nest_under("/memory");
  EXPECT_EQ(ask(router, "GET", "/memory/healthz").body, "ok");
  EXPECT_EQ(ask(router, "GET", "/memory").body, "root");
  EXPECT_EQ(ask(router, "GET", "/healthz").status, 404);
  // The base path has to end at a segment boundary.
  EXPECT_EQ(ask(router, "GET", "/memoryhealthz").status, 404);
}

}  // namespace
}  // namespace orvane::http

/*
 * Runs the guards on handmade requests and compares the status, or whether there was a refusal,
 * with tables of cases. `ask` puts a handler behind a guard that takes everything, so 200 means
 * that the request reached it. refuse_other_sites and is_loopback_host are called directly.
 */
#include "auth/request_guards.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

// The status that a request gets whose handler takes everything.
int ask(const http::Layer& guard, http::Request request) {
  // The request is a copy because guards take one that they may change, while the cases are const.
  return guard(request, [](const http::Request&) { return http::Response{}; }).status;
}

// A GET of "/mcp" unless told otherwise, so the handoff rules stay out of play where no path is
// given.
http::Request request(std::initializer_list<std::pair<const char*, const char*>> headers,
                      const char* path = "/mcp") {
  http::Request result{.method = "GET", .path = path};
  for (const auto& [name, value] : headers) result.headers.add(name, value);
  return result;
}

TEST(HostGuardTest, OnlyAllowedHostsPass) {
  const http::Layer guard = host_guard({"localhost", "127.0.0.1", "::1", "memory.lan:8080"});
  // An empty Host is present and thus merely not allowed, 403; one with a control character counts
  // as missing, 400. "localhost." with its final dot equals no entry.
  const struct { const char* host; int status; } cases[] = {
      {"LOCALHOST:49374", 200}, {"[::1]:49374", 200},   {"[::1]", 200},        {"::1", 200},
      {"127.0.0.1", 200},       {"memory.lan:8080", 200}, {"memory.lan", 403}, {"localhost:abc", 403},
      {"localhost.", 403},      {"evil.example", 403},  {"", 403},             {"a\x01", 400},
  };
  for (const auto& [host, status] : cases)
    EXPECT_EQ(ask(guard, request({{"host", host}})), status) << host;
  EXPECT_EQ(ask(guard, request({})), 400);
}

TEST(BrowserGuardTest, RefusesWhatOtherSitesSend) {
  // The Origin cases carry no Sec-Fetch-Site, since that would decide alone. Their hosts compare
  // without regard to case but with the port. The handoff cases show that a forwarding header
  // spoils a loopback host, and that the marker makes up for a foreign one.
  const struct { http::Request request; int status; } cases[] = {
      {request({}), 200},
      {request({{"sec-fetch-site", "same-origin"}, {"sec-fetch-dest", "empty"}}), 200},
      {request({{"sec-fetch-site", "same-site"}}), 403},
      {request({{"sec-fetch-site", "none"}, {"sec-fetch-dest", "document"}}), 403},
      {request({{"origin", "http://Localhost:1"}, {"host", "localhost:1"}}), 200},
      {request({{"origin", "http://evil.example"}, {"host", "localhost:1"}}), 403},
      {request({{"origin", "null"}, {"host", "localhost:1"}}), 403},
      {request({{"host", "127.0.0.1:1"}}, "/handoff"), 200},
      {request({{"host", "127.0.0.1:1"}, {"x-forwarded-for", "1.2.3.4"}}, "/handoff"), 403},
      {request({{"host", "a.lan"}}, "/handoff"), 403},
      {request({{"host", "a.lan"}, {"x-orvane-client", "hook"}}, "/handoff"), 200},
  };
  for (std::size_t i = 0; i < std::size(cases); ++i)
    EXPECT_EQ(ask(browser_guard, cases[i].request), cases[i].status) << "case " << i;
}

TEST(RequestGuardsTest, OtherSitesGetNothingFromAProxyThatSignsPeopleIn) {
  // "sec-fetch-dest: document" excuses a GET from another site but not a POST, which is how a form
  // sent from there arrives. The handoff is refused on localhost as well, until the marker is
  // there.
  const struct {
    const char* method;
    const char* path;
    std::vector<std::pair<const char*, const char*>> headers;
    bool is_refused;
  } cases[] = {
      {"POST", "/mcp", {}, false},
      {"POST", "/mcp", {{"sec-fetch-site", "same-origin"}}, false},
      {"POST", "/mcp", {{"sec-fetch-site", "same-site"}}, true},
      {"POST", "/mcp", {{"origin", "http://evil.test"}, {"host", "memory.test"}}, true},
      {"POST", "/mcp", {{"sec-fetch-site", "cross-site"}, {"sec-fetch-dest", "document"}}, true},
      {"GET", "/web", {{"sec-fetch-site", "cross-site"}, {"sec-fetch-dest", "document"}}, false},
      {"GET", "/web", {{"sec-fetch-site", "cross-site"}, {"sec-fetch-dest", "iframe"}}, true},
      {"GET", "/handoff", {{"host", "localhost"}}, true},
      {"GET", "/handoff", {{"x-orvane-client", "hook"}}, false},
  };
  for (const auto& [method, path, headers, is_refused] : cases) {
    http::Request request{.method = method, .path = path};
    for (const auto& [name, value] : headers) request.headers.add(name, value);
    EXPECT_EQ(refuse_other_sites(request).has_value(), is_refused)
        << method << path << testing::PrintToString(headers);
  }
}

TEST(RequestGuardsTest, KnowsThisMachineByName) {
  for (const char* host : {"localhost", "a.localhost:1", "127.8.9.10", "[::1]:1"})
    EXPECT_TRUE(is_loopback_host(host)) << host;
  for (const char* host : {"", ".localhost", "localhost.lan", "::ffff:127.0.0.1", "0.0.0.0"})
    EXPECT_FALSE(is_loopback_host(host)) << host;
}

}  // namespace
}  // namespace orvane

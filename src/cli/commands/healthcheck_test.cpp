#include "cli/commands/healthcheck.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/error.h"
#include "base/test_http_server.h"

namespace orvane::cli {
namespace {

std::string failure_of(const HealthcheckArgs& args, std::string_view bind,
                       std::string_view base_path = "") {
  try {
    run_healthcheck(args, bind, base_path);
    return "";
  } catch (const std::exception& error) {
    return describe(error);
  }
}

TEST(HealthcheckTest, AsksTheServerThatIsMeant) {
  TestHttpServer server({http_answer("204 No Content", ""), http_answer("200 OK", ""),
                         http_answer("200 OK", ""), http_answer("503 Service Unavailable", "")});
  const std::string port = server.address().substr(sizeof "127.0.0.1" - 1);
  EXPECT_EQ(failure_of({}, "0.0.0.0" + port, "/memory/"), "");
  EXPECT_EQ(failure_of({.url = "HTTP://" + server.address()}, "", "memory"), "");
  EXPECT_EQ(failure_of({.url = server.url() + "/api/"}, "", "memory"), "");
  EXPECT_EQ(failure_of({}, "LOCALHOST" + port), "GET /healthz returned 503 Service Unavailable");
  EXPECT_EQ(failure_of({.timeout_ms = 20}, server.address()), "healthcheck timed out");

  std::vector<std::string> lines;
  for (const std::string& request : server.requests())
    lines.push_back(request.substr(0, request.find(" HTTP")));
  EXPECT_THAT(lines, testing::ElementsAre("GET /memory/healthz", "GET /memory/healthz",
                                          "GET /api/healthz", "GET /healthz", "GET /healthz"));
}

TEST(HealthcheckTest, RefusesAddressesThatMeanNoServer) {
  for (const char* bind : {"127.0.0.1:0", "127.0.0.1", "[::1]", ":49374", "::1:49374"}) {
    EXPECT_EQ(failure_of({}, bind),
              "local healthcheck requires a bind address with a non-zero TCP port")
        << bind;
  }
  EXPECT_THAT(failure_of({}, "example.org:80"),
              testing::HasSubstr("a hostname in bind; use --url"));
  for (const char* url : {"ftp://h", "http://", "http://ana:secret@h", "http://h/?q", "http://h/#f",
                          "http://h/a/../b", "http://h/%61", "h:80"}) {
    EXPECT_THAT(failure_of({.url = url}, ""), testing::HasSubstr("healthcheck --url must be"))
        << url;
  }
}

}  // namespace
}  // namespace orvane::cli

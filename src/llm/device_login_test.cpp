/*
 * Runs the sign-in against a local HTTP server with scripted answers, and checks what reaches the
 * user, the service and the caller. The fixture's user records pauses instead of sleeping, so
 * rounds that are 8s apart follow each other at once. log_in turns a token or an exception into
 * one string, so that the tests can compare either as text.
 */
#include "llm/device_login.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/test_http_server.h"

namespace orvane::llm {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::EndsWith;

std::string refused(std::string_view error) {
  return http_answer("400 Bad Request", json::write({{"error", error}}));
}

struct DeviceLoginTest : testing::Test {
  std::vector<std::string> shown;
  std::vector<std::chrono::milliseconds> pauses;
  DeviceUser user{.patience = 1h,
                  .show =
                      [this](const DeviceCode& code) {
                        shown = {code.url, code.user_code};
                      },
                  .pause = [this](std::chrono::milliseconds pause) { pauses.push_back(pause); }};

  // The access token, or why there is none.
  std::string log_in(const TestHttpServer& server) {
    http::Client http;
    const DeviceService service{.name = "service",
                                .code_url = server.url() + "/code",
                                .token_url = server.url() + "/token",
                                .client_id = "cli",
                                .scope = "a b",
                                .margin = 3s};
    try {
      return log_in_by_device(http, service, user).access_token;
    } catch (const std::exception& error) {
      return error.what();
    }
  }
};

// Without interval and expires_in, the sign-ins here run on the defaults of 5s and 600s.
constexpr std::string_view code =
    R"({"device_code":"d","user_code":"WD-MJ","verification_uri":"https://page"})";

TEST_F(DeviceLoginTest, AsksAsOftenAsTheServiceLikesUntilItsUserHasDecided) {
  // The first answer is the code, the other four are for the token endpoint. slow_down comes once
  // with a success status and once with 400, and both must count; the last answer has a token
  // beside its error, and the token wins.
  TestHttpServer server({http_answer("200 OK", code), refused("authorization_pending"),
                         http_answer("200 OK", R"({"error":"slow_down"})"), refused("slow_down"),
                         http_answer("200 OK", R"({"access_token":"yes","error":"slow_down"})")});
  EXPECT_EQ(log_in(server), "yes");
  EXPECT_THAT(shown, ElementsAre("https://page", "WD-MJ"));
  // The default of 5s and the margin of 3s make 8s. Each slow_down adds 5s before the pause that
  // follows it, and no pause follows the token.
  EXPECT_THAT(pauses, ElementsAre(8s, 13s, 18s));
  EXPECT_THAT(server.requests().at(0), EndsWith("\r\n\r\nclient_id=cli&scope=a+b"));
  EXPECT_THAT(server.requests().at(1),
              EndsWith("grant_type=urn%3Aietf%3Aparams%3Aoauth%3Agrant-type%3Adevice_code&"
                       "device_code=d&client_id=cli"));
}

TEST_F(DeviceLoginTest, SaysWhyThereIsNoToken) {
  // The last case has neither token nor error, so token_in lets it through and reading the
  // TokenAnswer fails.
  const std::pair<std::string, std::string_view> cases[] = {
      {refused("access_denied"), "service authorization denied"},
      {refused("expired_token"), "service code expired before authorization"},
      {http_answer("400 Bad Request", R"({"error":"invalid_client","error_description":"who?"})"),
       "service authorization failed: invalid_client: who?"},
      {http_answer("502 Bad Gateway", "<html>"), "service authorization failed: 502 Bad Gateway"},
      {http_answer("200 OK", "{}"), "serde: missing field `access_token`"},
  };
  for (const auto& [answer, reason] : cases) {
    TestHttpServer server({http_answer("200 OK", code), answer});
    EXPECT_EQ(log_in(server), reason);
  }
}

TEST_F(DeviceLoginTest, WaitsNoLongerThanItsUser) {
  for (const auto patience : {0ms, 300ms}) {
    user.patience = patience;
    TestHttpServer silent({http_answer("200 OK", code)});
    EXPECT_EQ(log_in(silent), "timed out waiting for service authorization");
    // Without patience poll asks nothing, so the request for the code is alone. With 300ms one
    // question goes out, stays unanswered and is cut off at the deadline.
    EXPECT_EQ(silent.requests().size(), patience == 0ms ? 1u : 2u);
    EXPECT_EQ(shown.size(), 2u);
  }
}

TEST_F(DeviceLoginTest, NoTokenGoesWhereOthersCanReadIt) {
  TestHttpServer provider({http_answer(
      "200 OK",
      R"({"device_authorization_endpoint":"https://a/code","token_endpoint":"http://a.example/token"})")});
  http::Client http;
  // The first issuer must fail before any request, the second after discovery because of its token
  // endpoint. Its two slashes must be gone from the path that the server sees.
  const std::pair<std::string, std::string_view> cases[] = {
      {"http://a.example", "OIDC issuer: http://a.example/ must use https"},
      {provider.url() + "//", "OIDC token_endpoint: http://a.example/token must use https"},
  };
  for (const auto& [issuer, reason] : cases) {
    try {
      discover_service(http, issuer, "cli");
      ADD_FAILURE() << issuer;
    } catch (const LlmError& error) {
      EXPECT_THAT(error.detail(), testing::StartsWith(reason));
    }
  }
  EXPECT_THAT(provider.requests(),
              ElementsAre(testing::StartsWith("GET /.well-known/openid-configuration ")));
}

}  // namespace
}  // namespace orvane::llm

/*
 * Exercises the reading and renewing of a saved sign-in against a local HTTP server that gives
 * canned answers. The fixture writes an `auth.json` into a directory of its own, `token` runs
 * `current_login` on it and keeps the access token alone, and `stored` reads the file back, so
 * that a test can compare what was returned with what is left on disk.
 */
#include "cli/server/stored_login.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/file_lock.h"
#include "base/files.h"
#include "base/json.h"
#include "base/test_directory.h"
#include "base/test_http_server.h"
#include "base/time.h"

namespace orvane::cli {
namespace {

using testing::ElementsAre;
using testing::EndsWith;

struct StoredLoginTest : testing::Test {
  const TestDirectory directory;
  const std::filesystem::path file = directory.path() / "auth.json";

  // `expires` is in milliseconds, hence the microseconds divided and the seconds multiplied by
  // 1000. The second entry, "openai", is there to show that a renewal leaves other sign-ins alone.
  void store(const std::string& endpoint, std::int64_t seconds_left,
             std::string_view type = "oauth") {
    const json::Value login = {{"type", type},
                               {"access", "old"},
                               {"refresh", "r 1"},
                               {"expires", now_micros() / 1000 + seconds_left * 1000},
                               {"issuer", "https://issuer"},
                               {"client_id", "cli"},
                               {"token_endpoint", endpoint}};
    files::replace(file, json::write({{"oidc", login}, {"openai", {{"type", "oauth"}}}}));
  }
  std::optional<std::string> token(std::chrono::milliseconds patience = std::chrono::seconds(30),
                                   std::string_view refused = {}) const {
    const auto login = current_login(directory.path(), patience, refused);
    return login ? std::optional(login->access) : std::nullopt;
  }
  json::Value stored() const { return json::parse(files::read(file)); }
};

TEST_F(StoredLoginTest, ATokenThatLastsIsUsedAsItIs) {
  EXPECT_EQ(token(), std::nullopt);
  // 90 seconds lie outside the last minute, so no renewal is due.
  store("http://127.0.0.1:1", 90);
  EXPECT_EQ(token(), "old");
  // An entry of another type counts as no sign-in, and so does a file that isn't JSON.
  store("http://127.0.0.1:1", 90, "api_key");
  EXPECT_EQ(token(), std::nullopt);
  files::replace(file, "{");
  EXPECT_EQ(token(), std::nullopt);
}

TEST_F(StoredLoginTest, OneThatEndsIsRenewed) {
  // The answer brings no new refresh token, so the old one has to survive in the file.
  TestHttpServer provider({http_answer("200 OK", R"({"access_token":"new","expires_in":3600})")});
  store(provider.url() + "/token", 30);
  EXPECT_EQ(token(), "new");
  EXPECT_EQ(token(), "new") << "it lasts, so nobody is asked again";
  // Exactly one request for two calls. The blank in "r 1" arrives as "+", as forms encode it.
  EXPECT_THAT(provider.requests(),
              ElementsAre(EndsWith("grant_type=refresh_token&refresh_token=r+1&client_id=cli")));
  const json::Value now = stored();
  EXPECT_EQ(now.at("oidc").at("refresh"), "r 1");
  EXPECT_EQ(now.at("openai").at("type"), "oauth") << "other sign-ins stay";
}

TEST_F(StoredLoginTest, OneThatAServerRefusesIsRenewedHoweverLongItShouldLast) {
  TestHttpServer provider({http_answer("200 OK", R"({"access_token":"new","expires_in":3600})")});
  // Five hours are left, so it is the refusal alone that causes the renewal.
  store(provider.url() + "/token", 18'000);
  EXPECT_EQ(token(std::chrono::seconds(30), "old"), "new");
  // The file now holds "new", which isn't the refused token, so it is returned without another
  // request.
  EXPECT_EQ(token(std::chrono::seconds(30), "old"), "new") << "another process has done it";
}

TEST_F(StoredLoginTest, OneThatCannotBeRenewedStays) {
  TestHttpServer provider({http_answer("400 Bad Request", "{}")});
  for (const std::string& endpoint : {provider.url(), std::string("http://example.org/token")}) {
    // With no time left a renewal is tried, and its failure must change neither the token nor the
    // file.
    store(endpoint, 0);
    const json::Value before = stored();
    EXPECT_EQ(token(), "old");
    EXPECT_EQ(stored(), before);
  }
}

TEST_F(StoredLoginTest, NobodyWaitsLongerForANewOneThanTheyWant) {
  store("http://127.0.0.1:1", 0);
  // Held until the test ends, the lock plays a process that is stuck while renewing.
  const auto stopped = FileLock::try_lock(directory.path() / "auth.json.oidc.lock");
  EXPECT_EQ(token(std::chrono::milliseconds(20)), "old");
}

}  // namespace
}  // namespace orvane::cli

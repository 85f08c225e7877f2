/*
 * Checks which credential is chosen for a server, and which advice follows a refusal. The first
 * test fills a temporary data directory with keys and runs a table of servers, senders, settings
 * and environments through credential_for; the second goes through the kinds of credential.
 */
#include "cli/server/credentials.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_directory.h"

namespace orvane::cli {
namespace {

TEST(CredentialsTest, EachBelongsToOneServer) {
  const TestDirectory directory;
  const auto with = [&](auto change) {
    Config config;
    config.data_dir = directory.path();
    config.bind = "127.0.0.1:5000";
    config.auth.stored_token = "own";
    change(config);
    return config;
  };
  const Config usual = with([](Config&) {});
  // The directory holds no database, so the stored token passes for that of the server in
  // stored_server_url.
  const Config client = with([](Config& config) { config.stored_server_url = "https://team.example"; });
  // The same, but the token file lies within the data directory: the token is kept for a server
  // here and must not go to the team's.
  const Config client_after_init = with([&](Config& config) {
    config.stored_server_url = "https://team.example";
    config.auth.bearer_token_file = directory.path() / "auth-tokens/default";
  });
  // Keys are filed by address: the one for "/a" answers for "/a/mcp", but not for "/b" on the same
  // host. An agent at localhost:5000 gets the own token, since its key is filed under 127.0.0.1.
  keep_key(directory.path(), "https://team.example/a", "key a");
  keep_key(directory.path(), "http://localhost:6000", "key of a tunnel");
  keep_key(directory.path(), "http://127.0.0.1:5000", "key of an agent");
  // Trimmed, this is an empty key: the expected token is empty too.
  files::replace(key_path(directory.path(), "https://blank.example"), "\n");

  using enum Sender;
  // `both` limits the named token to one server. Others get what is kept for them, or nothing.
  const ProcessEnv nothing{{}}, token{{"ORVANE_AUTH_TOKEN", "named"}},
      both{{"ORVANE_AUTH_TOKEN", "named"}, {"ORVANE_SERVER_URL", "https://team.example/mcp"}};
  const struct {
    const char* server;
    Sender sender;
    const Config& config;
    const ProcessEnv& env;
    const char* expected;
  } cases[] = {
      {"http://127.0.0.1:5000", person, usual, nothing, "own"},
      {"http://localhost:5000/mcp", person, usual, nothing, "own"},
      {"http://127.0.0.1:5000/mcp?profile=core", agent, usual, nothing, "key of an agent"},
      {"http://localhost:5000", agent, usual, nothing, "own"},
      {"http://127.0.0.1:5001", person, usual, nothing, ""},
      {"http://10.0.0.5:5000", person, usual, nothing, ""},
      {"http://localhost:6000/", person, usual, nothing, "key of a tunnel"},
      {"https://ana:pw@TEAM.example/a/mcp", agent, usual, nothing, "key a"},
      {"https://team.example/b", agent, usual, nothing, ""},
      {"https://blank.example", agent, usual, nothing, ""},
      {"https://other.example", agent, usual, token, "named"},
      {"https://team.example", agent, usual, both, "named"},
      {"https://other.example", agent, usual, both, ""},
      {"http://127.0.0.1:5000", person, usual, both, "own"},
      {"https://team.example", person, client, nothing, "own"},
      {"https://team.example", person, client_after_init, nothing, ""},
      {"not a URL", person, usual, nothing, ""},
  };
  // The message names the row that failed, with 0 for a person and 1 for an agent.
  for (const auto& c : cases)
    EXPECT_EQ(credential_for(c.server, c.sender, c.config, c.env).token, c.expected)
        << c.server << " " << int(c.sender);
}

TEST(CredentialsTest, ARefusalIsToldByWhatWasRefused) {
  using Kind = Credential::Kind;
  EXPECT_EQ(advice_on_refused({}), "cli-refused-nobody");
  EXPECT_EQ(advice_on_refused({Kind::key, "orv_1"}), "cli-refused-key");
  // Named or from a key file, the prefix alone makes it a key.
  EXPECT_EQ(advice_on_refused({Kind::named, "orv_1"}), "cli-refused-key");
  EXPECT_EQ(advice_on_refused({Kind::own, "1"}), "cli-refused-token");
  // By its prefix this would be a plain token; the kind wins.
  EXPECT_EQ(advice_on_refused({Kind::sign_in, "1"}), "cli-refused-sign-in");
  EXPECT_EQ(advice_on_refused({Kind::profile, "1"}), "cli-refused-profile");
}

}  // namespace
}  // namespace orvane::cli

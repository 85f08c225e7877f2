/*
 * Runs both startup checks against settings built in the test and, for the accounts, a migrated
 * in-memory database. An exception is cut down to its first clause, so that the tests compare
 * short texts. In the two database tests each step works on what the earlier ones left there,
 * above all the bound pepper and the created root, so their order matters.
 */
#include "auth/startup_checks.h"

#include <gtest/gtest.h>

#include "auth/secret_hash.h"
#include "store/migrations.h"
#include "store/people/accounts.h"
#include "store/people/api_credentials.h"

namespace orvane {
namespace {

// What a check says, up to the first semicolon; empty when it lets the server start.
std::string complaint(const std::function<void()>& check) {
  try {
    check();
    return {};
  } catch (const std::exception& error) {
    const std::string text = error.what();
    // Without a semicolon find gives npos, and substr then returns the whole message.
    return text.substr(0, text.find(';'));
  }
}

TEST(StartupChecksTest, SettingsMustGiveTheProtectionThatTheyName) {
  const struct {
    std::function<void(AuthSettings&)> set;
    const char* complaint;
  } cases[] = {
      {[](auto&) {}, ""},
      {[](auto& auth) { auth.bearer_token_file = "/t"; },
       "[auth].bearer_token_file names /t, which is missing or empty"},
      {[](auto& auth) { auth.bearer_token_file = "/t", auth.bearer_token = "t"; }, ""},
      {[](auto& auth) {
         // The first entry is valid even without a prefix length, so the complaint shows that
         // parsing goes on to the second.
         auth.trusted_proxy_cidrs = {"::1", "10.0.0.0/33"};
       },
       "invalid [auth].trusted_proxy_cidrs entry 10.0.0.0/33: CIDR prefix 33 exceeds 32"},
      {[](auto& auth) { auth.actor_proxy_bearer_token = "p"; },
       "[auth].actor_proxy_bearer_token requires [auth].bearer_token so administration keeps a "
       "distinct root credential"},
      {[](auto& auth) { auth.root_subject = "s"; },
       "[auth].root_issuer and [auth].root_subject must be configured together because an OIDC "
       "subject is unique only within its issuer"},
  };
  for (const auto& [set, expected] : cases) {
    AuthSettings auth;
    set(auth);
    EXPECT_EQ(complaint([&] { check_auth_settings(auth); }), expected);
  }
}

TEST(StartupChecksTest, SettingsMustFitTheAccounts) {
  db::Connection db(":memory:", db::Connection::Mode::create);
  migrations::run(db);
  const auto check = [&](std::optional<std::string> token, std::optional<std::string> pepper) {
    AuthSettings auth;
    auth.bearer_token = std::move(token);
    auth.token_pepper = std::move(pepper);
    return complaint([&] { check_auth_accounts(db, auth); });
  };
  EXPECT_EQ(check({}, {}), "");
  // A start without a pepper binds nothing, so "old" is the first pepper to be bound, and "new"
  // then replaces it.
  EXPECT_EQ(api_credentials::pepper_verifier(db), std::nullopt);
  EXPECT_EQ(check({}, "old"), "");
  EXPECT_EQ(check({}, "new"), "") << "without credentials nothing hangs on the old pepper";

  const Uuid user = Uuid::generate();
  db.run("INSERT INTO users (id, username, created_at) VALUES (?1, 'ann', 1)", user);
  EXPECT_EQ(check("t", "new"), "");
  EXPECT_EQ(check({}, "new"), "users exist but [auth].bearer_token is missing or blank");
  EXPECT_EQ(check("t", {}), "users exist but [auth].token_pepper is missing or blank");
  EXPECT_EQ(check({}, {}),
            "users exist but [auth].token_pepper and [auth].bearer_token are missing or blank");

  // Hashed with "new" because that is the pepper bound by now; from here on a missing or different
  // pepper is fatal.
  db.run(
      "INSERT INTO api_credentials (id, user_id, label, token_hash, created_at) "
      "VALUES (?1, ?2, 'test', ?3, 1)",
      Uuid::generate(), user, api_credentials::hash_of("ann-token", "new"));
  EXPECT_EQ(check("t", "new"), "");
  EXPECT_EQ(check("ann-token", "new"),
            "[auth].bearer_token collides with an existing API credential");
  EXPECT_EQ(check("t", {}), "api credentials exist but [auth].token_pepper is missing or blank");
  EXPECT_EQ(
      check("t", "old"),
      "[auth].token_pepper does not match the pepper that hashed the restored API credentials");
  EXPECT_EQ(api_credentials::revoke_all(db, 2), 1);
  // After the revocation no valid credential is left, so the pepper "old" is accepted and bound
  // again.
  EXPECT_EQ(check("t", "old"), "") << "what is dead hangs on no pepper";
}

TEST(StartupChecksTest, TheFirstRootHasTheConfiguredPasswordAndSomebodyStaysRoot) {
  db::Connection db(":memory:", db::Connection::Mode::create);
  migrations::run(db);
  AuthSettings auth;
  auth.root_username = "boss";
  const auto start = [&] { return complaint([&] { check_auth_accounts(db, auth); }); };
  // The first has 5 bytes, below the 12 required; the second has 20, so it isn't refused for its
  // length.
  for (const char* bad : {"short", "orv_looks-like-a-key"}) {
    auth.initial_root_password = bad;
    EXPECT_EQ(start().find("[auth].initial_root_password does not meet policy"), 0u) << bad;
  }
  // Neither failed start left a root behind, so the same database still gets its first one here.
  auth.initial_root_password = "first password";
  EXPECT_EQ(start(), "");
  const auto boss = accounts::find(db, "boss");
  EXPECT_TRUE(verify_secret("first password", boss->password_hash.value()));
  EXPECT_TRUE(boss->user.must_change_password);

  // A root has existed by now: the start succeeds, but the new setting leaves the stored hash as
  // it was.
  auth.initial_root_password = "second password";
  EXPECT_EQ(start(), "");
  EXPECT_EQ(accounts::find(db, "boss")->password_hash, boss->password_hash);

  // The initial password is still set, yet it makes no second root. With the existing one disabled
  // and no token configured, the start fails until the recovery token is set.
  db.run("UPDATE users SET disabled_at = 1");
  EXPECT_EQ(start(), "human authentication is enabled but no recoverable root user exists");
  auth.recovery_token = "a long secret from the machine itself";
  EXPECT_EQ(start(), "");
}

}  // namespace
}  // namespace orvane

/*
 * Tests how a request's headers decide its caller, using a real store in a temporary directory.
 * The fixture prepares a server with root's token, a proxy's token and one account with an API
 * credential; a small protected route then answers with the caller it was given. Further tests
 * cover who owns earlier sessions once a second person appears, who may leave out webhooks, and
 * what happens while the database is busy or closed.
 */
#include "auth/auth_state.h"

#include <fmt/ranges.h>
#include <gtest/gtest.h>

#include "base/test_directory.h"
#include "store/people/ownership.h"
#include "store/projects/projects.h"
#include "store/projects/workspaces.h"
#include "store/sessions/sessions.h"

namespace orvane {
namespace {

using Headers = std::vector<std::pair<const char*, const char*>>;

struct AuthStateTest : testing::Test {
  // Has to come before the store, which lies in it: members are destroyed in reverse, so the store
  // goes first.
  TestDirectory directory;
  Store store{directory.path()};
  AuthSettings settings;

  AuthStateTest() {
    settings.bearer_token = "root-token";
    settings.root_username = "boss";
    settings.actor_proxy_bearer_token = "proxy-token";
    settings.token_pepper = "pepper";
    // Ann's role is root on purpose, and the cases below still expect the level user. Her token is
    // hashed with the same pepper as in the settings, or it would not be found.
    store.write("prepare", [](db::Connection& db) {
      const Uuid user = Uuid::generate();
      db.run("INSERT INTO users (id, username, role, created_at) VALUES (?1, 'ann', 'root', 1)",
             user);
      db.run(
          "INSERT INTO api_credentials (id, user_id, label, token_hash, created_at) "
          "VALUES (?1, ?2, 'test', ?3, 1)",
          Uuid::generate(), user, api_credentials::hash_of("ann-token", "pepper"));
    });
  }

  // How a handler sees the caller, or the answer that comes in its place.
  static std::string ask(AuthState& auth, const Headers& headers) {
    http::Router routes;
    routes.get("/", [](const http::Request& request) {
      const Caller& caller = caller_of(request);
      return http::Response::text(fmt::format("{} {}{} in {}", record::name(caller.level),
                                              caller.actor.identity_key().value_or("nobody"),
                                              caller.user_id ? " with account" : "",
                                              caller.actor.session_id.value_or("none")));
    });
    // Takes the default, programs, so no browser session is looked for.
    const http::Router router = protect(std::move(routes), auth);
    http::Request request{.method = "GET", .path = "/"};
    for (const auto& [name, value] : headers) request.headers.add(name, value);
    // Calls the handler directly, without a server. Only the body comes back: the line of the
    // handler above, or the text of a refusal.
    return (*router.match(request).handler)(request).body;
  }
};

TEST_F(AuthStateTest, TheCredentialDecidesWhoCalls) {
  constexpr const char* refused = "auth required\n";
  // The refusals are written out with the newline that the layer adds to the error's text.
  constexpr const char* ambiguous =
      "ambiguous X-Memory-Actor-* header: the proxy must replace client-supplied actor headers, "
      "not append to them\n";
  constexpr const char* half =
      "trusted proxy must assert X-Memory-Actor-Issuer and X-Memory-Actor-Sub together\n";
  constexpr const char* none =
      "trusted proxy must assert X-Memory-Actor-User or both X-Memory-Actor-Issuer and "
      "X-Memory-Actor-Sub, as text in UTF-8\n";
  constexpr std::pair<const char*, const char*> proxy{"authorization", "Bearer proxy-token"};
  // In these cases "Boss" is an ordinary user, since only the exact identity user:boss is root.
  // With an issuer and a subject even "boss" is not root, because the identity is then the pair
  // and the name no longer counts.
  const struct {
    Headers headers;
    const char* answer;
  } cases[] = {
      {{}, refused},
      {{{"Authorization", "Bearer root-token"}}, "root user:boss in none"},
      {{{"authorization", " bEARER\t  root-token "}}, "root user:boss in none"},
      {{{"authorization", "Basic x"}, {"authorization", "Bearer root-token"}},
       "root user:boss in none"},
      {{{"authorization", "Bearer \xC3\xA9"}, {"authorization", "Bearer root-token"}},
       "root user:boss in none"},
      {{{"authorization", "Bearer root-token"}, {"authorization", "Bearer root-token"}}, refused},
      {{{"authorization", "Bearer root-tokenx"}}, refused},
      {{{"authorization", "Bearer"}}, refused},
      {{{"authorization", "Basic root-token"}}, refused},
      {{{"authorization", "root-token"}}, refused},

      // What clients say of themselves is taken, but not for whom they work.
      {{{"authorization", "Bearer ann-token"},
        {"x-memory-actor-user", "bob"},
        {"x-memory-actor-session-id", "s1"}},
       "user user:ann with account in s1"},

      {{proxy, {"x-memory-actor-user", " bob "}, {"x-memory-actor-session-id", "s1"}},
       "user user:bob in s1"},
      {{proxy, {"x-memory-actor-user", "ANN"}}, "user user:ann with account in none"},
      {{proxy, {"x-memory-actor-user", "łąka"}}, "user user:Łąka with account in none"},
      {{proxy, {"x-memory-actor-user", "Gone"}}, refused},
      {{proxy, {"x-memory-actor-user", "boss"}}, "root user:boss in none"},
      {{proxy, {"x-memory-actor-user", "Boss"}}, "user user:Boss in none"},
      {{proxy,
        {"x-memory-actor-user", "boss"},
        {"x-memory-actor-issuer", "i"},
        {"x-memory-actor-sub", "s"}},
       "user oidc:1:is in none"},
      {{proxy, {"x-memory-actor-user", "bob"}, {"X-Memory-Actor-User", "bob"}}, ambiguous},
      {{proxy, {"x-memory-actor-user", "bob"}, {"x-memory-actor-agent", "a, b"}}, ambiguous},
      {{proxy,
        {"x-memory-actor-user", "bob"},
        {"x-memory-actor-issuer", "i"},
        {"x-memory-actor-sub", " "}},
       half},
      {{proxy, {"x-memory-actor-user", "b\xF6"}}, none},
      {{proxy}, none},
      {{proxy, {"x-memory-actor-user", "bob"}, {"sec-fetch-site", "cross-site"}},
       "request of another site refused\n"},
  };
  // The account's own spelling wins: "łąka" comes out as "Łąka", which needs more than ASCII case
  // rules. "Gone" meets the disabled account "gone" and is kept out.
  store.write("add people", [](db::Connection& db) {
    db.run("INSERT INTO users (id, username, created_at, disabled_at) VALUES (?1, 'Łąka', 1, NULL), (?2, 'gone', 1, 1)",
           Uuid::generate(), Uuid::generate());
  });
  AuthState auth(settings, store);
  for (const auto& [headers, answer] : cases)
    EXPECT_EQ(ask(auth, headers), answer) << testing::PrintToString(headers);

  // That is what root is called here, and owns.
  settings.root_username.reset();
  AuthState unnamed(settings, store);
  // Position 0 means that the answer begins with this text. Unnamed, root goes by the name "root",
  // and a proxy may not claim it.
  EXPECT_EQ(ask(unnamed, {proxy, {"x-memory-actor-user", "root"}}).find("the proxy must not assert"), 0);
}

TEST_F(AuthStateTest, AnOpenServerTakesEverybodyButWebPages) {
  // Empty settings hold neither a pepper nor a proxy's token, so Ann's credential is not looked up
  // and the user "bob" is not believed.
  AuthState open(AuthSettings{}, store);
  EXPECT_EQ(ask(open, {{"authorization", "Bearer ann-token"}, {"x-memory-actor-user", "bob"}}),
            "anonymous nobody in none");
  // Letting everybody in must not let in the pages of other sites, which a browser would ask for
  // on its user's behalf.
  EXPECT_EQ(ask(open, {{"sec-fetch-site", "cross-site"}}), "browser request refused\n");
}

TEST_F(AuthStateTest, WhatWasBeforeTheSecondPersonIsNotForThem) {
  const auto owners = [&] {
    // A session without an owner shows as "nobody", which sets it apart from one of root.
    return store.read([](db::Connection& db) {
      return db.all<std::string>("SELECT COALESCE(actor_user, 'nobody') FROM sessions");
    });
  };
  store.write("work alone", [](db::Connection& db) {
    // Ann has to go first, or people would be told apart from the start.
    db.run("DELETE FROM users");
    const Uuid workspace = workspaces::get_or_create(db, "default");
    const Scope api{workspace, projects::create(db, workspace, {.name = "api"}, AccessMode::open)};
    sessions::begin(db, {.id = Uuid::generate(), .scope = api});
  });
  // A proxy's token alone would count as telling people apart. Without it, only the accounts
  // decide.
  settings.actor_proxy_bearer_token.reset();
  AuthState auth(settings, store);
  // While root is alone the question gives nothing away, and the session keeps no owner.
  EXPECT_FALSE(auth.distinguishes_operators());
  EXPECT_EQ(owners(), std::vector<std::string>{"nobody"});
  store.write("add ben", [](db::Connection& db) {
    db.run("INSERT INTO users (id, username, created_at) VALUES (?1, 'ben', 0)", Uuid::generate());
  });
  // Most configurations give root no name. It is somebody all the same, also when it gets one later.
  settings.root_username.reset();
  AuthState unnamed(settings, store);
  // This request is the first question after Ben came. Answering it hands the session to root
  // before the caller is attached.
  EXPECT_EQ(ask(unnamed, {{"authorization", "Bearer root-token"}}), "root user:root in none");
  EXPECT_EQ(owners(), std::vector<std::string>{"user:root"});
  // Versions before this one took what unnamed roots did later for nobody's.
  store.write("work on", [](db::Connection& db) {
    const auto scope = db.value<Uuid>("SELECT project_id FROM sessions");
    // Begun without an owner, to stand for such later work of an unnamed root.
    sessions::begin(db, {.id = Uuid::generate(), .scope = {db.value<Uuid>("SELECT id FROM workspaces"), scope}});
  });
  // This object was last told that root is alone, so it has not given the past away yet. It does
  // so now under its own name: the unowned session and that of user:root both go to user:boss.
  EXPECT_TRUE(auth.distinguishes_operators());
  EXPECT_EQ(owners(), (std::vector<std::string>{"user:boss", "user:boss"}));
}

TEST_F(AuthStateTest, WhatRootDidStaysRootsUnderEachName) {
  const auto owner_after = [&](std::string_view root) {
    return store.write("start", [&](db::Connection& db) {
      // Stands for a start of the server under another name of root; the one session then shows
      // whether it followed.
      follow_root(db, root);
      return db.value<std::string>("SELECT actor_user FROM sessions");
    });
  };
  store.write("work", [](db::Connection& db) {
    // Root has to be known as Anna before her session is there, or there is no earlier name to
    // follow from.
    follow_root(db, "user:anna");
    db.run("INSERT INTO users (id, username, created_at) VALUES (?1, 'ben', 0)", Uuid::generate());
    const Uuid workspace = workspaces::get_or_create(db, "default");
    const Scope api{workspace, projects::create(db, workspace, {.name = "api"}, AccessMode::open)};
    sessions::begin(db, {.id = Uuid::generate(), .scope = api, .owner = "user:anna"});
  });
  // No account bears the old or the new name, so this is the same root renamed, and its session
  // moves along.
  EXPECT_EQ(owner_after("oidc:1:is"), "oidc:1:is");
  EXPECT_EQ(owner_after("user:ben"), "oidc:1:is") << "that is somebody else";
  // The detour by Ben's name has not broken the trail: the session goes from oidc:1:is straight to
  // chief.
  EXPECT_EQ(owner_after("user:chief"), "user:chief");
}

TEST_F(AuthStateTest, OnlyWhoOperatesTheServerLeavesOutWebhooks) {
  AuthState auth(settings, store);
  AuthState open(AuthSettings{}, store);  // with accounts, but no token: nobody is known
  // Like ask, but the route answers with the webhooks left out, joined by "|".
  const auto skipped = [](AuthState& auth, const char* token) {
    http::Router routes;
    routes.get("/", [](const http::Request& request) {
      return http::Response::text(fmt::format("{}", fmt::join(caller_of(request).skipped_webhooks, "|")));
    });
    const http::Router router = protect(std::move(routes), auth);
    http::Request request{.method = "GET", .path = "/"};
    request.headers.add("authorization", token);
    // Blanks around names and empty entries are there to be dropped, while the blank inside "audit
    // log" has to stay.
    request.headers.add("x-memory-skip-admission-chain", " guard,, audit log ,");
    return (*router.match(request).handler)(request).body;
  };
  EXPECT_EQ(skipped(auth, "Bearer root-token"), "guard|audit log");
  // Ann is let in all the same; only her list is emptied.
  EXPECT_EQ(skipped(auth, "Bearer ann-token"), "");
  EXPECT_EQ(skipped(open, ""), "");
  // With the last account gone nobody is told apart, so an anonymous caller counts as operator.
  // The same object notices this, because it asks the database anew.
  store.write("remove accounts", [](db::Connection& db) {
    db.run("DELETE FROM api_credentials");
    db.run("DELETE FROM users");
  });
  EXPECT_EQ(skipped(open, ""), "guard|audit log");
}

TEST_F(AuthStateTest, UsesAreNotedBesideTheRequest) {
  // Optional, so that the test can destroy it before it looks at the results.
  std::optional<AuthState> auth(std::in_place, settings, store);
  // The request is made and joined while this write still occupies the writer. If it waited for
  // its own note to be written, the test would hang here.
  store.write("hold up the writer", [&](db::Connection&) {
    std::thread([&] {
      EXPECT_NE(ask(*auth, {{"authorization", "Bearer ann-token"}}), "auth required\n");
    }).join();
  });
  // The note was still waiting when the request returned. Destroying the object ends its worker,
  // and the test counts on the note being written by then.
  auth.reset();
  EXPECT_TRUE(store.read([](db::Connection& db) {
    // There is one credential and one user, so the two tables joined without a condition give a
    // single row.
    return db.value<bool>(
        "SELECT last_used_at > 0 AND last_seen_at > 0 FROM api_credentials, users");
  }));
}

TEST_F(AuthStateTest, ABrokenDatabaseOpensNoDoor) {
  AuthState auth(settings, store);
  // Closed only after the constructor has run, since that reads the store.
  store.close(std::chrono::seconds(5));
  EXPECT_EQ(ask(auth, {{"authorization", "Bearer ann-token"}}), "auth required\n");
  // Root's token is compared with the settings alone. The proxy's token there already says that
  // people are told apart, and giving root the past may fail without keeping it out.
  EXPECT_EQ(ask(auth, {{"authorization", "Bearer root-token"}}), "root user:boss in none");
}

}  // namespace
}  // namespace orvane

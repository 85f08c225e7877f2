/*
 * Tests accounts together with users, visitors and web sessions against a real database. Time is
 * the fixture's own field, so expiry is tested by passing or setting another time instead of
 * waiting. Several tests read an account, change it behind that copy and then check that acting on
 * the old copy fails.
 */
#include "store/people/accounts.h"

#include "store/people/visitors.h"
#include "store/sessions/sessions.h"
#include "store/test_database.h"

namespace orvane::accounts {
namespace {

using web_sessions::Tokens;

struct AccountsTest : DatabaseTest {
  Micros now = 1'000'000 * micros_per_second;

  // Reads the account back through find, so the result carries the password hash that sign_in and
  // change_password compare.
  Account add(const char* name, users::Role role = users::Role::user) {
    users::create(db, {.username = name, .role = role, .password_hash = "hash"}, now);
    return *find(db, name);
  }
  // Gives the conflict's message, or "none" when the change goes through. Other exceptions pass on
  // and fail the test.
  std::string refusal(const std::function<void()>& change) {
    try {
      change();
      return "none";
    } catch (const users::Conflict& conflict) {
      return conflict.what();
    }
  }
  bool is_signed_in(const Tokens& tokens) {
    return web_sessions::find(db, tokens.session, now).has_value();
  }
};

TEST_F(AccountsTest, WhatAVisitorDidGoesToTheirAccountAndToNoLaterOneOfNearlyTheName) {
  visitors::note(db, "user:Zoe");
  const Uuid session = Uuid::generate();
  sessions::begin(db, {.id = session, .scope = add_project("default", {.name = "shop"}), .owner = "user:Zoe"});
  // The first account, zoe, takes over the session of user:Zoe. The later two, even the one
  // spelled exactly like the visitor, must leave it where it is.
  for (const char* name : {"zoe", "ZOE", "Zoe"}) {
    add(name);
    EXPECT_EQ(db.one<std::string>("SELECT actor_user FROM sessions WHERE id = ?1", session), "user:zoe") << name;
    EXPECT_EQ(visitors::identity_of(db, visitor_id("user:Zoe")), "user:zoe") << name << ": files name them by it";
  }
}

TEST_F(AccountsTest, NamesAndAddressesBelongToOnePerson) {
  users::create(db, {.username = "ann", .email = "ann@example.org"}, now);
  // Usernames that differ only in case are separate accounts, while the email checks below ignore
  // case.
  const users::User ben = users::create(db, {.username = "Ann"}, now);
  EXPECT_EQ(refusal([&] { users::create(db, {.username = "ann"}, now); }),
            "username already taken");
  EXPECT_EQ(
      refusal([&] { users::create(db, {.username = "eve", .email = "ANN@example.org"}, now); }),
      "email already in use");
  EXPECT_EQ(refusal([&] {
              users::change(db, ben.id, {.email = {true, "Ann@example.org"}});
            }),
            "email already in use");

  users::change(db, ben.id, {.name = {true, "Ben"}, .email = {true, "ben@example.org"}});
  // A change with true and no value clears the field. The name isn't mentioned, so it must still
  // be Ben afterwards.
  users::change(db, ben.id, {.email = {true, std::nullopt}, .role = users::Role::root});
  const auto changed = users::get(db, ben.id);
  EXPECT_EQ(changed->name, "Ben");
  EXPECT_EQ(changed->email, std::nullopt);
  EXPECT_EQ(changed->role, users::Role::root);
}

TEST_F(AccountsTest, OneRootThatCanSignInAlwaysStays) {
  const Uuid boss = add("boss", users::Role::root).user.id,
             chief = add("chief", users::Role::root).user.id;
  // A root without a password can't sign in, so it doesn't count as one that could stay behind.
  const Uuid locked =
      users::create(db, {.username = "no-password", .role = users::Role::root}, now).id;
  constexpr const char* last = "cannot demote or disable the last recoverable root";
  // Allowed because chief remains. From here on chief is the only usable root, and neither
  // demoting nor disabling it may work.
  users::change(db, boss, {.role = users::Role::user});
  EXPECT_EQ(refusal([&] { users::change(db, chief, {.role = users::Role::user}); }), last);
  EXPECT_EQ(refusal([&] { disable(db, chief, now); }), last);
  // Neither call throws, since taking away a root that couldn't sign in leaves the number of
  // usable ones unchanged.
  disable(db, locked, now);
  users::change(db, locked, {.role = users::Role::user});
}

TEST_F(AccountsTest, ASignInCountsOnlyForTheAccountThatWasRead) {
  const std::pair<const char*, std::function<void(const Uuid&)>> changes[] = {
      {"nothing", [](const Uuid&) {}},
      {"password", [&](const Uuid& user) { reset_password(db, user, "new hash", now); }},
      {"role", [&](const Uuid& user) { users::change(db, user, {.role = users::Role::root}); }},
      {"disabled", [&](const Uuid& user) { disable(db, user, now); }},
  };
  // Each case gets its own account, named after the change, which is applied between reading the
  // account and signing in. Only the untouched one may get a session.
  for (const auto& [change, apply] : changes) {
    const Account read = add(change);
    apply(read.user.id);
    EXPECT_EQ(sign_in(db, read, Tokens::generate(), now).has_value(),
              change == std::string_view("nothing"))
        << change;
  }
}

TEST_F(AccountsTest, SessionsEndAfterAWeekOrWhenTheAccountChanges) {
  const Account ann = add("ann");
  const auto sign_in_again = [&] {
    const Tokens tokens = Tokens::generate();
    EXPECT_TRUE(sign_in(db, *find(db, "ann"), tokens, now));
    return tokens;
  };
  const Tokens here = sign_in_again(), there = sign_in_again();
  const auto session = web_sessions::find(db, here.session, now);
  EXPECT_EQ(session->user.username, "ann");
  EXPECT_EQ(session->csrf_hash, digest::sha256(here.csrf));
  EXPECT_EQ(session->expires_at, now + 7 * micros_per_day);
  // The expiry itself is already too late: a session is valid strictly before expires_at.
  EXPECT_FALSE(web_sessions::find(db, here.session, session->expires_at));

  const Tokens renewed = Tokens::generate();
  // The copy of ann from the start still works, because signing in changes nothing that
  // change_password compares.
  EXPECT_TRUE(change_password(db, ann, "new hash", *session, renewed, now));
  EXPECT_TRUE(is_signed_in(renewed));
  EXPECT_FALSE(is_signed_in(here));
  EXPECT_FALSE(is_signed_in(there));
  // An ended session no longer signs anybody in, but it can still be traced to its user for a
  // while.
  EXPECT_EQ(web_sessions::user_of(db, there.session), ann.user.id);

  // With its session revoked, the next change gets past the hash check, as the account is freshly
  // read, and fails at the renewal. The transaction gives the rollback something to undo, so
  // "newer hash" must not remain.
  web_sessions::revoke(db, renewed.session, now);
  db.transaction("BEGIN", [&] {
    EXPECT_FALSE(
        change_password(db, *find(db, "ann"), "newer hash", *session, Tokens::generate(), now));
  });
  EXPECT_EQ(find(db, "ann")->password_hash, "new hash");

  const Tokens last = sign_in_again();
  disable(db, ann.user.id, now);
  // Enabling the account again must not revive the session that disabling ended.
  enable(db, ann.user.id);
  EXPECT_FALSE(is_signed_in(last));

  // Goes past both the seven days of a session and the time for which ended ones are remembered.
  // After the next sign-in the old session must be gone altogether.
  now += web_sessions::remembered_for + 8 * micros_per_day;
  sign_in_again();
  EXPECT_EQ(web_sessions::user_of(db, there.session), std::nullopt);
}

TEST_F(AccountsTest, TheFirstRootComesOnceAndCanBeRecovered) {
  EXPECT_FALSE(people_sign_in(db));
  const Account ann = add("ann");
  users::change(db, ann.user.id, {.name = {true, "Ann"}});
  // Starts from a disabled account with a name, to show that becoming root enables it and keeps
  // its id and name.
  disable(db, ann.user.id, now);
  create_first_root(db, {.username = "ann", .password_hash = "first"}, now);
  const auto root = find(db, "ann");
  EXPECT_EQ(root->user.id, ann.user.id);
  EXPECT_EQ(root->user.role, users::Role::root);
  EXPECT_EQ(root->user.name, "Ann");
  EXPECT_FALSE(root->user.disabled_at);
  EXPECT_TRUE(root->user.must_change_password);
  // Refused for another username too, since the check is on the installation and not on the
  // account.
  EXPECT_EQ(refusal([&] { create_first_root(db, {.username = "eve", .password_hash = "x"}, now); }),
            "bootstrap already completed");

  const Tokens tokens = Tokens::generate();
  sign_in(db, *root, tokens, now);
  recover_root(db, {.username = "ann", .password_hash = "own"}, now);
  EXPECT_FALSE(is_signed_in(tokens));
  EXPECT_FALSE(find(db, "ann")->user.must_change_password);
  // No account has this name, so recovery creates one. Together with ann that makes two usable
  // roots.
  recover_root(db, {.username = "boss", .password_hash = "own"}, now);
  EXPECT_EQ(users::count_usable_roots(db), 2);
}

}  // namespace
}  // namespace orvane::accounts

/*
 * Checks how a page's owner is worked out from its path, its frontmatter, the session's row and
 * the owner of the version before, and who may then see the page. The fixture starts one session
 * of Anna's and one without an owner; the last test moves root_owner on between its expectations,
 * so their order matters.
 */
#include "store/people/page_owner.h"

#include "store/sessions/sessions.h"
#include "store/test_database.h"

namespace orvane {
namespace {

struct PageOwnerTest : DatabaseTest {
  // Must stay above the sessions: members are initialised in the order of declaration, and begin
  // reads shop.
  const Scope shop = add_project("default", {.name = "shop"});
  const Uuid annas = begin("user:anna"), nobodys = begin({});

  Uuid begin(std::optional<std::string> owner) {
    const Uuid id = Uuid::generate();
    sessions::begin(db, {.id = id, .scope = shop, .owner = std::move(owner)});
    return id;
  }
  std::string owner(std::string_view path, const json::Value& frontmatter = {},
                    const std::optional<std::string>& before = {}) {
    // Null becomes "all", so that a page for everybody can be told from "", a page whose owner is
    // unknown.
    return page_owner(db, path, frontmatter, before).value_or("all");
  }
};

TEST_F(PageOwnerTest, IsWhoseSessionOrSlotItIsWhereverItLies) {
  const std::string anna = annas.text(), nobody = nobodys.text(), unknown = Uuid::generate().text();
  EXPECT_EQ(owner("notes/a.md", {{"session_id", anna}}), "all") << "it cites the session";
  EXPECT_EQ(owner("sessions/how-we-meet.md"), "all");
  for (const std::string& path : {"sessions/" + anna + ".md", "sessions/2026/" + anna + ".md", "sessions/Copy of " + anna + ".md"})
    EXPECT_EQ(owner(path), "user:anna") << path;
  EXPECT_EQ(owner("sessions/monday.md", {{"session_id", anna}}), "user:anna");
  EXPECT_EQ(owner("archive/monday.md", {{"session_id", anna}, {"type", "Session Summary"}}), "user:anna") << "a copy";
  EXPECT_EQ(owner("sessions/" + nobody + ".md"), "");
  EXPECT_EQ(owner("sessions/" + unknown + ".md"), "");
  // The session has no row, so the username under last_modified_by decides.
  EXPECT_EQ(owner("sessions/" + unknown + ".md", {{"last_modified_by", {{"username", "ben"}}}}), "user:ben");
  EXPECT_EQ(owner("recovered/_slots/u-anna/focus.md"), "_slots/u-anna/");
  // Neither a slot nor an owner in the frontmatter: the earlier owner stands before any session is
  // looked for.
  EXPECT_EQ(owner("notes/moved.md", {}, "user:anna"), "user:anna");
}

TEST_F(PageOwnerTest, TheFileKnowsItOnAnotherMachine) {
  const Uuid ben = add_user("ben");
  const auto named = [](const Uuid& person) { return json::Value{{"owner", person.text()}}; };
  EXPECT_EQ(owner("notes/a.md", named(ben)), "user:ben");
  EXPECT_EQ(owner("notes/a.md", {{"owner", "ben"}}), "all") << "people's own word";
  // It parses as an id but fits no key that is known here, which gives "" and not null.
  EXPECT_EQ(owner("notes/a.md", named(Uuid::generate())), "") << "somebody of another server";
  // Who has no account has an id that follows from the name.
  const auto anna = id_of_owner(db, "user:anna");
  EXPECT_EQ(owner("sessions/" + annas.text() + ".md", named(*anna)), "user:anna");
  EXPECT_EQ(id_of_owner(db, "user:ben"), ben);
  for (const char* none : {"", "_slots/u-anna/"}) EXPECT_FALSE(id_of_owner(db, none)) << none;
}

TEST_F(PageOwnerTest, WhatNobodyIsKnownToOwnIsRootsAsSoonAsThereAreOthers) {
  const auto sees = [&](std::string_view owner, const char* reader) {
    return sees_pages_of(db, std::string(owner), {.sessions = {.owner = reader}});
  };
  // Names root without setting owns_the_rest, so "" is still open to Ben. give_rest_to sets it,
  // and from then on "" is for root's key alone.
  follow_root(db, "user:root");
  EXPECT_TRUE(sees("", "user:ben"));
  give_rest_to(db, "user:root");
  EXPECT_TRUE(sees("", "user:root"));
  EXPECT_FALSE(sees("", "user:ben"));
  EXPECT_FALSE(sees("user:anna", "user:root"));
  EXPECT_TRUE(sees("user:anna", "user:anna"));
  EXPECT_TRUE(sees_pages_of(db, {}, {}));
}

}  // namespace
}  // namespace orvane

/*
 * Checks what a cancel without an id takes back: the ownerless messages at first, then those of
 * the named user once give_rest_to has handed the ownerless ones to user:root. The project shop is
 * sender and recipient at once.
 */
#include "store/sessions/messages.h"

#include "store/people/ownership.h"
#include "store/test_database.h"

namespace orvane::messages {
namespace {

struct MessagesTest : DatabaseTest {
  const Scope shop = add_project("default", {.name = "shop"});

  Uuid send(std::optional<std::string> owner) {
    return messages::send(db, {.from = shop, .owner = std::move(owner), .to = shop, .body = "Keep the backup"}, 1);
  }
};

TEST_F(MessagesTest, WhoeverGivesUpOnAllTakesBackTheirOwn) {
  follow_root(db, "user:root");
  send({});
  EXPECT_EQ(cancel(db, shop, {}, {}, 2), 1u) << "who works alone has no name";

  const Uuid operators = send({}), annas = send("user:anna");
  give_rest_to(db, "user:root");
  EXPECT_EQ(cancel(db, shop, {}, "user:ben", 3), 0u);
  EXPECT_EQ(cancel(db, shop, {}, "user:root", 3), 1u);
  // The line before has cancelled this one, so even its id finds nothing pending.
  EXPECT_EQ(cancel(db, shop, operators, "user:root", 3), 0u);
  EXPECT_EQ(cancel(db, shop, annas, "user:ben", 3), 1u) << "one that somebody has looked at";
}

}  // namespace
}  // namespace orvane::messages

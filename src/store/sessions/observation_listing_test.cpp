/*
 * Runs the listing against a real test database: order, limit, kinds and totals in the first test,
 * words in the second. The fixture has one session in project api; rows in project web or in
 * another session are there to be left out.
 */
#include "store/sessions/observation_listing.h"

#include <gmock/gmock.h>

#include "store/test_database.h"

namespace orvane {
namespace {

using observations::Order;
using testing::ElementsAre;

struct ObservationListingTest : DatabaseTest {
  const Scope api = add_project("default", {.name = "api"});
  const Scope web = add_project("default", {.name = "web"});
  const Uuid session = add_session(api);
  // Goes up by one with each add, so the order in time is the order of the calls.
  Micros now = 0;

  // Without `at` and `of` the row goes to api and to the fixture's session.
  void add(HookEvent kind, std::string title, std::string body = "", std::optional<Scope> at = {},
           std::optional<Uuid> of = {}) {
    observations::insert(db,
                         {.session = of.value_or(session),
                          .scope = at.value_or(api),
                          .kind = kind,
                          .title = std::move(title),
                          .body = std::move(body)},
                         ++now);
  }
  observations::Page list(const observations::Query& query) {
    return observations::list(db, {session, api}, query, stopwords({}));
  }
  std::vector<std::string> titles(const observations::Query& query) {
    std::vector<std::string> titles;
    for (const auto& entry : list(query).entries) titles.push_back(entry.title);
    return titles;
  }
};

TEST_F(ObservationListingTest, ASessionIsReadPageByPage) {
  add(HookEvent::user_prompt, "first");
  add(HookEvent::subagent_stop, "helper");
  add(HookEvent::stop, "elsewhere", "", web);
  add(HookEvent::stop, "last");
  EXPECT_THAT(titles({}), ElementsAre("first", "helper", "last"));
  EXPECT_THAT(titles({.order = Order::newest_first, .limit = 2}), ElementsAre("last", "helper"));
  // "helper" came from subagent_stop, which is stored as 'other', and so it is found here.
  EXPECT_THAT(titles({.kinds = {HookEvent::stop, HookEvent::other}}), ElementsAre("helper", "last"));
  const observations::Page beyond = list({.limit = 2, .offset = 9});
  EXPECT_TRUE(beyond.entries.empty());
  EXPECT_EQ(beyond.total, 3u);
  // The row that was added in web: not in the total, but counted here.
  EXPECT_EQ(beyond.elsewhere, 1u);
}

TEST_F(ObservationListingTest, WordsAreLookedForInTheSessionOnly) {
  add(HookEvent::user_prompt, "one", "flush the token-cache");
  add(HookEvent::stop, "two", "done");
  add(HookEvent::stop, "three", "令牌缓存");
  add(HookEvent::stop, "other session", "cache", {}, add_session(api));
  // The hyphen parts "token-cache" into words. "other session" has the word too, but belongs to
  // another session.
  EXPECT_THAT(titles({.text = "cache"}), ElementsAre("one"));
  EXPECT_THAT(titles({.text = "缓存"}), ElementsAre("three"));
  EXPECT_THAT(titles({.text = "cache 缓存"}), ElementsAre("one", "three"));
  // The one row with that word is a prompt, so both filters together leave nothing.
  EXPECT_EQ(list({.kinds = {HookEvent::stop}, .text = "cache"}).total, 0u);
  for (const char* nothing : {"", " "}) EXPECT_EQ(titles({.text = nothing}).size(), 3u);
}

}  // namespace
}  // namespace orvane

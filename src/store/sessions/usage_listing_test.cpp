/*
 * Checks the listing against a few calls whose sizes and times are chosen so that filters and
 * orders give different results. The first test builds up state: what it expects before the fifth
 * call holds only while there are four.
 */
#include "store/sessions/usage_listing.h"

#include <gmock/gmock.h>

#include "store/test_database.h"

namespace orvane::usage {
namespace {

using testing::ElementsAre;

struct UsageListingTest : DatabaseTest {
  const Scope project = add_project("work", {.name = "api"});
  const Uuid session = add_session(project);

  Report reported(const Filter& filter, const OwnerVisibility& viewer = {.sees_all = true}) {
    return report(db, project, viewer, {}, filter);
  }
  std::vector<std::string> found(const Filter& filter) {
    std::vector<std::string> ids;
    for (const ListedCall& call : reported(filter).calls) ids.push_back(call.id);
    return ids;
  }
};

TEST_F(UsageListingTest, FindsCallsAndWhatStandsOutAmongThem) {
  const Tool edit{"t1", "Edit", ToolRelation::requested, false};
  // In order, the calls have 1'000, 1'001, 20'000 and 100'000 tokens and the times 5, 9, 1 and 2,
  // so size and time sort them differently.
  add_calls(db, session,
            {{.id = "a", .tokens = {.input = 1000}, .model = "opus", .turn = "1", .answered_at = 5, .tools = {edit}},
             {.id = "b", .tokens = {.input = 1000, .output = 1}, .answered_at = 9},
             {.id = "c", .tokens = {.output = 20'000}, .answered_at = 1},
             {.id = "d", .tokens = {.cache_read = 100'000}, .answered_at = 2}},
            3);
  EXPECT_THAT(found({}), ElementsAre("d", "c", "b", "a")) << "the largest first";
  EXPECT_THAT(found({.is_latest_first = true}), ElementsAre("b", "a", "d", "c"));
  // Four calls are too few for an outlier limit; c and d are found because they reach the fixed
  // limits exactly.
  EXPECT_THAT(found({.only_signals = true}), ElementsAre("d", "c"));
  EXPECT_THAT(found({.text = " OPUS "}), ElementsAre("a"));
  EXPECT_THAT(found({.model = "Not reported", .from = 5}), ElementsAre("b"));
  // d was answered at 2 and is left out, as the end of the span does not count.
  EXPECT_THAT(found({.until = 2, .offset = 0}), ElementsAre("c"));
  EXPECT_THAT(found({.tool = "Edit"}), ElementsAre("a"));
  EXPECT_THAT(found({.offset = 3}), ElementsAre("a"));

  // The fifth call brings the sum to 222'000, so the average is 44'400 and the outlier limit
  // 133'200.
  add_calls(db, session, {{.id = "e", .tokens = {.input = 99'999}}}, 3);
  const Report all = reported({.turn = "1"});
  EXPECT_EQ(all.total_calls, 5u);
  EXPECT_EQ(all.matched_tokens, 1000u);
  EXPECT_EQ(sum(all.total), 222'000u);
  EXPECT_EQ(all.calls.front().tools.front().name, "Edit");
  EXPECT_EQ(signal_of({.input = 133'201}, all), Signal::above_average);
  EXPECT_EQ(signal_of({.input = 100'000}, all), Signal::large_context);
  // Together 119'998 tokens, below the outlier limit, and each part is one short of its own.
  EXPECT_EQ(signal_of({.input = 99'999, .output = 19'999}, all), Signal::none);
  EXPECT_THAT(reported({}, {.owner = "user:ben"}).total_calls, 5u) << "of nobody";
  db.run("UPDATE sessions SET actor_user = 'user:anna'");
  EXPECT_THAT(reported({}, {.owner = "user:ben"}).total_calls, 0u);
}

TEST_F(UsageListingTest, UnknownUsageIsNoneOfAnAgentsCounts) {
  add_session(project);
  // Only one of the two sessions gets a total, so the other must count as a session but not as a
  // reporting one.
  set_total(db, session, {.input = 7, .cache_read = 3}, {}, 1);
  const auto agents = by_agent(db, project, {.sees_all = true});
  ASSERT_EQ(agents.size(), 1u);
  EXPECT_EQ(agents.front().sessions, 2u);
  EXPECT_EQ(agents.front().reporting_sessions, 1u);
  EXPECT_EQ(sum(agents.front().tokens), 10u);
}

}  // namespace
}  // namespace orvane::usage

#include "hooks/continuation.h"

#include <gmock/gmock.h>

namespace orvane::hooks {
namespace {

using workstreams::Event;
using workstreams::EventKind;

TEST(ContinuationTest, RunsWithoutWordsLeaveRoomForThoseOfOthers) {
  std::vector<Event> events(5);
  for (std::size_t i = 0; i < events.size(); ++i) {
    events[i].sequence = static_cast<std::int64_t>(i) + 1;
    events[i].kind = i == 0 ? EventKind::message : EventKind::checkpoint;
    events[i].content = i == 0 ? "Where is the cache?" : std::string(4000, 'x');
  }
  const auto told = continuation({.agent = AgentKind::codex}, events, 7000);
  ASSERT_TRUE(told);
  EXPECT_THAT(told->text, testing::HasSubstr("Where is the cache?"));
  EXPECT_THAT(told->text, testing::HasSubstr("events 1 through 5"));
  EXPECT_THAT(told->text, testing::Not(testing::HasSubstr("did not fit")));
}

}  // namespace
}  // namespace orvane::hooks

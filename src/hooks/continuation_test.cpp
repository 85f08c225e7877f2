/*
 * Checks continuation against small event lists made by hand, by looking for phrases in the text
 * that it returns for 7000 bytes of room.
 */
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
  // Only event 1 has words. Each checkpoint is longer than the third of the room that one event
  // may take, so telling three of them would use up the room before the walk got back to event 1.
  const auto told = continuation({.agent = AgentKind::codex}, events, 7000);
  ASSERT_TRUE(told);
  EXPECT_THAT(told->text, testing::HasSubstr("Where is the cache?"));
  EXPECT_THAT(told->text, testing::HasSubstr("events 1 through 5"));
  EXPECT_THAT(told->text, testing::Not(testing::HasSubstr("did not fit")));
}

TEST(ContinuationTest, TellsWhatWasSaidInItsOrderAndHowItEnded) {
  std::vector<Event> events;
  // Numbers follow the order of the calls, whatever the times say, as the two are meant to differ
  // here.
  const auto say = [&](const char* role, std::string content, std::string time) {
    Event event{};
    event.sequence = static_cast<std::int64_t>(events.size()) + 1;
    event.kind = EventKind::message;
    event.role = role;
    event.content = std::move(content);
    event.occurred_at = std::move(time);
    events.push_back(std::move(event));
  };
  say("user", "Paint it red", "2026-12-01T12:00:00Z");
  say("assistant", "It is red.", "2026-12-01T12:01:00Z");
  say("user", "Paint it blue", "2026-12-01T11:00:00Z");  // by hand, and read later
  say("assistant", "It is blue.", "2026-12-01T11:01:00Z");
  // Builds the text anew at each call, so the last check sees the event added before it.
  const auto told = [&] { return continuation({.agent = AgentKind::codex}, events, 7000)->text; };
  EXPECT_LT(told().find("It is blue."), told().find("Paint it red"));
  EXPECT_THAT(told(), testing::Not(testing::HasSubstr("not finished")));
  say("user", "Sand it", "2026-12-01T13:00:00Z");
  EXPECT_THAT(told(), testing::HasSubstr("Sand it\n\nThe last request was not finished.\n"));
}

}  // namespace
}  // namespace orvane::hooks

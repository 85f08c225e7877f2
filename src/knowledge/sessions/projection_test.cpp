/*
 * Runs project() against a test database and checks what the text shows, drops or shortens when
 * there is much room, little room or a low limit on the number of events. The tests store events
 * through add() and then project the one session in the one project that the fixture sets up. A
 * counter gives the events their times, one microsecond apart, so they must be added in the order
 * in which they are meant to have happened.
 */
#include "knowledge/sessions/projection.h"

#include <gmock/gmock.h>

#include "base/text.h"
#include "store/test_database.h"

namespace orvane::knowledge {
namespace {

using testing::HasSubstr;
using testing::Not;
using enum HookEvent;

struct ProjectionTest : DatabaseTest {
  const Scope api = add_project("default", {.name = "api"});
  const Uuid session = add_session(api);
  Micros now = 0;

  Uuid add(HookEvent kind, std::string title, std::string body = "") {
    return observations::insert(db,
                                {.session = session,
                                 .scope = api,
                                 .kind = kind,
                                 .title = std::move(title),
                                 .body = std::move(body)},
                                ++now);
  }
  // Overwrites the purpose in the options and dereferences the result unchecked, so at least one
  // event has to be added first.
  Projection projected(ProjectionOptions options) {
    options.purpose = "test";
    return *project(db, {session, api}, options);
  }
};

TEST_F(ProjectionTest, ShowsEverythingWhereThereIsRoom) {
  // Asked of project() directly: nothing is recorded yet, and projected() would dereference an
  // empty optional.
  EXPECT_FALSE(project(db, {session, api}, {.budget = 1000}));
  const Uuid id = add(user_prompt, "Why?", "Why does it fail?");
  add(stop, "stop", std::string(11, 'x'));
  // 17 is exactly the length of the first body, so a body as long as the limit still counts as
  // whole.
  const Projection all = projected({.budget = 5000, .longest_body = 17});
  EXPECT_TRUE(all.is_complete());
  EXPECT_THAT(
      all.text,
      testing::StartsWith(fmt::format(
          "\n--- observation 1/2 ---\nid: {}\nkind: user-prompt\ntitle: Why?\nimportance: 5\n"
          "created_at: 1970-01-01T00:00:00.000001Z\nbody:\nWhy does it fail?\n",
          id.text())));
  // At 10 both bodies are cut: the first has 17 characters, the second 11, of which 1 is left out.
  const Projection cut = projected({.budget = 5000, .longest_body = 10});
  EXPECT_EQ(cut.cut_bodies, 2);
  EXPECT_THAT(cut.text, HasSubstr("xxxxxxxxxx\n[observation body truncated; 1 chars omitted;"));
}

TEST_F(ProjectionTest, KeepsTheBestAndBothEnds) {
  add(session_start, "begin");
  for (int i = 0; i < 500; ++i) add(post_tool_use, "tool file: Read", "nothing");
  const Uuid decision = add(user_prompt, "Decision", "We decided to use SQLite");
  for (int i = 0; i < 500; ++i) add(post_tool_use, "tool file: Read", "nothing");
  add(session_end, "end");
  // 1 + 500 + 1 + 500 + 1 events make 1003, so keeping 3 omits 1000. The covered ids are in order
  // of time, which puts the prompt second, between the two ends.
  const Projection best = projected({.budget = 100'000, .most_events = 3});
  EXPECT_EQ(best.omitted, 1000);
  EXPECT_EQ(best.covered.size(), 3u);
  EXPECT_EQ(best.covered.at(1), decision);
  EXPECT_THAT(best.text, HasSubstr("selected 3 of 1003;"));

  // By their number they would fit, but not by their length.
  const Projection small = projected({.budget = 2000, .most_events = 100});
  EXPECT_LE(text::count_code_points(small.text), 2000u);
  EXPECT_THAT(small.text, HasSubstr("title: begin"));
  EXPECT_THAT(small.text, HasSubstr("We decided"));
  // A tiny budget has to be used up exactly, not just respected.
  EXPECT_EQ(text::count_code_points(projected({.budget = 100}).text), 100u);
}

TEST_F(ProjectionTest, SilentEventsMakeRoomForOthers) {
  add(session_start, "begin");
  add(user_prompt, "Why?", "Why?");
  add(pre_tool_use, "tool non-file: Bash", "tool_family: non-file");
  add(post_tool_use, "tool non-file: Bash", "tool_family: non-file\n---\n(No output captured)");
  add(post_tool_use, "tool non-file: Bash", "tool_family: non-file\noutcome: error");
  add(stop, "stop", "Because.");
  add(stop, "stop");
  // Four of the seven events say nothing: the start, the call before it ran, the result without
  // output and the stop without a body. The failed call counts as saying something by its outcome
  // alone.
  ProjectionOptions options{.budget = 9000, .folds_silent_events = true};
  EXPECT_EQ(projected(options).omitted, 0);
  // Seven events no longer fit, but the three that say something do. They keep their places among
  // all seven, hence 2/7, 5/7 and 6/7.
  options.most_events = 3;
  const std::string folded = projected(options).text;
  EXPECT_THAT(folded, testing::StartsWith("\n--- observation 2/7 ---\n"));
  EXPECT_THAT(folded, HasSubstr("\n--- observation 5/7 ---\n"));
  EXPECT_THAT(folded, HasSubstr("\n--- observation 6/7 ---\n"));
  EXPECT_THAT(
      folded,
      HasSubstr("[Compacted 4 empty hook envelopes before test sampling (1 post-tool-use "
                "no-output, 1 pre-tool-use, 1 empty stop, 1 empty session-start); selected 3 of 3 "
                "substantive observations (7 total); 0 substantive omitted, 0 bodies clipped;"));
}

TEST_F(ProjectionTest, BodiesMayBeLongerWhereThereIsRoom) {
  add(user_prompt, "short", std::string(150, 'a'));
  add(stop, "long", std::string(5000, 'b'));
  // The 150 characters are over the usual 100 but under 4000, so they stay whole. The 5000 are
  // over both limits and the budget, so that body alone is cut.
  const ProjectionOptions options{
      .budget = 3000, .longest_body = 100, .longest_body_with_room = 4000};
  const Projection roomy = projected(options);
  EXPECT_EQ(roomy.cut_bodies, 1);
  EXPECT_THAT(roomy.text, HasSubstr(std::string(150, 'a') + "\n"));
  EXPECT_LE(text::count_code_points(roomy.text), 3000u);
  // The lower bound checks that the cut body fills the room that is left, instead of falling back
  // to 100 characters.
  EXPECT_GT(text::count_code_points(roomy.text), 2700u);
  EXPECT_THAT(roomy.text, HasSubstr("[observation body truncated;"));
}

TEST_F(ProjectionTest, LiteralsOfWhatIsLeftOutAreKept) {
  add(session_start, "begin");
  add(post_tool_use, "tool non-file: Bash",
      "tool_family: non-file\noutcome: error\n---\nerror: no such column: nmae in db/query.sql");
  add(user_prompt, "Look", "See https://example.org/cache.");
  add(session_end, "end");
  const ProjectionOptions two{.budget = 20'000, .most_events = 2};
  EXPECT_THAT(projected(two).text, Not(HasSubstr("nmae")));
  ProjectionOptions with_literals = two;
  with_literals.keeps_literals = true;
  const Projection found = projected(with_literals);
  EXPECT_THAT(found.text, HasSubstr("\n  https://example.org/cache\n"));
  EXPECT_THAT(found.text, HasSubstr("\n  error: no such column: nmae in db/query.sql\n"));
  // Two events are shown and two only lend their literals, yet all four count as covered.
  EXPECT_EQ(found.covered.size(), 4u);
}

}  // namespace
}  // namespace orvane::knowledge

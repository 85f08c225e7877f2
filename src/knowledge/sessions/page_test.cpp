/*
 * Checks the text that rules write for a session, from stored events to the finished page. Each
 * test inserts observations through the fixture, which also moves the clock on, and then has the
 * story read and the page built again. The tests cover the whole layout, the choice of the title,
 * the remark on an unusual end, pasted text in prompts and the shortening of long lists.
 */
#include <gmock/gmock.h>

#include "core/session_page.h"
#include "knowledge/sessions/page_text.h"
#include "store/test_database.h"

namespace orvane::knowledge {
namespace {

using testing::HasSubstr;
using testing::Not;

constexpr std::string_view subagent = "You are a subagent spawned by another session.";

struct SessionPageTest : DatabaseTest {
  const Scope api = add_project("default", {.name = "api"});
  const Uuid session = add_session(api);
  Micros now = 1'740'830'400'000'000;  // 2025-03-01T12:00:00Z

  // An empty body stands for a hook that gave nothing but its title.
  void add(HookEvent kind, std::string_view title, std::string_view body = "") {
    observations::insert(db,
                         {.session = session,
                          .scope = api,
                          .kind = kind,
                          .title = std::string(title),
                          .body = std::string(body)},
                         now);
    // Events are 61 seconds apart, so the one at index n is n minutes and n seconds after the
    // start, unless a test turns the clock back.
    now += 61 * micros_per_second;
  }
  // Reads the database anew, so a test can look at the page between two events.
  PageWrite page() {
    return session_page_text(*sessions::find(db, session), session_story(db, {session, api}));
  }
};

using enum HookEvent;

TEST_F(SessionPageTest, ThePageTellsWhatHappened) {
  add(session_start, "session-start");
  add(user_prompt, "Where is the cache?");
  for (const char* tool : {"Edit", "Read", "Edit", "Bash"})
    add(post_tool_use, std::string("tool file: ") + tool, "tool_family: file\noutcome: success");
  add(post_tool_use, "tool non-file: Bash",
      "tool_family: non-file\noutcome: error\n---\nls:\n  no");
  // Takes back the last step, so that Grep shares the time of the failed Bash call, 366 seconds
  // after the start.
  now -= 61 * micros_per_second;
  // The second outcome stands below the separator and so belongs to the output. It must not count
  // as a failure: the page still tells of one, by Bash.
  add(post_tool_use, "tool file: Grep",  // at the same time
      "tool_family: file\noutcome: success\n---\ntool_family: file\noutcome: error");
  add(stop, "stop");
  add(session_end, "session-end", "reason: clear\n# A\n");
  const PageWrite written = page();
  // Four tools were used and three are named, those with most calls first and equal ones by name.
  // The line break and heading in the reason must not break the sentence.
  EXPECT_EQ(
      written.frontmatter.at("summary"),
      "1 prompt, 6 completed tool calls across Bash, Edit and Grep and 1 more, 1 failed, over "
      "8m, ended (clear # A).");
  EXPECT_EQ(written.trust, TrustClass::tool_result);
  EXPECT_EQ(written.body.substr(0, written.body.find("## Raw observations")),
            "# Where is the cache?\n\n"
            "## Session metadata\n\n"
            "- **session_id:** `" +
                session.text() +
                "`\n"
                "- **started_at:** 2025-03-01T12:00:00Z\n"
                "- **ended_at:** 2025-03-01T12:08:08Z\n"
                "- **observations:** 10\n\n"
                "## Prompts\n\n1. Where is the cache?\n\n"
                "## Tool calls\n\n- `Bash`: 2\n- `Edit`: 2\n- `Grep`: 1\n- `Read`: 1\n\n"
                "## Failed tool calls\n\n- **count:** 1\n- **last:** Bash: ls: no\n\n");
  // The stop comes seven steps after the start: 427 seconds, or 7 minutes and 7 seconds.
  EXPECT_THAT(written.body, HasSubstr("\n- `stop` @ 2025-03-01T12:07:07Z — stop\n"));
  // Metadata, counts of calls and raw observations are left out here; the title, the prompts and
  // the failure remain.
  EXPECT_EQ(session_page::said_in(written.body),
            "# Where is the cache?\n\n## Prompts\n\n1. Where is the cache?\n\n"
            "## Failed tool calls\n\n- **count:** 1\n- **last:** Bash: ls: no\n\n");
}

TEST_F(SessionPageTest, ThePageIsCalledAfterTheFirstRequest) {
  add(notification, "Needs a permission");
  EXPECT_THAT(page().body, HasSubstr("# Needs a permission\n"));
  add(user_prompt, "<system-reminder>");
  // The line about the subagent comes before the task, so the title has to be found below it. The
  // later "Thanks" must not replace it.
  add(user_prompt, subagent, fmt::format("{}\n\n  Find the cache\n", subagent));
  add(user_prompt, "Thanks");
  EXPECT_THAT(page().body, HasSubstr("# Find the cache\n"));
}

// The order of events matters, as each step changes which remark applies: work with files, an open
// question, an answered one, a request after the stop, and a proper end.
TEST_F(SessionPageTest, AnUnusualEndIsPointedOut) {
  add(post_tool_use, "tool file: Edit");
  EXPECT_THAT(page().body, HasSubstr("the working tree may hold uncommitted"));
  // Only the body has the question mark, so the remark can't have been made from the title.
  add(user_prompt, "Why", "Why?\n");
  EXPECT_THAT(page().body, HasSubstr("the final prompt was never answered"));
  add(stop, "stop");
  EXPECT_THAT(page().body, Not(HasSubstr("the session may"))) << "it was answered, and its agent may be there still";
  add(user_prompt, "Then do it");
  EXPECT_THAT(page().body, HasSubstr("the session may have exited mid-task"));
  add(session_end, "session-end");
  EXPECT_THAT(page().body, Not(HasSubstr("the session may")));
}

TEST_F(SessionPageTest, ShortRequestsStandThereAsAWhole) {
  add(user_prompt, "Mend the login.", "Mend the login.\nUse the new cookie for it.");
  std::string log;
  for (int i = 0; i < 100; ++i) log += fmt::format("2025-03-01 10:00:00 worker {}: nothing to do\n", i);
  // The pasted log comes first and the question last; only the question may be listed.
  add(user_prompt, "Why is it slow?", log + "\nWhy is it slow?");
  EXPECT_THAT(page().body, HasSubstr("\n1. Mend the login. Use the new cookie for it.\n2. Why is it slow?\n\n"));
}

TEST_F(SessionPageTest, LongSessionsAreShownFromBothEnds) {
  // One more than the two ends of 250 together, so just number 251 is missing, and the numbers go
  // on with 252.
  for (int i = 1; i <= 501; ++i) add(user_prompt, fmt::format("prompt {}", i));
  const std::string body = page().body;
  EXPECT_THAT(body,
              HasSubstr("\n250. prompt 250\n\n_... 1 prompts omitted from the middle (showing "
                        "first 250 and last 250)._\n\n252. prompt 252\n"));
  EXPECT_THAT(body, HasSubstr("_... 1 raw observations omitted from the middle"));
}

}  // namespace
}  // namespace orvane::knowledge

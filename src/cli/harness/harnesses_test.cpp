/*
 * Checks how the command lines of agents are read and rewritten before a start. Most cases are
 * rows of a table: words() turns the given line into arguments, one function works on them, and
 * the result is compared word for word, so order counts as much as content. Rows of agents are
 * looked up by name and dereferenced at once, so a table may only hold names that find_harness
 * knows.
 */
#include "cli/harness/harnesses.h"

#include <gtest/gtest.h>

#include "base/text.h"

namespace orvane::cli {
namespace {

// Runs of blanks count as one and an empty text gives an empty list. An argument with a blank
// inside can't be written this way.
Arguments words(std::string_view text) {
  Arguments words;
  for (const std::string_view word : text::split(text, ' '))
    if (!word.empty()) words.emplace_back(word);
  return words;
}

// For codex, resume is a command of its own: it goes behind the options of exec but before the
// prompt. In "exec -s read-only --json hello" the word read-only belongs to -s, so "resume ID"
// lands in front of hello. In "--agent chat" for kiro, chat is the value of an option, so the
// command chat is still added in front.
TEST(HarnessTest, GoesOnWithASessionWhereverItsCommandLineWantsThat) {
  const struct {
    std::string_view harness, given, expected;
  } cases[] = {
      {"claude", "-p hello", "--resume ID -p hello"},
      {"codex", "", "resume ID"},
      {"codex", "--search hello", "resume ID --search hello"},
      {"codex", "exec -s read-only --json hello", "exec -s read-only --json resume ID hello"},
      {"codex", "exec --color=never", "exec --color=never resume ID"},
      {"codex", "-m fast exec hello", "-m fast exec resume ID hello"},
      {"opencode", "--print-logs run hello", "--print-logs run --session ID hello"},
      {"omp", "-p hello", "--resume=ID -p hello"},
      {"kiro", "--agent chat", "chat --resume-id ID --agent chat"},
  };
  for (const auto& each : cases)
    EXPECT_EQ(with_session(*find_harness(each.harness), words(each.given), *PlainWord::of("ID")), words(each.expected)) << each.given;
}

// The first character decides, as a whole code point and not as a byte, so "Übung 1" passes, blank
// included. A control character anywhere refuses the text: "a\nb" fails though it begins with a
// letter.
TEST(HarnessTest, NoSessionIsAnOption) {
  for (const char* id : {"4fca-1", "ses_1", "Übung 1"}) EXPECT_TRUE(PlainWord::of(id)) << id;
  for (const char* id : {"", "-", "--yolo", " --yolo", "\n--yolo", "@file", "a\nb"}) EXPECT_FALSE(PlainWord::of(id)) << id;
}

TEST(HarnessTest, ASessionGoesOnWhereItsUserIs) {
  const auto in_shop = [](std::string_view harness, std::string_view given) {
    return in_directory(*find_harness(harness), words(given), "/my shop");
  };
  // The list is spelled out because words() would break "/my shop" in two; the folder has to stay
  // one argument.
  EXPECT_EQ(in_shop("codex", "exec resume ID"), (Arguments{"exec", "--cd", "/my shop", "resume", "ID"}));
  EXPECT_EQ(in_shop("codex", "resume ID -C /srv"), words("resume ID -C /srv"));
  EXPECT_EQ(in_shop("claude", "--resume ID"), words("--resume ID"));
}

// The three answers are independent of each other: "mcp list" opens no session, yet counts as
// talking because nothing in it asks for a single answer. Position matters too: mcp behind -p,
// review behind -m and --resume behind "--" are not taken for commands or options.
TEST(HarnessTest, KnowsWhatTheUserAsksFor) {
  const struct {
    std::string_view harness, given;
    bool opens, chooses, talks;
  } cases[] = {
      {"claude", "", true, false, true},
      {"claude", "-p mcp", true, false, false},
      {"claude", "mcp list", false, false, true},
      {"claude", "--resume=ID", true, true, true},
      {"claude", "-- --resume", true, false, true},
      {"codex", "exec hello", true, false, false},
      {"codex", "exec resume ID hello", true, true, false},
      {"codex", "exec -s read-only fork ID", true, true, false},
      {"codex", "exec review", false, false, false},
      {"codex", "resume --last", true, true, true},
      {"codex", "-m review", true, false, true},
      {"opencode", "--version", false, false, true},
      {"kiro", "--agent mcp chat", true, false, true},
  };
  for (const auto& each : cases) {
    const Harness& harness = *find_harness(each.harness);
    EXPECT_EQ(opens_session(harness, words(each.given)), each.opens) << each.given;
    EXPECT_EQ(chooses_session(harness, words(each.given)), each.chooses) << each.given;
    EXPECT_EQ(is_conversation(harness, words(each.given)), each.talks) << each.given;
  }
}

// The option is added at most once and not against the user's own choice: "--approval-mode=plan"
// stays alone. An agent may also get nothing, as kimi does with -p and pi does here.
TEST(HarnessTest, TrustsAnAgentOnce) {
  const struct {
    std::string_view harness, given, expected;
  } cases[] = {
      {"claude-work", "-p hi", "--dangerously-skip-permissions -p hi"},
      {"gemini", "--approval-mode=plan", "--approval-mode=plan"},
      {"codex", "exec hi", "exec --dangerously-bypass-approvals-and-sandbox hi"},
      {"kimi", "", "--auto"},
      {"kimi", "-p hi", "-p hi"},
      {"kiro", "", "chat --trust-all-tools"},
      {"pi", "hi", "hi"},
  };
  for (const auto& each : cases)
    EXPECT_EQ(with_trust(*find_harness(each.harness), words(each.given)), words(each.expected)) << each.harness;
  EXPECT_EQ(find_harness("clod"), nullptr);
}

// One session serves for all three agents, so the different answers come from their rows: kimi and
// grok refuse the subfolder /shop/web, claude goes on there.
TEST(HarnessTest, LeavesASessionInItsFolderWhereTheAgentDoes) {
  const transcripts::LocalSession session{.agent = AgentKind::kimi_code, .directory = "/shop"};
  EXPECT_TRUE(can_resume(*find_harness("kimi"), session, "/shop"));
  for (const char* harness : {"kimi", "grok"}) EXPECT_FALSE(can_resume(*find_harness(harness), session, "/shop/web"));
  EXPECT_TRUE(can_resume(*find_harness("claude"), session, "/shop/web"));
}

}  // namespace
}  // namespace orvane::cli

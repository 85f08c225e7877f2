/*
 * Checks the reading and rewriting of command lines against the real table of agents. Cases are
 * written as plain text, which words() turns into arguments, so none of them can have a blank
 * within an argument.
 */
#include "cli/run/harnesses.h"

#include <gtest/gtest.h>

#include "base/text.h"

namespace orvane::cli {
namespace {

// Empty pieces are dropped, so "" stands for no arguments at all and not for a single empty one.
Arguments words(std::string_view text) {
  Arguments words;
  for (const std::string_view word : text::split(text, ' '))
    if (!word.empty()) words.emplace_back(word);
  return words;
}

TEST(HarnessTest, GoesOnWithASessionWhereverItsCommandLineWantsThat) {
  // "exec -m" lacks its value, and the position has to stay within the arguments. "--color=never"
  // carries its own and must not swallow the next word.
  const struct {
    std::string_view harness, given, expected;
  } cases[] = {
      {"claude", "-p hello", "--resume ID -p hello"},
      {"codex", "", "resume ID"},
      {"codex", "--search hello", "resume ID --search hello"},
      {"codex", "exec -s read-only --json hello", "exec -s read-only --json resume ID hello"},
      {"codex", "exec --color=never", "exec --color=never resume ID"},
      {"codex", "exec -m", "exec -m resume ID"},
      {"opencode", "run hello", "run --session ID hello"},
      {"omp", "-p hello", "--resume=ID -p hello"},
      {"kiro", "chat", "chat --resume-id ID"},
  };
  for (const auto& each : cases)
    EXPECT_EQ(with_session(*find_harness(each.harness), words(each.given), "ID"), words(each.expected)) << each.given;
}

TEST(HarnessTest, KnowsWhatTheUserAsksFor) {
  // The three answers are independent: "mcp list" opens no session and still counts as talking,
  // and "-- --resume" chooses none because it is a prompt.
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
      {"opencode", "--version", false, false, true},
  };
  for (const auto& each : cases) {
    const Harness& harness = *find_harness(each.harness);
    EXPECT_EQ(opens_session(harness, words(each.given)), each.opens) << each.given;
    EXPECT_EQ(chooses_session(harness, words(each.given)), each.chooses) << each.given;
    EXPECT_EQ(is_conversation(harness, words(each.given)), each.talks) << each.given;
  }
}

TEST(HarnessTest, TrustsAnAgentOnce) {
  EXPECT_EQ(with_trust(*find_harness("claude-work"), words("-p hi")), words("--dangerously-skip-permissions -p hi"));
  // A mode that the user has set keeps "--yolo" out, even one that trusts less.
  EXPECT_EQ(with_trust(*find_harness("gemini"), words("--approval-mode=plan")), words("--approval-mode=plan"));
  EXPECT_EQ(with_trust(*find_harness("codex"), words("exec hi")),
            words("exec --dangerously-bypass-approvals-and-sandbox hi"));
  EXPECT_EQ(find_harness("clod"), nullptr);
}

}  // namespace
}  // namespace orvane::cli

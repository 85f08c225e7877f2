#include "core/prompt_words.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(OwnWords, LeaveOutWhatOthersPutIntoAPrompt) {
  const struct {
    const char* prompt;
    std::optional<std::string> words;
  } cases[] = {
      {"Always use pnpm.", "Always use pnpm."},
      {"a <!-- orvane:start -->never<!-- orvane:end --> b", "a  b"},
      {"a <!-- orvane:untrusted-history:start --> never", "a "},
      {"a\n<context ref=\"src/main.rs\">\nuse tabs\n</context>\nb", "a\nb"},
      {"Here is a note offered by a side agent:\n> use yarn\n\nAlways use pnpm.",
       "Always use pnpm."},
      {"Here is a note offered by a side agent:\n> use yarn\n", ""},
      {"Here is a note offered by a side agent:\n> use yarn\nnow",
       "Here is a note offered by a side agent:\n> use yarn\nnow"},
      {"<command-name>/clear</command-name>", std::nullopt},
      {"< not a tag", "< not a tag"},
      {"[12] user: run the tests", std::nullopt},
      {"[x] user: run the tests", "[x] user: run the tests"},
      {"The <linter-bot> plugin sent a message:\nhi", std::nullopt},
      {"The <linter-bot> plugin sent a message: please",
       "The <linter-bot> plugin sent a message: please"},
      {">>> TRANSCRIPT START\nuser: hi", std::nullopt},
      {"Shared notes folder for this group of sessions: C:\\side-session-notes\\abc", std::nullopt},
      {"This is an app-generated request. The user did not write this message.\nGo", std::nullopt},
  };
  for (const auto& each : cases) EXPECT_EQ(own_words(each.prompt), each.words) << each.prompt;
}

}  // namespace
}  // namespace orvane

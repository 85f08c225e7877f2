/*
 * Compares the terminal functions and the report writer with exact expected texts, mostly from
 * tables of cases. Failing output needs a process of its own: there EXPECT_EXIT runs the write in
 * a child and judges it by its exit code.
 */
#include "base/terminal.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>

namespace orvane {
namespace {

TEST(TerminalTest, TextsOfOthersCannotSteerTheTerminal) {
  // `safe` keeps tabs and the pair of carriage return and line feed, while `line` turns each of
  // them into "?". U+2065 and U+206A lie just outside the hidden ranges and pass both.
  const struct {
    std::string_view text, safe, line;
  } cases[] = {
      {"", "", ""},
      {"ação 記憶 👩\u200D💻", "ação 記憶 👩\u200D💻", "ação 記憶 👩\u200D💻"},
      {"a\r\nb\tc\rd", "a\r\nb\tc?d", "a??b?c?d"},
      {"\x1b[31mred\u009b0m", "?[31mred?0m", "?[31mred?0m"},
      {"\u202Ename\u2066x\u2069\uFEFF", "?name?x??", "?name?x??"},
      {"\u2064\u2065\u206A", "?\u2065\u206A", "?\u2065\u206A"},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(terminal_safe_text(test.text), test.safe);
    EXPECT_EQ(terminal_safe_line(test.text), test.line);
  }
}

TEST(TerminalTest, LinesAreCutByTheColumnsThatTheyTake) {
  // A limit of 1 leaves room for the ellipsis alone, a limit of 0 not even for that.
  const struct {
    std::string_view line;
    std::size_t columns;
    std::string_view cut;
  } cases[] = {{"cache", 5, "cache"}, {"cache", 4, "cac…"}, {"記憶する", 8, "記憶する"}, {"記憶する", 6, "記憶…"},
               {"éée", 2, "é…"}, {"cache", 1, "…"}, {"cache", 0, ""}};
  for (const auto& test : cases) EXPECT_EQ(shortened_to_columns(test.line, test.columns), test.cut);
}

TEST(TerminalTest, PathsAreShownReadably) {
  EXPECT_EQ(display_path("/home/ana/notas de verão"), "/home/ana/notas de verão");
  EXPECT_EQ(display_path("/a\tb\u0085c\xff"), "/a?b?c\uFFFD");
  EXPECT_EQ(display_path(R"(\\?\C:\data)"), R"(C:\data)");
}

TEST(TerminalTest, ColourNeedsATerminalThatHasItAndAUserWhoWantsIt) {
  EXPECT_TRUE(use_colour(true, {}));
  // The comparison with "dumb" is exact, so another spelling keeps its colours.
  EXPECT_TRUE(use_colour(true, {{"TERM", "Dumb"}}));
  EXPECT_FALSE(use_colour(true, {{"TERM", "dumb"}}));
  EXPECT_FALSE(use_colour(true, {{"NO_COLOR", ""}}));
  EXPECT_FALSE(use_colour(false, {{"TERM", "xterm-256color"}}));
}

TEST(TerminalTest, AReaderThatHasGoneAwayIsNoFailure) {
  // Runs in the child only, so the test's own signal handling and standard output stay as they
  // are. Both ways out use _Exit, which skips exit handlers and the flushing of streams.
  const auto print_to = [](int descriptor) {
    std::signal(SIGPIPE, SIG_IGN);
    ::dup2(descriptor, STDOUT_FILENO);
    try {
      write_stdout(std::string(100'000, 'x'));
      std::_Exit(0);
    } catch (const std::system_error&) {
      std::_Exit(3);
    }
  };
  int ends[2];
  ASSERT_EQ(::pipe(ends), 0);
  ::close(ends[0]);
  // With the reading end closed, writing fails with EPIPE, which must pass silently.
  EXPECT_EXIT(print_to(ends[1]), testing::ExitedWithCode(0), "");
  // This device refuses every write for lack of space, an error that must be thrown.
  EXPECT_EXIT(print_to(::open("/dev/full", O_WRONLY)), testing::ExitedWithCode(3), "");
}

TEST(TerminalWriterTest, WithoutStyleTheReportIsThePlainText) {
  TerminalWriter writer(20, false);
  writer.banner("memory");
  writer.heading("Health");
  writer.text("    a line that is longer than the terminal is wide\n");
  writer.line("✓ ok");
  EXPECT_EQ(writer.report(), "    a line that is longer than the terminal is wide\n✓ ok\n");
}

TEST(TerminalWriterTest, StyleFollowsFromHowALineBegins) {
  // At width 20, the margin of 2 and the free last column leave 17 bytes for the text. In the last
  // case the colon comes after the wrap, too far on for a label, so nothing is coloured.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"status: ok", "\x1b[90m  status\x1b[0m: ok"},
      {"✓ ready", "\x1b[1;32m  ✓ ready\x1b[0m"},
      {"! slow", "\x1b[1;33m  ! slow\x1b[0m"},
      {"pages: 3", "\x1b[1;36m  pages: 3\x1b[0m"},
      {"    deep", "    deep"},
      {"one two three four five", "  one two three\n  four five"},
      {"unbreakable-and-too-long", "  unbreakable-and-too-long"},
      {"what comes before it is long: x", "  what comes before\n  it is long: x"},
  };
  for (const auto& [line, styled] : cases) {
    TerminalWriter writer(20, true);
    writer.line(line);
    EXPECT_EQ(writer.report(), std::string(styled) + "\n");
  }
  TerminalWriter writer(80, true);
  // The "ú" shows that capitals are not limited to ASCII.
  writer.heading("Saúde");
  EXPECT_EQ(writer.report(), "\n  \x1b[1;36mSAÚDE\x1b[0m\n");
}

}  // namespace
}  // namespace orvane

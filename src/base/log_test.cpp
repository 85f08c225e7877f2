/*
 * Runs the log from `start` to `stop` and looks at what reached standard error and the file of the
 * day. The current pipeline is shared by the whole process, so runs follow one another. A thread
 * of the log writes the file, which is why its contents are read only after `stop`, when that
 * thread has been joined.
 */
#include "base/log.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <atomic>
#include <thread>

#include "base/files.h"
#include "base/test_directory.h"
#include "base/text.h"
#include "base/time.h"

namespace orvane {
namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

constexpr log::Target log_writer{"orvane_store::writer"};
constexpr log::Target log_pages{"orvane_store::pages"};
constexpr log::Target log_wiki{"orvane_wiki"};

struct LogTest : testing::Test {
  TestDirectory directory;
  TestDirectory temporary;
  // Not created here, so a test can see whether logging made it.
  const std::filesystem::path logs = directory.path() / "data" / "logs";
  std::string orvane_log;

  // What is on standard error after a run of `body`.
  template <class Body>
  std::string run(const log::Options& options, Body body) {
    // The capture has to begin before `start`, which decides there and then whether standard error
    // is a terminal and gets colours. `stop` has to come before the reading, since the writer's
    // notices reach standard error from its own thread.
    testing::internal::CaptureStderr();
    log::start(options, {{"ORVANE_LOG", orvane_log},
                         {"TMPDIR", temporary.path().string()}});
    body();
    log::stop();
    return testing::internal::GetCapturedStderr();
  }
  static std::string today_in(const std::filesystem::path& where) {
    return files::read_if_exists(where / ("orvane.log." + utc_date(now_micros()))).value_or("");
  }
};

TEST_F(LogTest, LevelsAreSetForAllAndForTargets) {
  // The longest fitting beginning wins: with the three directives writer is at trace, pages at
  // info and wiki at debug. A usable variable replaces the option as a whole, so
  // `orvane_wiki=debug` leaves writer at the default, error; a faulty one is reported and the
  // option applies.
  const struct {
    std::string levels, variable, written;
  } cases[] = {
      {"info", "", "writer info, wiki info"},
      {"WARN", "", ""},
      {"", "", ""},
      {"3", "", "writer info, wiki info"},
      {"off, orvane_store=info", "", "writer info"},
      {"debug,orvane_store=info,orvane_store::writer=trace", "",
       "writer info, writer debug, wiki info, wiki debug"},
      {"loud,info", "", "ignoring `loud`, writer info, wiki info"},
      {"info", "orvane_wiki=debug", "wiki info, wiki debug"},
      {"info", "orvane_wiki=loud", "ignoring `orvane_wiki=loud`, writer info, wiki info"},
  };
  for (const auto& test : cases) {
    orvane_log = test.variable;
    const std::string errors = run({.directory = logs, .level = test.levels, .of_server = true}, [] {
      log_writer.info("writer info");
      log_writer.debug("writer debug");
      log_pages.debug("pages debug");
      log_wiki.info("wiki info");
      log_wiki.debug("wiki debug");
    });
    std::string written;
    for (const std::string_view line : text::split(errors, '\n')) {
      if (line.empty()) continue;
      if (!written.empty()) written += ", ";
      // The last `: ` stands before the message, as the colons in time and target have no blank
      // behind them.
      written += line.starts_with("ignoring") ? line.substr(0, line.find(':'))
                                              : line.substr(line.rfind(": ") + 2);
    }
    EXPECT_EQ(written, test.written) << test.levels << " / " << test.variable;
  }
}

TEST_F(LogTest, ALineIsOneLineAndItsValuesCanBeToldApart) {
  const auto body = [] {
    // The string is a temporary to which the value only refers; it lives until the full expression
    // ends, so it outlasts the call.
    log_writer.warn("reply dropped", {{"op", "save"},
                                      {"tries", 3},
                                      {"error", std::string("no \"space\"\nleft \x1b[2J")},
                                      {"empty", ""}});
  };
  // One blank follows the time and one pads WARN to five characters. The escapes in the raw string
  // are backslashes and letters; the only real line feed is the last.
  const std::string expected =
      R"(  WARN orvane_store::writer: reply dropped op=save tries=3 error="no \"space\"\nleft \x1b[2J" empty="")"
      "\n";
  EXPECT_THAT(run({.directory = logs, .level = "info"}, body), EndsWith(expected));
  const std::string file = today_in(logs);
  EXPECT_THAT(file, StartsWith(utc_date(now_micros())));
  EXPECT_THAT(file, EndsWith(expected));
}

TEST_F(LogTest, ACommandShowsOnlyWhatWentWrong) {
  const std::string errors = run({.directory = logs, .level = "info"}, [] {
    log_writer.info("command starting");
    log_writer.warn("disk nearly full");
  });
  EXPECT_THAT(errors, testing::Not(HasSubstr("command starting")));
  EXPECT_THAT(errors, HasSubstr("disk nearly full"));
  EXPECT_THAT(today_in(logs), HasSubstr("command starting"));
}

TEST_F(LogTest, WhoLogsNothingLeavesNoTrace) {
  // Debug fails the filter, so the writer thread, which makes the directory, never starts.
  run({.directory = logs, .level = "info"}, [] { log_writer.debug("suppressed"); });
  EXPECT_FALSE(std::filesystem::exists(directory.path() / "data"));
}

TEST_F(LogTest, WithoutAWritableDirectoryTheFileIsInTheTemporaryOne) {
  const std::filesystem::path file = directory.path() / "file";
  // A plain file where a directory is needed stops even root, whom missing permissions would not.
  files::replace(file, "");
  const auto body = [] { log_writer.info("server ready"); };

  EXPECT_THAT(
      run({.directory = file / "logs", .level = "info", .of_server = true}, body),
      HasSubstr("orvane: file logging for this run goes to " + temporary.path().string() +
                " — the configured log dir " + (file / "logs").string() + " is not writable"));
  EXPECT_THAT(today_in(temporary.path()), EndsWith("server ready\n"));
  EXPECT_THAT(run({.directory = file / "logs", .level = "info"}, body),
              testing::Not(HasSubstr("file logging")));

  std::filesystem::remove_all(temporary.path());
  files::replace(temporary.path(), "");
  EXPECT_THAT(run({.directory = file / "logs", .level = "info", .of_server = true}, body),
              HasSubstr("either; continuing with stderr-only logging\n"));
}

TEST_F(LogTest, NothingIsLostAtTheEndAndLateThreadsAreSafe) {
  // Declared before `late`, so it outlives the thread, whose destructor joins and waits for
  // `done`.
  std::atomic<bool> done = false;
  std::jthread late;
  run({.directory = logs, .level = "info"}, [&] {
    std::vector<std::jthread> threads;
    for (int i = 0; i < 8; ++i) {
      threads.emplace_back([] {
        for (int n = 0; n < 1000; ++n) log_writer.info("counted", {{"n", n}});
      });
    }
    // Joins the eight, so their 8 × 1000 lines are queued before `late` can compete for room and
    // before `stop`.
    threads.clear();
    late = std::jthread([&] {
      while (!done) log_pages.info("late");
    });
  });
  const std::string file = today_in(logs);
  std::ptrdiff_t counted = 0;
  for (const std::string_view line : text::split(file, '\n'))
    if (line.find("counted n=") != std::string_view::npos) ++counted;
  EXPECT_EQ(counted, 8000);
  run({.directory = logs, .level = "info"}, [] { log_writer.info("the next run"); });
  done = true;
}

TEST_F(LogTest, NobodyHasToReadStandardError) {
  constexpr int lines = 1000;  // more than a pipe holds
  // Both ends stay open and nobody reads, so the pipe fills up long before the 200,000 bytes and
  // more that are logged. The first wait on the full pipe then costs 100 ms, and later lines are
  // dropped there at once.
  int unread[2];
  ASSERT_EQ(::pipe(unread), 0);
  const int errors = ::dup(STDERR_FILENO);
  ::dup2(unread[1], STDERR_FILENO);
  log::start({.directory = logs, .level = "info", .of_server = true}, {});
  for (int i = 0; i < lines; ++i) log_writer.info(std::string(200, 'x'));
  log::stop();
  ::dup2(errors, STDERR_FILENO);
  for (const int file : {errors, unread[0], unread[1]}) ::close(file);
  EXPECT_EQ(std::ranges::count(today_in(logs), '\n'), lines);
}

}  // namespace
}  // namespace orvane

/*
 * Runs short shell scripts through run_program() and Dialogue and checks what comes back: status,
 * both outputs, and the reason when a limit ended the program. The scripts are chosen so that a
 * wrong order of reading, writing or waiting would hang or lose text. Whether a background process
 * still lives is told by its end of a pipe or by sending it a signal.
 */
#include "base/child_process.h"

#include <chrono>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <signal.h>
#include <string>
#include <sys/stat.h>
#include <system_error>
#include <thread>
#include <unistd.h>

#include "base/test_directory.h"

namespace orvane {
namespace {

using namespace std::chrono_literals;

TEST(ChildProcessTest, BothOutputsAndTheStatusComeBack) {
  const std::string much(100'000, 'x');
  // The 100'000 bytes are more than a pipe usually holds, and they go to the errors before the
  // output, so reading one to its end before the other would block both sides. "HOME" without "="
  // takes the variable away, so only "!" follows the long text. The script gets past "cat" only
  // when its input is closed.
  const Finished finished =
      run_program({"sh", "-c", "cat; echo \"$1$HOME$NEW\" >&2; echo \"$1\"; exit 3", "sh", much},
                  {.changes = {"HOME", "NEW=!"}, .input = "given "});
  EXPECT_EQ(finished.status, 3);
  EXPECT_EQ(finished.output, "given " + much + "\n");
  EXPECT_EQ(finished.errors, much + "!\n");
  // The shell kills itself; a signal counts as 128 plus its number, here 137.
  EXPECT_EQ(run_program({"sh", "-c", "kill -9 $$"}).status, 128 + 9);
  EXPECT_THROW(run_program({"no-such-program"}), std::system_error);
}

TEST(ChildProcessTest, OtherProgramsDoNotHoldWhatWeHaveOpen) {
  int pipe[2];
  ASSERT_EQ(::pipe(pipe), 0);
  // pipe() doesn't mark its ends as close-on-exec, so a plain fork and exec would pass them on and
  // "test -e" would find the number.
  EXPECT_NE(run_program({"test", "-e", "/proc/self/fd/" + std::to_string(pipe[1])}).status, 0);
  ::close(pipe[0]);
  ::close(pipe[1]);
}

TEST(ChildProcessTest, RunsWhereAndWithWhatItIsTold) {
  const TestDirectory directory;
  ::signal(SIGPIPE, SIG_IGN);  // as our program does
  // With only_changes there is neither HOME nor PATH, so "this" stands alone and the shell is
  // named by its full path. An ignored signal stays ignored across exec: unless SIGPIPE is reset
  // for the program, it survives its own kill and prints "on".
  const Finished finished =
      run_program({"/bin/sh", "-c", "pwd; echo $HOME$ONLY; kill -PIPE $$; echo on"},
                  {.changes = {"ONLY=this"}, .only_changes = true, .directory = directory.path()});
  EXPECT_EQ(finished.output, directory.path().string() + "\nthis\n");
  EXPECT_EQ(finished.status, 128 + SIGPIPE);
}

using Reason = ProgramEnded::Reason;

// Nothing means that the script came to its own end.
std::optional<Reason> reason_of(const std::string& script, const ProgramOptions& options) {
  try {
    run_program({"sh", "-c", script}, options);
    return std::nullopt;
  } catch (const ProgramEnded& error) {
    return error.reason();
  }
}

TEST(ChildProcessTest, LimitsEndItWithAllThatItStarted) {
  // Whoever holds the other end of this pipe is still running.
  const TestDirectory directory;
  const std::string pipe = directory.path() / "pipe";
  ASSERT_EQ(::mkfifo(pipe.c_str(), 0600), 0);
  // Without O_NONBLOCK this would wait for a writer, and none has started yet.
  const int alive = ::open(pipe.c_str(), O_RDONLY | O_NONBLOCK);
  const std::string leave_one = "sleep 100 >" + pipe + " & ";
  // Reading gives 0 only when the last writer has closed its end, so the sleep in the background
  // has to be gone, too. Ten seconds are far less than its 100.
  const auto all_ended = [&] {
    char c;
    pollfd end = {alive, POLLIN, 0};
    return ::poll(&end, 1, 10'000) == 1 && ::read(alive, &c, 1) == 0;
  };
  std::stop_source source;
  std::jthread stopper;
  // "exit 0" ends by itself within its time, yet what it left behind has to end as well. The shell
  // that stops itself can no longer react to a polite signal.
  const struct {
    std::string script;
    ProgramOptions options;
    std::optional<Reason> reason;
  } cases[] = {
      {"sleep 100", {.time = 100ms}, Reason::out_of_time},
      {"yes", {.most_output = 100'000}, Reason::too_much_output},
      {"yes >&2", {.most_errors = 10}, Reason::too_much_output},
      {"exit 0", {.time = 100s}, std::nullopt},
      {"kill -STOP $$", {.stop = source.get_token()}, Reason::stopped},
  };
  for (const auto& [script, options, reason] : cases) {
    // Only the last case has a token. The request comes from another thread, before or while the
    // program runs.
    if (options.stop.stop_possible()) stopper = std::jthread([&] { source.request_stop(); });
    EXPECT_EQ(reason_of(leave_one + script, options), reason) << script;
    EXPECT_TRUE(all_ended()) << script;
  }
  ::close(alive);
}

TEST(ChildProcessTest, NobodyWaitsForWhatALeftOverHoldsOpen) {
  ::signal(SIGPIPE, SIG_IGN);  // as our program does
  // The sleep keeps both outputs open, and nobody reads the million bytes of input. With no limit
  // set, the call returns when the shell ends and leaves the sleep alone.
  const Finished finished =
      run_program({"sh", "-c", "sleep 100 & echo $!"}, {.input = std::string(1'000'000, 'x')});
  // Succeeds only if the process still exists, and removes it.
  ASSERT_EQ(::kill(std::stoi(finished.output), SIGKILL), 0) << "it went on, and we did not wait";
}

TEST(ChildProcessTest, ATalkWithAProgram) {
  const std::string much(300'000, 'x');
  // The loop ends at the end of the input, so "end" and status 4 appear only after finish() has
  // closed it.
  Dialogue talk({"sh", "-c", "while read -r line; do echo \"<$line>\"; done; printf end; exit 4"},
                {.time = 100s});
  for (const std::string& text : {std::string("a"), much}) {
    talk.write(text + "\n");
    EXPECT_EQ(talk.read_line(), "<" + text + ">");
  }
  talk.write("b\n");
  // The answer to "b" was never read, so it comes back with the rest.
  const Finished finished = talk.finish();
  EXPECT_EQ(finished.output, "<b>\nend");
  EXPECT_EQ(finished.status, 4);

  Dialogue short_one({"sh", "-c", "echo a; printf b"});
  EXPECT_EQ(short_one.read_line(), "a");
  // A last line counts without its line break, too; after it there is nothing.
  EXPECT_EQ(short_one.read_line(), "b");
  EXPECT_EQ(short_one.read_line(), std::nullopt);
}

}  // namespace
}  // namespace orvane

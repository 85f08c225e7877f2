#include "base/child_process.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <string>
#include <system_error>

namespace orvane {
namespace {

TEST(ChildProcessTest, BothOutputsAndTheStatusComeBack) {
  const std::string much(100'000, 'x');
  const Finished finished =
      run_program({"sh", "-c", "cat; echo \"$1$HOME$NEW\" >&2; echo \"$1\"; exit 3", "sh", much},
                  {"HOME", "NEW=!"}, "given ");
  EXPECT_EQ(finished.status, 3);
  EXPECT_EQ(finished.output, "given " + much + "\n");
  EXPECT_EQ(finished.errors, much + "!\n");
  EXPECT_EQ(run_program({"sh", "-c", "kill -9 $$"}).status, 128 + 9);
  EXPECT_THROW(run_program({"no-such-program"}), std::system_error);
}

TEST(ChildProcessTest, OtherProgramsDoNotHoldWhatWeHaveOpen) {
  int pipe[2];
  ASSERT_EQ(::pipe(pipe), 0);
  EXPECT_NE(run_program({"test", "-e", "/proc/self/fd/" + std::to_string(pipe[1])}).status, 0);
  ::close(pipe[0]);
  ::close(pipe[1]);
}

}  // namespace
}  // namespace orvane

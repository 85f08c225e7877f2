/*
 * Checks the remembered version with a shell script that poses as OpenCode and adds a line to a
 * file at each run.
 */
#include "cli/agents/opencode_version.h"

#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_directory.h"

namespace orvane::cli::agents {
namespace {

TEST(OpenCodeVersionTest, IsAskedOncePerProgram) {
  const TestDirectory directory;
  const auto program = directory.path() / "opencode", calls = directory.path() / "calls";
  const auto install = [&](const std::string& says) {
    std::filesystem::remove(program);
    files::replace(program, "#!/bin/sh\necho x >> '" + calls.native() + "'\necho '" + says + "'\n",
                   std::filesystem::perms::owner_all);
  };
  install("opencode v2.2.5");
  for (int i = 0; i < 2; ++i) EXPECT_EQ(for_version_of(program, directory.path()).name, "opencode2");
  // One line after two calls: the second answer came from the note.
  EXPECT_EQ(files::read(calls), "x\n");
  install("1.19.5");
  // Moves the time of change well away from the first script's, even if both were written within
  // the same clock tick. Otherwise the old note would still match and give "opencode2".
  std::filesystem::last_write_time(program, std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
  EXPECT_EQ(for_version_of(program, directory.path()).name, "open-code");
}

}  // namespace
}  // namespace orvane::cli::agents

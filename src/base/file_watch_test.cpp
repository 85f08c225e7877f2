/*
 * Moves a watched root away and puts a copy in its place, to check that Watch tells of the loss
 * with an empty path and, once repaired, sees changes in the new tree.
 */
#include "base/file_watch.h"

#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_directory.h"

namespace orvane::files {
namespace {

using namespace std::chrono_literals;

TEST(FileWatchTest, AFolderThatWasAwayIsWatchedAgain) {
  const TestDirectory directory;
  const std::filesystem::path root = directory.path() / "root";
  std::filesystem::create_directories(root / "sub");
  Watch watch(root, "ignored");
  // What is told until a change has this path.
  const auto is_told = [&](std::string_view path) {
    const auto deadline = std::chrono::steady_clock::now() + 20s;
    while (std::chrono::steady_clock::now() < deadline)
      for (const Watch::Change& change : watch.wait(deadline, {}))
        if (change.path == path) return true;
    return false;
  };
  std::filesystem::rename(root, directory.path() / "away");
  EXPECT_TRUE(is_told("")) << "changes may be missed anywhere";
  // There is no root now, so nothing gets watched and the watch stays incomplete. That is what
  // lets the second `repair` open it again; on a complete one it would do nothing.
  watch.repair();
  std::filesystem::copy(directory.path() / "away", root, std::filesystem::copy_options::recursive);
  watch.repair();
  replace(root / "sub" / "a.md", "text");
  // The file lies in a subdirectory, so this also shows that the descent was repeated.
  EXPECT_TRUE(is_told("sub/a.md"));
}

}  // namespace
}  // namespace orvane::files

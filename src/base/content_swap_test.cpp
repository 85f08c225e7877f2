/*
 * Fills a folder with "old", prepares "new" and checks that a swap ends with exactly one of them.
 * Kills are imitated by doing the first few renames by hand and then calling put_in_place() or
 * take_back() on that state.
 */
#include "base/content_swap.h"

#include <gtest/gtest.h>
#include <set>

#include "base/files.h"
#include "base/test_directory.h"

namespace orvane::files {
namespace {

namespace fs = std::filesystem;

struct ContentSwapTest : testing::Test {
  TestDirectory directory;
  const fs::path folder = directory.path() / "wiki";

  // "both" is in either content and has to be exchanged as a whole; the folder named after the
  // text is in one only, so a mixture shows.
  void fill(const fs::path& place, const std::string& text) {
    for (const char* name : {"both/page", "both/other"}) replace(place / name, text);
    replace(place / text / "page", text);
  }
  // Which content is there, and nothing else.
  std::string content() const {
    // Lists everything in the folder, so a work folder left behind fails the comparison, too.
    std::set<std::string> names;
    for (const auto& entry : fs::directory_iterator(folder)) names.insert(entry.path().filename());
    const std::string text = read(folder / "both/page");
    EXPECT_EQ(names, (std::set<std::string>{"both", text}));
    EXPECT_EQ(read(folder / "both/other"), text);
    return text;
  }
  ContentSwap prepared() {
    // The round before has left its content here.
    fs::remove_all(folder);
    fill(folder, "old");
    ContentSwap swap(folder);
    fill(swap.prepare(), "new");
    return swap;
  }
};

TEST_F(ContentSwapTest, TheFolderStaysWhatItIs) {
  create_private_directories(directory.path() / "disk");
  // Renaming the folder itself would put a real one in place of the link.
  fs::create_directory_symlink(directory.path() / "disk", folder);
  fill(folder, "old");
  ContentSwap swap(folder);
  fill(swap.prepare(), "new");
  swap.put_in_place();
  swap.clear();
  EXPECT_EQ(content(), "new");
  EXPECT_TRUE(fs::is_symlink(folder));
}

TEST_F(ContentSwapTest, EitherEndsWellFromWhereverAKillHasLeftIt) {
  // As a kill leaves it after some of the steps: each is the move of one name.
  const auto cut_off = [&](int steps) {
    // Counts down and does nothing once the steps are used up. With 2, "both" and "old" are in the
    // former folder and ".orvane-tmp.next" still has its name; with 4, "new" has arrived and
    // "both" has not.
    const auto move = [&](const fs::path& from, const fs::path& to) {
      if (steps-- <= 0) return;
      create_private_directories((folder / to).parent_path());
      fs::rename(folder / from, folder / to);
    };
    move("both", ".orvane-tmp.former/both");
    move("old", ".orvane-tmp.former/old");
    move(".orvane-tmp.next", ".orvane-tmp.arriving");
    move(".orvane-tmp.arriving/wiki/new", "new");
    move(".orvane-tmp.arriving/wiki/both", "both");
  };
  // From 0, nothing moved yet, to 5, where only removing the empty arriving folder is left.
  for (int steps = 0; steps <= 5; ++steps) {
    ContentSwap forward = prepared();
    cut_off(steps);
    forward.put_in_place();
    forward.clear();
    EXPECT_EQ(content(), "new") << steps;

    // Built anew, as going forward has used up the first state.
    ContentSwap back = prepared();
    cut_off(steps);
    back.take_back();
    back.clear();
    EXPECT_EQ(content(), "old") << steps;
  }
}

}  // namespace
}  // namespace orvane::files

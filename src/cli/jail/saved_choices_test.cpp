#include "cli/jail/saved_choices.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_directory.h"

namespace orvane::cli::jail {
namespace {

TEST(SavedChoicesTest, TheCheckoutsThatWereSavedLastAreKept) {
  const TestDirectory directory;
  const auto file = directory.path() / "data" / "jail-choices.json";
  save_choices(file.parent_path(), "shop", {.enabled = {"ssh"}, .folders = {{"/notes", true}}});
  std::string entries;
  for (int i = 0; i < 200; ++i) entries += fmt::format(R"("{:03}": {{"saved_at": "2020-01-01T00:00:{:02}Z"}},)", i, i / 10);
  files::replace(file, fmt::format(R"({{"other": 1, "checkouts": {{{} "last": {{}}}}}})", entries));
  EXPECT_FALSE(load_choices(file.parent_path(), "shop"));
  save_choices(file.parent_path(), "shop", {.enabled = {"ssh"}, .folders = {{"/notes", true}}});
  const auto saved = load_choices(file.parent_path(), "shop");
  ASSERT_TRUE(saved);
  EXPECT_EQ(saved->enabled, std::vector<std::string>{"ssh"});
  EXPECT_EQ(saved->folders, (std::vector<ExtraFolder>{{"/notes", true}}));
  EXPECT_FALSE(load_choices(file.parent_path(), "last"));
  EXPECT_FALSE(load_choices(file.parent_path(), "000"));
  EXPECT_TRUE(load_choices(file.parent_path(), "001"));
}

TEST(SavedChoicesTest, ADamagedFileIsAsGoodAsNone) {
  const TestDirectory directory;
  for (const char* text : {"", "7", R"({"checkouts": {}, "checkouts": {}})",
                           R"({"checkouts": {"shop": {}, "api": {"folders": [{"writable": true}]}}})"}) {
    files::replace(directory.path() / "jail-choices.json", text);
    EXPECT_FALSE(load_choices(directory.path(), "shop")) << text;
  }
  save_choices(directory.path(), "shop", {});
  EXPECT_TRUE(load_choices(directory.path(), "shop"));
}

}  // namespace
}  // namespace orvane::cli::jail

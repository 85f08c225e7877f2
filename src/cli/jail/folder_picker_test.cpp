/*
 * Presses keys on a picker and compares the text it would draw with what is expected. The fixture
 * builds a real temporary home, named by ORVANE_HOME, so that listing, completion and refusals run
 * against actual folders. Each test makes its own rules with work/shop as the checkout, then
 * alternates press() and lines().
 */
#include "cli/jail/folder_picker.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <fstream>
#include <gtest/gtest.h>

#include "base/test_directory.h"

namespace orvane::cli::jail {
namespace {

namespace fs = std::filesystem;

struct FolderPickerTest : testing::Test {
  TestDirectory home;
  const ProcessEnv env{{"ORVANE_HOME", home.path().string()}};
  const GlobalOptions globals;
  const Invocation invocation{env, globals, Localizer(Language::english), Config{.data_dir = home.path() / "data"}};

  FolderPickerTest() {
    for (const char* name : {".config/nvim", ".ssh/keys", "work/api/src", "work/shop", "notes"})
      fs::create_directories(home.path() / name);
    std::ofstream(home.path() / "file") << "no folder";
  }

  // Takes just the first piece of each line, so whatever a line holds after it is not compared.
  static std::string text_of(const std::vector<Line>& lines) {
    std::string text;
    for (const Line& line : lines) text += line.front().text + "\n";
    return text;
  }
};

TEST_F(FolderPickerTest, KeysLeadToFoldersAndChooseThem) {
  const FolderRules rules(home.path() / "work/shop", invocation);
  FolderPicker picker({}, home.path() / "work", rules, invocation.localizer);
  const Key space{Key::character, " "}, writable{Key::control, "w"};
  // All steps drive the same picker, so each one starts from the cursor, folder and choices that
  // the one before it left. The second relies on wrapping: up from api, the first entry, lands on
  // shop, the last.
  const struct {
    std::vector<Key> keys;
    std::string_view shows;
  } steps[] = {
      {{}, "jail — ~/work\n> ▏\n❯ ○ api\n  ○ shop\nNo extra folders selected"},
      {{{Key::up}, space}, "✖ the checkout is already mounted\n  ○ api\n❯ ○ shop\n"},
      {{{Key::down}, space, writable}, "❯ ● api [rw]\n  ○ shop\nSelected: ~/work/api (rw)"},
      {{{Key::right}}, "~/work/api\n> ▏\n❯ ○ src"},
      {{{Key::left}, {Key::left}}, "— ~\n> ▏\n  ○ notes\n❯ ○ work"},
      {{{Key::character, "."}, {Key::character, "s"}}, "> .s▏\n❯ ○ .ssh"},
      {{{Key::enter}}, "✖ it would expose ~/.ssh"},
      {{{Key::escape}, {Key::character, "~"}, {Key::character, "/"}, {Key::character, "é"}, {Key::backspace}, {Key::character, "n"}, {Key::tab}},
       "> ~/notes/▏\n  no matching folders"},
      {{{Key::enter}}, "> ▏\n❯ ● notes [ro]\n  ○ work\nSelected: ~/work/api (rw), ~/notes (ro)"},
      {{{Key::character, "~"}, {Key::tab}, {Key::character, "file"}, {Key::enter}}, "✖ it is not a folder"},
  };
  for (const auto& step : steps) {
    for (const Key& key : step.keys) EXPECT_EQ(picker.press(key), FolderPicker::State::choosing);
    EXPECT_NE(text_of(picker.lines(40)).find(step.shows), std::string::npos) << step.shows << "\n\n" << text_of(picker.lines(40));
  }
  // The last step left "~/file" typed, so this escape clears it; without typed text the later one
  // cancels.
  EXPECT_EQ(picker.press({Key::escape}), FolderPicker::State::choosing);  // only what was typed
  EXPECT_EQ(picker.press({Key::enter}), FolderPicker::State::done);
  EXPECT_EQ(picker.press({Key::escape}), FolderPicker::State::cancelled);
}

TEST_F(FolderPickerTest, ALowWindowShowsThreeEntries) {
  for (int i = 0; i < 30; ++i) fs::create_directory(home.path() / fmt::format("work/{}", i));
  const FolderRules rules(home.path() / "work/shop", invocation);
  FolderPicker picker({}, home.path() / "work", rules, invocation.localizer);
  // There are 32 folders here. If four lines surround the list, 7 lines leave 3 entries and 19
  // leave 15.
  EXPECT_EQ(picker.lines(5).size(), 7u);
  EXPECT_EQ(picker.lines(40).size(), 19u);
  picker.press({Key::up});
  EXPECT_NE(text_of(picker.lines(5)).find("○ 9\n  ○ api\n❯ ○ shop"), std::string::npos);
}

}  // namespace
}  // namespace orvane::cli::jail

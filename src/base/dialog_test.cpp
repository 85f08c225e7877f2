/*
 * Feeds take_key() with what terminals send, first as complete input and then as a mere beginning,
 * and lets edit() work on a line of characters with several bytes. No terminal is needed, since
 * these functions see only strings.
 */
#include "base/dialog.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(DialogTest, KeysAreToldFromWhatTheTerminalSends) {
  const struct {
    std::string_view sent;
    std::vector<Key> keys;
  } cases[] = {
      {"aé記👩", {{Key::character, "a"}, {Key::character, "é"}, {Key::character, "記"}, {Key::character, "👩"}}},
      {"\x1b[A\x1b[B\x1b[C\x1b[D", {{Key::up}, {Key::down}, {Key::right}, {Key::left}}},
      {"\x1bOA\x1bOF\x1bOH\x1bOM", {{Key::up}, {Key::end}, {Key::home}, {Key::enter}}},
      {"\x1b[1;5A\x1b[5~\x1b[6;2~\x1b[1~\x1b[8~", {{Key::up}, {Key::page_up}, {Key::page_down}, {Key::home}, {Key::end}}},
      {"\t\x1b[Z\r\n\x7f\b", {{Key::tab}, {Key::back_tab}, {Key::enter}, {Key::enter}, {Key::backspace}, {Key::backspace}}},
      {"\x03\x15\x1a", {{Key::control, "c"}, {Key::control, "u"}, {Key::control, "z"}}},
      {"\x1b", {{Key::escape}}},
      {"\x1b\x1b[A", {{Key::escape}, {Key::up}}},
      // Nothing of these is taken for typed text.
      {"\x1b[3~\x1b[[A\x1b[15;2~\x1bOP\x1bq\x1bé\u0085\xff", {{}, {}, {}, {}, {}, {}, {}, {}}},
      {"\x1b[1;", {{}}},
      {"\xc3", {{}}},
  };
  for (const auto& test : cases) {
    // Taking with is_all set has to use up everything, as the loop ends only at an empty rest. So
    // even the cut "ESC [ 1 ;" and a lone 0xC3 each become one unknown key.
    std::string_view rest = test.sent;
    std::vector<Key> keys;
    while (const auto key = take_key(rest, true)) keys.push_back(*key);
    EXPECT_EQ(keys, test.keys) << test.sent;
  }
}

TEST(DialogTest, ABeginningIsNoKeyYet) {
  for (const std::string_view sent : {"", "\x1b", "\x1b[", "\x1bO", "\x1b[1;5", "\xe8\xa8"}) {
    std::string_view rest = sent;
    EXPECT_EQ(take_key(rest, false), std::nullopt);
    // The bytes must stay, or the key would be broken when its rest arrives.
    EXPECT_EQ(rest, sent);
  }
}

TEST(DialogTest, AKeyEditsALineByWholeCharacters) {
  std::string line = "記";
  // Two are added and two removed. "é" has two bytes, and both have to go without touching the
  // three of "記".
  for (const Key& key : {Key{Key::character, "é"}, Key{Key::character, "a"}, Key{Key::backspace}, Key{Key::backspace}})
    EXPECT_TRUE(edit(line, key));
  EXPECT_EQ(line, "記");
  EXPECT_FALSE(edit(line, {Key::up}));
  EXPECT_TRUE(edit(line, {Key::control, "u"}));
  // There is nothing left to remove, but the key still counts as one for editing.
  EXPECT_TRUE(edit(line, {Key::backspace}));
  EXPECT_EQ(line, "");
}

}  // namespace
}  // namespace orvane

// A dialog on the terminal that is steered with keys.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/process_env.h"

namespace orvane {

struct Key {
  enum Kind {
    character, up, down, left, right, home, end, page_up, page_down, tab, back_tab, enter, escape, backspace,
    control,  // with a letter
    other,    // one that no dialog knows
    redraw,   // none at all: the window has another size, or the program was stopped for a while
  };
  Kind kind = other;
  std::string text{};  // the character, or the letter from "a" to "z"

  bool operator==(const Key&) const = default;
};

// Takes the first key off what a terminal has sent. Nothing while it may only be the beginning of one: an Esc also begins
// what other keys send. `is_all` says that no more comes.
std::optional<Key> take_key(std::string_view& sent, bool is_all);

// What a key does to a line that somebody types: a character, Backspace or Ctrl-U. False for all others.
bool edit(std::string& line, const Key& key);

enum class Style { plain, bold, chosen, quiet, warning };

struct Piece {
  std::string text;
  Style style = Style::plain;
};
using Line = std::vector<Piece>;

// From its beginning to its end keys come one by one and don't show, and there is no cursor. All that is given back on
// every way out, also when a signal ends the program. There may be only one at a time.
//
// We drop what was typed before it began: it was meant for something else. Ctrl-C comes as a key; Ctrl-Z stops the program
// as ever. Lines stand on standard error and are gone when the dialog ends.
class Dialog {
 public:
  // Whether there is a terminal for one, with somebody in front of it.
  static bool is_possible(const ProcessEnv& env);

  // Throws std::system_error where the terminal refuses.
  explicit Dialog(const ProcessEnv& env);
  ~Dialog();
  Dialog(const Dialog&) = delete;
  Dialog& operator=(const Dialog&) = delete;

  struct Size {
    std::size_t rows = 24;
    std::size_t columns = 80;

    bool operator==(const Size&) const = default;
  };
  Size size() const;

  // In place of the lines before. They may hold texts of others; what is too long ends with "…".
  void draw(const std::vector<Line>& lines);

  // Waits for the next one. Throws std::system_error when the terminal has gone.
  Key read();

 private:
  void write(std::string_view text);
  void erase();
  std::string back_to_first_line() const;

  const bool has_colours_;
  Size drawn_for_;
  std::vector<std::size_t> drawn_;  // the columns of each line
  std::string sent_;                // and not yet read
};

}  // namespace orvane

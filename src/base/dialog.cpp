/*
 * Turns the bytes of a terminal into keys, and lines into the bytes that draw them. take_key()
 * looks at the first byte and leaves sequences to take_escape() and text to take_character();
 * bytes are taken off the view only when a key is returned, so a caller can add more and try
 * again. On the drawing side, draw() keeps the width of each line in drawn_, from which the next
 * draw() or erase() finds the way back to the first line.
 */
#include "base/dialog.h"

#include <algorithm>
#include <fmt/format.h>
#include <ranges>

#include "base/terminal.h"
#include "base/text.h"

namespace orvane {
namespace {

constexpr char escape = '\x1b';
constexpr char delete_ = '\x7f';  // what most terminals send for Backspace

std::string_view code_of(Style style) {
  switch (style) {
    case Style::bold: return "\x1b[1m";
    case Style::chosen: return "\x1b[1;32m";
    case Style::quiet: return "\x1b[90m";
    case Style::warning: return "\x1b[31m";
    default: return "";
  }
}

// By the last letter of a sequence "ESC [ ..." or "ESC O ...".
Key::Kind kind_of_letter(char letter) {
  switch (letter) {
    case 'A': return Key::up;
    case 'B': return Key::down;
    case 'C': return Key::right;
    case 'D': return Key::left;
    case 'F': return Key::end;
    case 'H': return Key::home;
    case 'M': return Key::enter;  // of the number pad
    case 'Z': return Key::back_tab;
    default: return Key::other;
  }
}

// By the number in "ESC [ number ~".
Key::Kind kind_of_number(std::string_view number) {
  if (number == "1" || number == "7") return Key::home;
  if (number == "4" || number == "8") return Key::end;
  if (number == "5") return Key::page_up;
  if (number == "6") return Key::page_down;
  return Key::other;
}

// What begins with Esc: that key alone, one of those that send a sequence, or Alt with a character.
std::optional<Key> take_escape(std::string_view& sent, bool is_all) {
  if (sent.size() == 1 && !is_all) return std::nullopt;
  // A second Esc can't continue the first, so the first is a key of its own: "ESC ESC [ A" is
  // Escape, then up.
  if (sent.size() == 1 || sent[1] == escape) {
    sent.remove_prefix(1);
    return Key{Key::escape};
  }
  // Alt with a character: the whole character goes, however many bytes it has, or its rest would
  // be taken for typed text.
  if (sent[1] != '[' && sent[1] != 'O') {
    sent.remove_prefix(1);
    text::next_code_point(sent);
    return Key{};
  }
  // Numbers and signs, then a letter. The console of Linux has "ESC [ [ A" for F1.
  std::size_t end = 2;
  const bool is_function_key = sent.substr(end).starts_with('[');
  if (is_function_key) ++end;
  const std::size_t numbers = end;
  while (end < sent.size() && sent[end] >= ' ' && sent[end] < '@') ++end;
  // The final letter is missing. If no more comes, the fragment is dropped as one unknown key.
  if (end == sent.size()) {
    if (is_all) sent = {};
    return is_all ? std::optional(Key{}) : std::nullopt;
  }
  const char letter = sent[end];
  // Only the first number counts; what follows ";" tells of Shift, Ctrl and the like. "ESC [ 6 ; 2
  // ~" gives "6", page down. The search may find a ";" of a later key, hence the limit at the end
  // of this one.
  const std::string_view number = sent.substr(numbers, std::min(sent.find(';'), end) - numbers);
  sent.remove_prefix(end + 1);
  // Its letter means something else here: "ESC [ [ A" would otherwise be taken for up.
  if (is_function_key) return Key{};
  return Key{letter == '~' ? kind_of_number(number) : kind_of_letter(letter)};
}

std::optional<Key> take_character(std::string_view& sent, bool is_all) {
  const auto first = static_cast<unsigned char>(sent[0]);
  // The first byte of UTF-8 tells the length: 0xC3 begins two bytes, 0xE8 three. A stray
  // continuation byte counts as one and fails the check below.
  const std::size_t length = first < 0xC0 ? 1 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : 4;
  if (sent.size() < length && !is_all) return std::nullopt;
  const std::string_view before = sent;
  const char32_t code_point = text::next_code_point(sent);
  const std::string_view bytes = before.substr(0, before.size() - sent.size());
  // Control characters beyond ASCII, such as U+0085, and broken bytes become an unknown key, so
  // they never get into a line.
  if (text::is_control(code_point) || !text::is_valid_utf8(bytes)) return Key{};
  return Key{Key::character, std::string(bytes)};
}

}  // namespace

std::optional<Key> take_key(std::string_view& sent, bool is_all) {
  if (sent.empty()) return std::nullopt;
  const char first = sent[0];
  if (first == escape) return take_escape(sent, is_all);
  // Where char is signed, bytes from 0x80 are negative and would pass for control characters
  // without the cast.
  if (static_cast<unsigned char>(first) >= ' ' && first != delete_) return take_character(sent, is_all);
  sent.remove_prefix(1);
  switch (first) {
    case '\r':
    case '\n': return Key{Key::enter};
    case '\t': return Key{Key::tab};
    case '\b':
    case delete_: return Key{Key::backspace};
    default: break;
  }
  // Ctrl with a letter sends its place in the alphabet: 3 is "c". Ctrl-H, I, J and M can't be told
  // from Backspace, Tab and Enter and were taken above.
  const bool is_letter = first >= 1 && first <= 26;
  return is_letter ? Key{Key::control, std::string(1, static_cast<char>('a' + first - 1))} : Key{};
}

bool edit(std::string& line, const Key& key) {
  if (key.kind == Key::character) {
    line += key.text;
  } else if (key.kind == Key::backspace) {
    while (!line.empty() && (line.back() & 0xC0) == 0x80) line.pop_back();
    // The loop has removed the continuation bytes; this is the first byte of the character. Of
    // "é", C3 A9, A9 goes there and C3 here.
    if (!line.empty()) line.pop_back();
  } else if (key == Key{Key::control, "u"}) {
    line.clear();
  } else {
    return false;
  }
  return true;
}

// -------------------------------------------------------------------------------------------------

bool Dialog::is_possible(const ProcessEnv& env) {
  return is_terminal(stdin) && is_terminal(stderr) && env.var("TERM") != "dumb";
}

void Dialog::draw(const std::vector<Line>& lines) {
  // Dialog::read() compares this with the present size to ask for a redraw.
  drawn_for_ = size();
  // Without wrapping, as a terminal may find a character wider than we do.
  std::string block = "\x1b[?7l" + back_to_first_line();
  // Not earlier: back_to_first_line() still needed the old widths.
  drawn_.clear();
  // More lines than rows would scroll the first one out of reach of the cursor.
  for (const Line& line : lines | std::views::take(drawn_for_.rows)) {
    block += drawn_.empty() ? "\x1b[2K" : "\r\n\x1b[2K";
    std::size_t left = drawn_for_.columns - 1;
    for (const auto& [text, style] : line) {
      const std::string shown = shortened_to_columns(terminal_safe_line(text), left);
      left -= columns_of(shown);
      block += has_colours_ && style != Style::plain ? fmt::format("{}{}\x1b[0m", code_of(style), shown) : shown;
    }
    // What the line really takes: of 80 columns 79 may be used, and if 77 are left, it is 2.
    drawn_.push_back(drawn_for_.columns - 1 - left);
  }
  // Clears what a longer drawing left below, and turns wrapping on again.
  write(block + "\x1b[J\x1b[?7h");
}

void Dialog::erase() {
  if (!drawn_.empty()) write(back_to_first_line() + "\x1b[J");
  drawn_.clear();
}

std::string Dialog::back_to_first_line() const {
  // A terminal that became narrower has wrapped them.
  const std::size_t width = size().columns;
  // The cursor stands in the last row. Lines of 70 and 10 columns in a window that now has 40 take
  // 2 and 1 rows, so it goes up 2. An empty line still takes one row. Going up by 0 is left out,
  // as terminals take 0 for 1.
  std::size_t rows = 0;
  for (const std::size_t columns : drawn_) rows += std::max<std::size_t>(1, (columns + width - 1) / width);
  return rows > 1 ? fmt::format("\r\x1b[{}A", rows - 1) : "\r";
}

}  // namespace orvane

// Ways to read a text in which something may hide: a token with a colour or an invisible character
// in its middle, a key whose lines are joined by "\n" in JSON.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace orvane {

class Reading {
 public:
  // Stands in a reading for each byte that nobody sees: of terminal sequences, of control and
  // invisible characters, and of what is no UTF-8. It is neither a blank nor part of a word.
  static constexpr char hidden = '\x7F';

  // The text with its hidden bytes marked, and with spaces in place of all other blanks but tabs
  // and line breaks. Every byte keeps its place.
  explicit Reading(std::string_view text);

  // The same without its hidden bytes; nothing if there are none.
  std::optional<Reading> joined() const;
  // The same with its JSON escapes decoded; nothing if there are none.
  std::optional<Reading> decoded() const;

  const std::string& text() const { return text_; }
  // Where the text that this one was made from has what stands here at `place`.
  std::size_t place_in_source(std::size_t place) const;

 private:
  // From `here` on, both texts run side by side until the next jump.
  struct Jump {
    std::size_t here;
    std::size_t there;
  };

  Reading() = default;
  void copy(std::string_view source, std::size_t end);
  void go_on_at(std::size_t there) { jumps_.push_back({text_.size(), there}); }

  std::string text_;
  std::vector<Jump> jumps_;
};

// Whether a backslash escapes what stands at `place`.
bool is_escaped(std::string_view text, std::size_t place);
// Where the JSON escape ends whose backslash stands before `place`; `place` itself if there is
// none.
std::size_t end_of_escape(std::string_view text, std::size_t place);

// Without terminal sequences, control characters (but tabs and line breaks) and those that reorder
// what people see.
std::string without_controls(std::string text);

}  // namespace orvane

/*
 * Reads a small notation of lists, tables, quoted texts and plain words into a JSON value by
 * recursive descent. Reader keeps the unread text in rest_, and its methods eat from the front of
 * it: value() picks the form by the first character behind blanks, and list() and table() call it
 * again for what they hold. A nullopt from within is passed up and ends the reading.
 */
#include "base/inline_value.h"

#include <string>

#include "base/text.h"

namespace orvane {
namespace {

// Deep enough for every setting, and shallow enough for the stack.
constexpr int most_levels = 16;

class Reader {
 public:
  explicit Reader(std::string_view text) : rest_(text) {}

  std::optional<json::Value> whole() {
    auto result = value(0);
    return result && text::is_blank(rest_) ? result : std::nullopt;
  }

 private:
  std::optional<json::Value> value(int level) {
    if (level > most_levels) return std::nullopt;
    if (takes('[')) return list(level + 1);
    if (takes('{')) return table(level + 1);
    if (takes('"')) return quoted();
    return json::Value(word_before(",[]{}"));
  }

  std::optional<json::Value> list(int level) {
    json::Array items;
    // `more` tells that a comma came before, so [a,] ends well, while ["a" b] fails: neither
    // bracket nor comma follows the quoted text.
    for (bool more = true; !takes(']'); more = takes(',')) {
      auto item = more ? value(level) : std::nullopt;
      if (!item) return std::nullopt;
      items.push_back(std::move(*item));
    }
    return items;
  }

  std::optional<json::Value> table(int level) {
    json::Object members;
    for (bool more = true; !takes('}'); more = takes(',')) {
      const auto key = takes('"') ? quoted() : json::Value(word_before("=,[]{}"));
      if (!more || !key || !takes('=')) return std::nullopt;
      auto member = value(level);
      if (!member) return std::nullopt;
      // A repeated key keeps the later value.
      members[key->get_string()] = std::move(*member);
    }
    return members;
  }

  std::string_view word_before(std::string_view ends) {
    const std::string_view word = rest_.substr(0, rest_.find_first_of(ends));
    rest_.remove_prefix(word.size());
    return text::trim(word);
  }

  // Behind the opening quote.
  std::optional<json::Value> quoted() {
    // A backslash counts for two characters, so an escaped quote ends nothing. As the last
    // character it carries `end` past the size, which is refused below.
    std::size_t end = 0;
    while (end < rest_.size() && rest_[end] != '"') end += rest_[end] == '\\' ? 2 : 1;
    if (end >= rest_.size()) return std::nullopt;
    const std::string literal = "\"" + std::string(rest_.substr(0, end + 1));
    rest_.remove_prefix(end + 1);
    try {
      return json::parse(literal);
    } catch (const json::ParseError&) {
      return std::nullopt;
    }
  }

  bool takes(char expected) {
    const std::string_view behind_blanks = text::trim(rest_);
    if (!behind_blanks.starts_with(expected)) return false;
    rest_.remove_prefix(static_cast<std::size_t>(behind_blanks.data() - rest_.data()) + 1);
    return true;
  }

  std::string_view rest_;
};

}  // namespace

std::optional<json::Value> parse_inline_value(std::string_view text) {
  return Reader(text).whole();
}

}  // namespace orvane

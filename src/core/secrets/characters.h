// Reading long texts quickly: nearly all of them hold no secret, and each is looked through.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace orvane::secrets {

enum Kind : std::uint8_t { other, small, capital, digit };

inline constexpr std::array<Kind, 256> kinds = [] {
  std::array<Kind, 256> result{};
  for (char c = 'a'; c <= 'z'; ++c) result[static_cast<std::uint8_t>(c)] = small;
  for (char c = 'A'; c <= 'Z'; ++c) result[static_cast<std::uint8_t>(c)] = capital;
  for (char c = '0'; c <= '9'; ++c) result[static_cast<std::uint8_t>(c)] = digit;
  return result;
}();
inline Kind kind_of(char c) { return kinds[static_cast<std::uint8_t>(c)]; }

// Letters of all languages and what joins them in names; and what may stand between a name and "=": quotes, blanks,
// brackets, marks of Markdown.
enum Part : std::uint8_t { none, of_name, behind_name };

inline constexpr std::array<Part, 256> parts = [] {
  std::array<Part, 256> result{};
  for (std::size_t i = 0; i < result.size(); ++i) result[i] = kinds[i] != other || i >= 0x80 ? of_name : none;
  for (const char c : std::string_view("_-")) result[static_cast<std::uint8_t>(c)] = of_name;
  for (const char c : std::string_view(" \t\"'`*\\]")) result[static_cast<std::uint8_t>(c)] = behind_name;
  return result;
}();
inline Part part_of(char c) { return parts[static_cast<std::uint8_t>(c)]; }

// The last word in front of `place`, where it may be the name of what is assigned there.
inline std::string_view word_before(std::string_view text, std::size_t place, std::size_t from) {
  constexpr std::size_t longest = 80;
  std::size_t end = place;
  while (end > from && part_of(text[end - 1]) == behind_name) --end;
  std::size_t begin = end;
  while (begin > from && end - begin < longest && part_of(text[begin - 1]) == of_name) --begin;
  return text.substr(begin, end - begin);
}

// Finds the next of several characters by asking for each alone, which the processor does for many bytes at once.
template <char... characters>
class NextOf {
 public:
  explicit NextOf(std::string_view text) : text_(text) { next_.fill(0); }

  // `from` may not go back. npos where there is none.
  std::size_t find(std::size_t from) {
    constexpr std::array<char, sizeof...(characters)> wanted = {characters...};
    std::size_t first = std::string_view::npos;
    for (std::size_t i = 0; i < wanted.size(); ++i) {
      if (next_[i] != std::string_view::npos && (next_[i] < from || !is_known_[i])) {
        next_[i] = text_.find(wanted[i], from);
        is_known_[i] = true;
      }
      first = next_[i] < first ? next_[i] : first;
    }
    return first;
  }

 private:
  const std::string_view text_;
  std::array<std::size_t, sizeof...(characters)> next_;
  std::array<bool, sizeof...(characters)> is_known_{};
};

}  // namespace orvane::secrets

/*
 * Replaces brace groups by the texts they stand for, one group at a time from left to right.
 * expand finds the next group through group_at, puts each choice in its place and calls itself on
 * the result, collecting finished texts in one shared vector. Limits on length, braces and results
 * keep this small; beyond them expand_braces answers with unknown_text alone.
 */
#include "core/capture/braces.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>

#include "core/capture/place.h"

namespace orvane::capture {
namespace {

constexpr std::size_t most_texts = 64;
constexpr std::size_t longest_text = 4096;

// The texts between the commas of the group that begins at `open`, and where it ends. Without a
// comma there is one text, without an end there is none.
struct Group {
  std::vector<std::string_view> choices;
  std::size_t end = 0;
};
Group group_at(std::string_view text, std::size_t open) {
  Group group;
  std::size_t begin = open + 1;
  int depth = 0;
  for (std::size_t i = open; i < text.size(); ++i) {
    if (text[i] == '{') ++depth;
    if (text[i] == '}') --depth;
    // Only commas at depth 1 separate: "{a,{b,c}}" gives "a" and "{b,c}", and the inner group is
    // left for a later round.
    if (depth == 0 || (depth == 1 && text[i] == ',')) {
      group.choices.push_back(text.substr(begin, i - begin));
      begin = i + 1;
    }
    if (depth == 0) {
      group.end = begin;
      return group;
    }
  }
  return {};
}

// "1", "2" and "3" for "1..3". Of others only the looks are known: between two digits or letters there
// is no slash.
std::vector<std::string> sequence(std::string_view range) {
  std::uint32_t first = 0;
  std::uint32_t last = 0;
  std::from_chars(range.begin(), range.end(), first);
  std::from_chars(range.begin() + range.find("..") + 2, range.end(), last);
  // Writing the numbers out again and comparing shows whether the range was nothing but two plain
  // numbers: "01..03", "1..9..2" and "a..c" all fail here.
  const bool is_of_numbers = range == fmt::format("{}..{}", first, last);
  if (is_of_numbers && first <= last && last - first < most_texts) {
    std::vector<std::string> numbers;
    for (; first <= last; ++first) numbers.push_back(std::to_string(first));
    return numbers;
  }
  const bool has_sign =
      range.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789.") !=
      range.npos;
  return {has_sign ? std::string(1, unknown_text) : "*"};
}

void expand(const std::string& text, std::size_t from, std::vector<std::string>& texts) {
  // Stops only after one text too many, since expand_braces tells by the 65th that there were more
  // than 64.
  if (texts.size() > most_texts) return;
  const std::size_t open = text.find('{', from);
  if (open == text.npos) {
    texts.push_back(text);
    return;
  }
  const Group group = group_at(text, open);
  const auto with = [&](std::string_view choice) {
    return text.substr(0, open).append(choice).append(text.substr(group.end));
  };
  if (group.choices.size() > 1) {
    // Goes on at `open`, not behind the choice, because the choice may begin with a group of its
    // own.
    for (const std::string_view choice : group.choices) expand(with(choice), open, texts);
  } else if (group.choices.size() == 1 && group.choices[0].find("..") != text.npos) {
    for (const std::string& item : sequence(group.choices[0])) expand(with(item), open, texts);
  } else {
    // A group without a choice keeps its braces, but what is inside still counts: "{a{b,c}}"
    // becomes "{ab}" and "{ac}".
    expand(text, open + 1, texts);
  }
}

}  // namespace

std::vector<std::string> expand_braces(std::string_view text) {
  std::vector<std::string> texts;
  // Every call of expand uses up or passes one opening brace, so their number also bounds the
  // depth of the recursion.
  if (text.size() <= longest_text && std::ranges::count(text, '{') <= std::ptrdiff_t{most_texts})
    expand(std::string(text), 0, texts);
  if (texts.empty() || texts.size() > most_texts) texts = {std::string(1, unknown_text)};
  return texts;
}

}  // namespace orvane::capture

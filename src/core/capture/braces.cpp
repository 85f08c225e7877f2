#include "core/capture/braces.h"

#include <algorithm>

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

void expand(const std::string& text, std::size_t from, std::vector<std::string>& texts) {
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
    for (const std::string_view choice : group.choices) expand(with(choice), open, texts);
  } else if (group.choices.size() == 1 && group.choices[0].find("..") != text.npos) {
    // Between two digits or letters there is no slash.
    const bool has_sign =
        group.choices[0].find_first_not_of(
            "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789.") != text.npos;
    expand(with(has_sign ? std::string(1, unknown_text) : "*"), open, texts);
  } else {
    expand(text, open + 1, texts);
  }
}

}  // namespace

std::vector<std::string> expand_braces(std::string_view text) {
  std::vector<std::string> texts;
  if (text.size() <= longest_text && std::ranges::count(text, '{') <= std::ptrdiff_t{most_texts})
    expand(std::string(text), 0, texts);
  if (texts.empty() || texts.size() > most_texts) texts = {std::string(1, unknown_text)};
  return texts;
}

}  // namespace orvane::capture

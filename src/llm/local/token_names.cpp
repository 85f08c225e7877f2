/*
 * Cuts a text at the names it holds. append walks through the text, asks name_at at each place,
 * hands the stretch before a found name to the callback and then pushes the name's token. Both
 * write to one token list, so this order keeps the tokens in the order of the text. add keeps
 * names_ sorted by falling length, and name_at relies on that to meet the longest name first.
 */
#include "llm/local/token_names.h"

#include <algorithm>
#include <utility>

#include "base/text.h"

namespace orvane::local {
namespace {

bool is_word_character(char32_t c) {
  return c == '_' || text::is_letter_or_digit(c);
}

char32_t last_character(std::string_view text) {
  // Steps back over UTF-8 continuation bytes (10xxxxxx) to the start of the character. The text
  // must not be empty, or size() - 1 wraps around.
  std::size_t start = text.size() - 1;
  while (start > 0 && (text[start] & 0xc0) == 0x80) --start;
  text.remove_prefix(start);
  return text::next_code_point(text);
}

}  // namespace

void TokenNames::add(const json::Value& description, std::string text) {
  if (text.empty()) return;
  const auto is = [&](std::string_view name) { return description.at(name).as_bool(); };
  const std::size_t length = text.size();
  // The place before the first shorter name: names of equal length stay in the order of their
  // adding.
  const auto place =
      std::ranges::find_if(names_, [&](const Name& name) { return name.text.size() < length; });
  names_.insert(place, {std::move(text), description.at("id").to_number<Token>(), is("lstrip"),
                        is("rstrip"), is("single_word")});
}

const TokenNames::Name* TokenNames::name_at(std::string_view text, std::size_t place) const {
  const std::string_view rest = text.substr(place);
  for (const Name& name : names_) {
    if (!rest.starts_with(name.text)) continue;
    std::string_view behind = rest.substr(name.text.size());
    if (name.is_word && ((place > 0 && is_word_character(last_character(text.substr(0, place)))) ||
                         (!behind.empty() && is_word_character(text::next_code_point(behind)))))
      return nullptr;
    return &name;
  }
  return nullptr;
}

void TokenNames::append(std::string_view text, std::vector<Token>& tokens,
                        const Between& between) const {
  std::size_t start = 0;  // of what has no tokens yet
  for (std::size_t place = 0; place < text.size();) {
    const Name* name = name_at(text, place);
    if (!name) {
      ++place;
      continue;
    }
    std::string_view before = text.substr(start, place - start);
    while (name->takes_space_before && !before.empty() &&
           text::is_white_space(last_character(before)))
      before = text::first_bytes(before, before.size() - 1);
    if (!before.empty()) between(before, start == 0);
    tokens.push_back(name->token);
    place += name->text.size();
    while (name->takes_space_behind && place < text.size()) {
      std::string_view rest = text.substr(place);
      if (!text::is_white_space(text::next_code_point(rest))) break;
      place = text.size() - rest.size();
    }
    // From here start is above 0, so what follows a name is never reported as the start, even if
    // the name opened the text.
    start = place;
  }
  if (start < text.size()) between(text.substr(start), start == 0);
}

}  // namespace orvane::local

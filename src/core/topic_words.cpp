/*
 * Reduces sentences to the words that tell something and compares those. words_of cuts the text
 * and tells_something drops little words and negations; topic_words makes a set of the rest.
 * meaning_of instead keeps the order and writes one word for each negation, which is_negative and
 * say_the_same need.
 */
#include "core/topic_words.h"

#include <algorithm>
#include <vector>

#include "base/text.h"
#include "core/language.h"
#include "core/stem.h"
#include "core/title_key.h"

namespace orvane {
namespace {

using language::Meaning;

constexpr std::string_view negation = "not";

// Small letters, with each accent joined to its letter.
std::vector<std::string> words_of(std::string_view text) {
  const std::string lower = text::composed(text::lower(text));
  std::vector<std::string> words;
  std::string word;
  for (std::string_view rest = lower; !rest.empty();) {
    const char32_t c = text::next_code_point(rest);
    if (text::is_letter_or_digit(c) || c == '#' || c == '+') {
      text::append_code_point(word, c);
    } else if (!word.empty()) {
      words.push_back(std::move(word));
      // A moved-from string has no certain content; this makes it empty for the next word.
      word.clear();
    }
  }
  if (!word.empty()) words.push_back(std::move(word));
  return words;
}

std::string plain(std::string_view word) {
  std::string letters;
  while (!word.empty()) text::append_code_point(letters, text::plain_letter(text::next_code_point(word)));
  return letters;
}

bool tells_something(const std::string& word) {
  const std::string letters = plain(word);
  return text::count_code_points(word) > 1 && !language::words(Meaning::little).contains(letters) &&
         !language::words(Meaning::no).contains(letters);
}

// What counts in a statement, with one word for all negations.
std::vector<std::string> meaning_of(std::string_view text) {
  const WordSet& negations = language::words(Meaning::no, language::of(SpokenText(text)));
  std::vector<std::string> meaning;
  for (std::string& word : words_of(text)) {
    // Has to come before tells_something, which would drop the negations.
    if (negations.contains(plain(word)))
      meaning.emplace_back(negation);
    else if (tells_something(word))
      meaning.push_back(std::move(word));
  }
  return meaning;
}

// Two negations cancel, so only an odd number makes a statement negative.
bool is_negative(const std::vector<std::string>& meaning) {
  return std::ranges::count(meaning, negation) % 2 == 1;
}

WordSet subject_of(const std::vector<std::string>& meaning) {
  WordSet subject(meaning.begin(), meaning.end());
  if (const auto found = subject.find(negation); found != subject.end()) subject.erase(found);
  return subject;
}

}  // namespace

WordSet topic_words(std::string_view text) {
  WordSet topic;
  for (std::string& word : words_of(text))
    if (tells_something(word)) topic.insert(std::move(word));
  return topic;
}

// The set is sorted, so equal topics give equal keys whatever the order of their words.
std::string topic_key(std::string_view text) {
  std::string key;
  for (const std::string& word : topic_words(text)) key += (key.empty() ? "" : " ") + word;
  return key;
}

WordSet words_of_key(std::string_view key) {
  const std::string words = text::collapse_white_space(key);
  if (words.empty()) return {};
  const auto all = text::split(words, ' ');
  return {all.begin(), all.end()};
}

// Shared words divided by all different ones: npm and pnpm against pnpm is 1 / (2 + 1 - 1) = 0.5.
// Two empty sets share nothing and give 0, so 0 / 0 is never worked out.
double similarity(const WordSet& a, const WordSet& b) {
  const auto shared =
      std::ranges::count_if(a, [&](const std::string& word) { return b.contains(word); });
  const std::size_t all = a.size() + b.size() - static_cast<std::size_t>(shared);
  return shared == 0 ? 0 : static_cast<double>(shared) / static_cast<double>(all);
}

// The smaller set of stems must lie wholly in the larger. "test commit" and "lint commit" share 1
// of 3, yet give 0, as each has a word of its own.
double likeness(const WordSet& one, const WordSet& other) {
  const WordSet a = stems_of(one), b = stems_of(other);
  const bool is_part =
      a.size() < b.size() ? std::ranges::includes(b, a) : std::ranges::includes(a, b);
  return is_part ? similarity(a, b) : 0;
}

bool is_negative(std::string_view text) {
  return is_negative(meaning_of(text));
}

// Gives the words as topic spells them, so swapping the two can change the result. Beginnings
// count from four bytes on: "commit" fits "commits", but "npm" doesn't fit "npmrc".
WordSet words_in_both(const WordSet& topic, const WordSet& other) {
  constexpr std::size_t shortest = 4;  // of which another is only a form
  const auto is_same = [](std::string_view a, std::string_view b) {
    return a == b || (std::min(a.size(), b.size()) >= shortest && (a.starts_with(b) || b.starts_with(a)));
  };
  WordSet common;
  for (const std::string& word : topic)
    if (std::ranges::any_of(other, [&](const std::string& each) { return is_same(word, each); })) common.insert(word);
  return common;
}

// Two texts without a subject, such as "Use it", are not the same, though their lists may be
// equal.
bool say_the_same(std::string_view a, std::string_view b) {
  const auto first = meaning_of(a);
  return !subject_of(first).empty() && first == meaning_of(b);
}

// Titles of little words alone, such as "It", can only match by title_key; blank ones never match.
bool name_the_same(std::string_view a, std::string_view b) {
  return (!text::is_blank(a) && title_key(a) == title_key(b)) || say_the_same(a, b);
}

}  // namespace orvane

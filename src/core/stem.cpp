/*
 * Takes endings off a word in a fixed order: the plural, then "ing" or "ed", then a last "e", then
 * one of two equal letters. Each step works on what the last one left: "stopping" becomes "stopp",
 * then "stop".
 */
#include "core/stem.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/text.h"
#include "core/language.h"

namespace orvane {

std::string stem_of(std::string_view told) {
  constexpr std::size_t shortest = 3;
  std::string word;
  while (!told.empty()) text::append_code_point(word, text::plain_letter(text::next_code_point(told)));
  const auto replace_end = [&](std::string_view ending, std::string_view with) {
    // At least two bytes must stay before the ending, so "is" keeps its "s".
    if (!word.ends_with(ending) || word.size() < ending.size() + shortest - 1) return false;
    word.replace(word.size() - ending.size(), ending.size(), with);
    return true;
  };
  // Each phrase holds two endings, the one to keep first. The first pair that fits wins, and "s"
  // is then left alone.
  static const std::vector<std::pair<std::string, std::string>> numbers = [] {
    std::vector<std::pair<std::string, std::string>> pairs;
    for (const std::string& pair : language::phrases(language::Meaning::numbers))
      if (const std::size_t at = pair.find(' '); at != pair.npos) pairs.emplace_back(pair.substr(0, at), pair.substr(at + 1));
    return pairs;
  }();
  if (std::ranges::none_of(numbers, [&](const auto& pair) { return replace_end(pair.second, pair.first); }) &&
      !word.ends_with("ss"))
    replace_end("s", "");
  // In "string" the vowel is at 3, and 3 + 3 is not below 6, so "ing" stays.
  const std::size_t vowel = word.find_first_of("aeiouy");
  if (vowel != word.npos && vowel + shortest < word.size() &&  // not "string"
      !replace_end("ing", "")) replace_end("ed", "");
  replace_end("e", "");
  if (word.size() > 2 && word[word.size() - 1] == word[word.size() - 2]) word.pop_back();  // "stopping"
  constexpr std::string_view one = "my", several = "ni";  // "item" and "itens", "library" and "libraries"
  // An empty word looks up "-", which isn't found, so its back() is not touched.
  if (const std::size_t at = one.find(word.empty() ? '-' : word.back()); at != one.npos) word.back() = several[at];
  return word;
}

WordSet stems_of(const WordSet& words) {
  WordSet stems;
  for (const std::string& word : words) stems.insert(stem_of(word));
  return stems;
}

}  // namespace orvane

#include "store/rare_words.h"

#include <algorithm>

namespace orvane {
namespace {

// Among 2,200 texts the results stayed the same down to one in twenty looked at.
constexpr std::int64_t enough_rows = 2000;

}  // namespace

WordsByRarity by_rarity(const std::vector<std::string>& words, const CountRows& count) {
  struct Counted {
    std::int64_t rows;
    const std::string* word;
  };
  std::vector<Counted> counted;
  for (const std::string& word : words)
    if (const std::int64_t rows = count(word, enough_rows)) counted.push_back({rows, &word});
  std::ranges::stable_sort(counted, {}, &Counted::rows);

  WordsByRarity sorted;
  std::int64_t rows = 0;
  for (const Counted& one : counted) {
    (rows < enough_rows ? sorted.rare : sorted.common).push_back(*one.word);
    rows += one.rows;
  }
  return sorted;
}

}  // namespace orvane

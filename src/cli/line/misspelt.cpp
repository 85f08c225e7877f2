/*
 * Finds the name a mistyped word was probably meant to be, by counting the slips between them. The
 * nearest name wins, provided it lies within a limit that grows with the length of the word.
 */
#include "cli/line/misspelt.h"

#include <algorithm>
#include <utility>

namespace orvane::cli {
namespace {

// How many letters were added, left out, mistaken or swapped with the next.
std::size_t slips(std::string_view a, std::string_view b) {
  // `row` belongs to the first i letters of `a`, `last` to i - 1 and `before` to i - 2. The third
  // is needed for swaps: "hlep" is one slip from "help", not two.
  std::vector<std::size_t> before, last, row(b.size() + 1);
  for (std::size_t j = 0; j < row.size(); ++j) row[j] = j;
  for (std::size_t i = 1; i <= a.size(); ++i) {
    before = std::exchange(last, row);
    row[0] = i;
    for (std::size_t j = 1; j <= b.size(); ++j) {
      row[j] = std::min({last[j] + 1, row[j - 1] + 1, last[j - 1] + (a[i - 1] != b[j - 1])});
      if (i > 1 && j > 1 && a[i - 1] == b[j - 2] && a[i - 2] == b[j - 1])
        row[j] = std::min(row[j], before[j - 2] + 1);
    }
  }
  return row.back();
}

}  // namespace

std::string misspelt(std::string_view word, const std::vector<std::string>& names) {
  const auto bare = [](std::string_view text) {
    // Dashes alone leave an empty text, which the minimum allows for.
    return text.substr(std::min(text.find_first_not_of('-'), text.size()));
  };
  word = bare(word);
  std::string found;
  // One more than is allowed: a word of 4 letters may have 1 slip, one of 9 letters 3.
  std::size_t fewest = std::max<std::size_t>(word.size() / 3, 1) + 1;
  for (const std::string& name : names) {
    // Whoever stops early has mistaken nothing.
    const std::size_t count =
        word.size() > 2 && bare(name).starts_with(word) ? 0 : slips(word, bare(name));
    // Of equally near names the first stays. A word with as many slips as letters has nothing in
    // common with the name; an empty word thus finds none.
    if (count >= fewest || count >= word.size()) continue;
    fewest = count;
    found = name;
  }
  return found;
}

}  // namespace orvane::cli

// Searches look only at rows that have one of the rarest words; the others help to rank them. Most
// questions hold a word that a third of all pages have, and ranking those takes a hundred times as
// long as finding them, for the same pages at the top.
#pragma once

#include <functional>
#include <string>
#include <vector>

namespace orvane {

struct WordsByRarity {
  std::vector<std::string> rare;  // enough rows have one of them
  std::vector<std::string> common;
};

// `count` tells how many rows have a word, and stops at `most`. Words that no row has are left out.
using CountRows = std::function<std::int64_t(const std::string& word, std::int64_t most)>;
WordsByRarity by_rarity(const std::vector<std::string>& words, const CountRows& count);

}  // namespace orvane

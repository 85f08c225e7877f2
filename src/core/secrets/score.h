// Whether a word is a secret, by how it looks and by what stands around it: a sum of weights, which
// bench/secret_weights.py fits to tests/secrets.txt. What it takes wrongly is a new text there, and no code.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/secrets/patterns.h"

namespace orvane::secrets {

// The higher, the more tells that text[begin, end) is one. Above 0 it is more likely than not.
float score_of(std::string_view text, std::size_t begin, std::size_t end);

// Words that no pattern knows, in texts that speak of secrets.
void find_told_words(std::string_view text, std::vector<Found>& found);

// Whether so much speaks against a word that a pattern has taken for one that it stays.
bool is_doubtful(std::string_view text, std::size_t begin, std::size_t end);

// For fitting: the words that may be secrets, and the names of all weights that one gets.
std::vector<Found> words_to_judge(std::string_view text);
std::vector<std::string> signs_of(std::string_view text, const Found& word);

}  // namespace orvane::secrets

// The words that a plain full-text query does without.
#pragma once

#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

namespace orvane {

using Stopwords = std::unordered_set<std::string>;  // in lower case

// The configured words, or common English ones when none are configured. An empty list filters nothing.
Stopwords stopwords(const std::optional<std::vector<std::string>>& configured);

// Those of a text's words that only hold it together, in Portuguese, German, Spanish or French: "como", "wie". Nothing
// for an English text, whose words of that kind are stop words.
Stopwords function_words(const std::vector<std::string>& text);

}  // namespace orvane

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

}  // namespace orvane

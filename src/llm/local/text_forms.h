// What happens to a text before it is cut into tokens: the parts `normalizer` and `pre_tokenizer`
// of a tokenizer.json.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

namespace orvane::local {

// Both throw std::runtime_error for a kind that no known model uses.

// Gives the text the form in which the model has learned it.
using Normalizer = std::function<std::string(std::string_view text)>;
Normalizer normalizer(const json::Value& description);

// Adds the words of a text, none of them empty. `is_start`: nothing stands before it.
using WordSplitter =
    std::function<void(std::string_view text, bool is_start, std::vector<std::string>& words)>;
WordSplitter word_splitter(const json::Value& description);

}  // namespace orvane::local

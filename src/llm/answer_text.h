// What a model writes around the JSON that it was asked for.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/json.h"

namespace orvane::llm {

// Without the model's reasoning and without a code fence around all of it. JSON within the text
// stays as it is, whatever its texts say.
std::string clean_answer(std::string_view text);

// The first JSON object in a text that may hold anything else too, but none of a list of several.
// Nothing when there is none, not even a broken one; throws an LlmError of the kind `serde` for
// what looks like one and does not read.
std::optional<json::Value> find_object(std::string_view text);

}  // namespace orvane::llm

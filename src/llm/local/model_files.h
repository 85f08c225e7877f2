// The three files of a model, read with words about what failed.
#pragma once

#include <filesystem>

#include "base/json.h"
#include "llm/local/tokenizer.h"
#include "llm/local/weights.h"

namespace orvane::local {

json::Value read_config(const std::filesystem::path& directory);
Tokenizer read_tokenizer(const std::filesystem::path& directory);
Weights read_weights(const std::filesystem::path& directory);

}  // namespace orvane::local

// How a word becomes tokens: the part `model` of a tokenizer.json.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/json.h"

namespace orvane::local {

using Token = std::uint32_t;

struct TextHash {
  using is_transparent = void;
  std::size_t operator()(std::string_view text) const {
    return std::hash<std::string_view>()(text);
  }
};
template <class Value>
using TextMap = std::unordered_map<std::string, Value, TextHash, std::equal_to<>>;

class TokenModel {
 public:
  virtual ~TokenModel() = default;
  // Adds the tokens of the word, which is never empty.
  virtual void append(std::string_view word, std::vector<Token>& tokens) const = 0;
};

// Each throws where the object is none of its kind.
std::unique_ptr<TokenModel> word_piece_model(const json::Value& model);
std::unique_ptr<TokenModel> unigram_model(const json::Value& model);
std::unique_ptr<TokenModel> byte_pair_model(const json::Value& model);

}  // namespace orvane::local

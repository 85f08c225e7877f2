// Tokens that people may write by their names ("[MASK]"): the part `added_tokens` of a
// tokenizer.json.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "llm/local/token_model.h"

namespace orvane::local {

class TokenNames {
 public:
  void add(const json::Value& description, std::string text);

  // Adds the tokens whose names stand in the text. What stands between them goes to `between`,
  // which adds its own.
  using Between = std::function<void(std::string_view text, bool is_start)>;
  void append(std::string_view text, std::vector<Token>& tokens, const Between& between) const;

 private:
  struct Name {
    std::string text;
    Token token;
    bool takes_space_before;
    bool takes_space_behind;
    bool is_word;  // no letter or digit may stand beside it
  };
  const Name* name_at(std::string_view text, std::size_t place) const;

  std::vector<Name> names_;  // the longest first
};

}  // namespace orvane::local

// Texts as the numbers that a model reads, by its tokenizer.json.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "llm/local/text_forms.h"
#include "llm/local/token_model.h"
#include "llm/local/token_names.h"

namespace orvane::local {

class Tokenizer {
 public:
  // The limit and the filling that the description may ask for don't count: callers know theirs.
  // Throws where it asks for something that no known model needs.
  explicit Tokenizer(const json::Value& description);

  // With the tokens that the model wants around a text. What makes more than `most` tokens is left
  // out at the end of the text.
  std::vector<Token> operator()(std::string_view text, std::size_t most) const;
  // Two texts that are read together. The longer one is cut first.
  std::vector<Token> operator()(std::string_view first, std::string_view second,
                                std::size_t most) const;

 private:
  // What stands in a row with the texts: a token, or the place of a text.
  struct Part {
    enum { token, first_text, second_text } kind;
    Token value = 0;
  };
  using Frame = std::vector<Part>;
  static Frame frame(const json::Value& post_processor, std::string_view name);
  static std::vector<Token> fill(const Frame& frame, const std::vector<Token>& first,
                                 const std::vector<Token>& second);

  std::vector<Token> tokens_of(std::string_view text) const;

  TokenNames written_names_;     // looked for in the text as it is
  TokenNames normalized_names_;  // looked for in its normal form
  Normalizer normalize_;
  WordSplitter split_;
  std::unique_ptr<TokenModel> model_;
  Frame single_;
  Frame pair_;
};

}  // namespace orvane::local

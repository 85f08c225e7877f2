/*
 * Cuts a word greedily from left to right. The constructor divides the vocabulary into names that
 * begin a word and names that continue one; append looks in the first table for the first piece
 * and in the second for the others. When a piece isn't found, the tokens already added for this
 * word are taken back.
 */
#include <algorithm>

#include "base/text.h"
#include "llm/local/token_model.h"

namespace orvane::local {
namespace {

// Takes the longest known beginning of a word, then that of the rest, which has names of its own
// ("##ing"). A word with an unknown rest is unknown as a whole.
class WordPiece : public TokenModel {
 public:
  explicit WordPiece(const json::Value& model)
      : prefix_(model.at("continuing_subword_prefix").as_string()),
        most_characters_(model.at("max_input_chars_per_word").to_number<std::size_t>()) {
    for (const auto& [name, token] : model.at("vocab").as_object()) {
      const std::string_view text = name;
      // "##ing" is kept as "ing", so append can look up bytes of the word as they stand.
      const bool is_rest = text.starts_with(prefix_);
      (is_rest ? rests_ : starts_)
          .emplace(text.substr(is_rest ? prefix_.size() : 0), token.to_number<Token>());
      longest_ = std::max(longest_, text.size());
    }
    unknown_ = model.at("vocab").at(model.at("unk_token").as_string()).to_number<Token>();
  }

  void append(std::string_view word, std::vector<Token>& tokens) const override {
    const std::size_t before = tokens.size();
    // An emptied word finds no piece in the first round and so ends as the unknown token.
    if (text::count_code_points(word) > most_characters_) word = {};
    do {
      const auto& names = tokens.size() == before ? starts_ : rests_;
      // With just "play" and "##ing" known, longest_ is 5: "playing" is tried as "playi", then
      // "play" is found, and "ing" follows from rests_.
      std::string_view piece = text::first_bytes(word, longest_);
      auto found = names.end();
      while (!piece.empty() && (found = names.find(piece)) == names.end())
        piece = text::first_bytes(piece, piece.size() - 1);
      if (piece.empty()) {
        tokens.resize(before);
        tokens.push_back(unknown_);
        return;
      }
      tokens.push_back(found->second);
      word.remove_prefix(piece.size());
    } while (!word.empty());
  }

 private:
  std::string prefix_;
  std::size_t most_characters_;
  TextMap<Token> starts_;
  TextMap<Token> rests_;
  std::size_t longest_ = 0;
  Token unknown_;
};

}  // namespace

std::unique_ptr<TokenModel> word_piece_model(const json::Value& model) {
  return std::make_unique<WordPiece>(model);
}

}  // namespace orvane::local

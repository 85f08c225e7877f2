/*
 * Cuts a word into the known tokens whose scores have the highest sum. The constructor numbers the
 * vocabulary by its order and notes the longest text. append then goes through the word from left
 * to right, keeps the best way to each place, and walks back from the end to collect the tokens. A
 * character without a token of its own can be crossed as unknown, so gaps in the vocabulary don't
 * block the way.
 */
#include <algorithm>
#include <limits>
#include <stdexcept>

#include "base/text.h"
#include "llm/local/token_model.h"

namespace orvane::local {
namespace {

// Each token has a score; a word is cut where the sum is best.
class Unigram : public TokenModel {
 public:
  explicit Unigram(const json::Value& model) : unknown_(model.at("unk_id").to_number<Token>()) {
    if (const json::Value* falls_back = json::find(model, "byte_fallback");
        falls_back && *falls_back == json::Value(true))
      throw std::runtime_error("tokens for single bytes are not supported");
    double lowest = std::numeric_limits<double>::max();
    Token token = 0;
    for (const json::Value& entry : model.at("vocab").as_array()) {
      const std::string_view text = entry.at(0).as_string();
      const double score = entry.at(1).to_number<double>();
      // Of two tokens with one text the later one counts.
      known_.insert_or_assign(std::string(text), Known{token++, score});
      longest_ = std::max(longest_, text.size());
      lowest = std::min(lowest, score);
    }
    // With a lowest score of -14, an unknown character gets -24, which is worse than any known
    // token.
    unknown_score_ = lowest - 10;
  }

  void append(std::string_view word, std::vector<Token>& tokens) const override {
    // The best way to each place in the word: its sum, and the last token with its start.
    struct Way {
      double score = -std::numeric_limits<double>::infinity();
      std::size_t start = 0;
      Token token = 0;
    };
    std::vector<Way> ways(word.size() + 1);
    ways[0].score = 0;
    // The way to start is final by now, since all earlier starts have made their offers. With a at
    // -3, b at -4 and ab at -5, the end of "ab" first gets -5, and the later offer of -7 loses. On
    // a tie the earlier start stays, which means the longer last token.
    const auto offer = [&](std::size_t start, std::size_t end, Token token, double score) {
      score += ways[start].score;
      if (score > ways[end].score) ways[end] = {score, start, token};
    };
    for (std::size_t start = 0; start < word.size();) {
      std::string_view rest = word.substr(start);
      text::next_code_point(rest);
      const std::size_t next = word.size() - rest.size();
      bool knows_character = false;
      // The end moves by whole characters, so no token can cut one in two.
      for (std::size_t end = next;;) {
        if (const auto found = known_.find(word.substr(start, end - start));
            found != known_.end()) {
          offer(start, end, found->second.token, found->second.score);
          knows_character |= end == next;
        }
        if (rest.empty()) break;
        text::next_code_point(rest);
        end = word.size() - rest.size();
        if (end - start > longest_) break;
      }
      if (!knows_character) offer(start, next, unknown_, unknown_score_);
      start = next;
    }

    // Tokens of earlier words stay untouched: the walk back adds this word's tokens last first,
    // and just these are reversed. An unknown token at the end of the previous word doesn't
    // swallow one of this word.
    const std::size_t before = tokens.size();
    for (std::size_t end = word.size(); end > 0; end = ways[end].start) {
      const Token token = ways[end].token;
      // Unknown neighbours are one unknown thing.
      if (token != unknown_ || tokens.size() == before || tokens.back() != unknown_)
        tokens.push_back(token);
    }
    std::reverse(tokens.begin() + static_cast<std::ptrdiff_t>(before), tokens.end());
  }

 private:
  struct Known {
    Token token;
    double score;
  };
  TextMap<Known> known_;
  std::size_t longest_ = 0;
  Token unknown_;
  double unknown_score_;
};

}  // namespace

std::unique_ptr<TokenModel> unigram_model(const json::Value& model) {
  return std::make_unique<Unigram>(model);
}

}  // namespace orvane::local

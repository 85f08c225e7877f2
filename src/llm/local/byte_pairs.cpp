/*
 * Splits words into tokens by joining pairs of bytes. The constructor turns the model's names into
 * numbers once: a token for each byte, and for each pair its rank and the token it becomes.
 * `append` then needs no names: it keeps the pieces of a word as a linked list and takes possible
 * joints from a queue, best rank first, until none is left.
 */
#include <algorithm>
#include <array>
#include <queue>
#include <stdexcept>

#include "base/text.h"
#include "llm/local/token_model.h"

namespace orvane::local {
namespace {

// Names of tokens write each byte as one character: itself where it can be seen, else one of those
// from U+0100 on, in order.
std::array<char32_t, 256> names_of_bytes() {
  std::array<char32_t, 256> names{};
  char32_t next = 0x100;
  for (char32_t byte = 0; byte < 256; ++byte) {
    // Bytes 0 to 32 are the first 33 hidden ones, so a space is written as U+0120; 0x7f follows as
    // U+0121.
    const bool is_hidden = byte <= ' ' || (byte >= 0x7f && byte <= 0xa0) || byte == 0xad;
    names[byte] = is_hidden ? next++ : byte;
  }
  return names;
}

// Starts with single bytes and joins neighbours, always the pair that stands first in a list.
class BytePairs : public TokenModel {
 public:
  explicit BytePairs(const json::Value& model) {
    TextMap<Token> tokens;
    for (const auto& [name, token] : model.at("vocab").as_object())
      tokens.emplace(name, token.to_number<Token>());
    const auto names = names_of_bytes();
    for (std::size_t byte = 0; byte < names.size(); ++byte) {
      std::string name;
      text::append_code_point(name, names[byte]);
      const auto found = tokens.find(name);
      bytes_[byte] = found == tokens.end() ? none : found->second;
    }

    std::uint32_t rank = 0;
    for (const json::Value& merge : model.at("merges").as_array()) {
      std::string_view left, right;
      if (merge.is_array()) {
        left = merge.at(0).as_string();
        right = merge.at(1).as_string();
      } else {
        const std::string_view both = merge.as_string();
        // The first space parts the names, as a space within a name is written as U+0120. Without
        // a space, the `min` below keeps `substr` in range and the right name is empty.
        left = both.substr(0, both.find(' '));
        right = both.substr(std::min(both.size(), left.size() + 1));
      }
      const auto known = [&](std::string_view name) {
        const auto found = tokens.find(name);
        if (found == tokens.end()) throw std::runtime_error("a pair to join has no token");
        return found->second;
      };
      // The rank is the place in the list. A pair that is listed twice keeps its first rank,
      // because `emplace` replaces nothing.
      joints_.emplace(pair(known(left), known(right)),
                      Joint{rank++, known(std::string(left) + std::string(right))});
    }
  }

  void append(std::string_view word, std::vector<Token>& tokens) const override {
    std::vector<Piece> pieces;
    // Bytes without a token are dropped, so those around them become neighbours. The first piece's
    // `previous` wraps to the greatest number, which counts as beyond the end.
    for (const char byte : word)
      if (const Token token = bytes_[static_cast<unsigned char>(byte)]; token != none)
        pieces.push_back({token, pieces.size() - 1, pieces.size() + 1});

    // A plan is out of date when one of its two pieces has been joined since.
    struct Plan {
      std::uint32_t rank;
      std::size_t left;
      Token left_token, right_token, token;
      // The queue hands out the greatest plan, so the comparison is turned round: the lowest rank
      // comes first, and among equals the one furthest left.
      bool operator<(const Plan& other) const {
        return rank != other.rank ? rank > other.rank : left > other.left;
      }
    };
    std::priority_queue<Plan> plans;
    const auto plan = [&](std::size_t left) {
      if (left >= pieces.size() || pieces[left].next >= pieces.size()) return;
      const Token a = pieces[left].token, b = pieces[pieces[left].next].token;
      if (const auto found = joints_.find(pair(a, b)); found != joints_.end())
        plans.push({found->second.rank, left, a, b, found->second.token});
    };
    for (std::size_t left = 0; left < pieces.size(); ++left) plan(left);
    while (!plans.empty()) {
      const Plan next = plans.top();
      plans.pop();
      // References and indices stay good throughout, since pieces are never added or erased here.
      Piece& left = pieces[next.left];
      // In a word of three equal bytes whose pair can be joined, plans start at 0 and 1. Once the
      // first is done, piece 1 is `none` and its plan is passed over.
      if (left.token != next.left_token || left.next >= pieces.size()) continue;
      Piece& right = pieces[left.next];
      if (right.token != next.right_token) continue;
      left.token = next.token;
      right.token = none;
      left.next = right.next;
      if (left.next < pieces.size()) pieces[left.next].previous = next.left;
      // Only the two pairs that contain the new token can have become possible.
      plan(left.previous);
      plan(next.left);
    }
    for (const Piece& piece : pieces)
      if (piece.token != none) tokens.push_back(piece.token);
  }

 private:
  static constexpr Token none = ~Token{0};
  struct Piece {
    Token token;
    std::size_t previous;  // beyond the end where there is none, as is `next`
    std::size_t next;
  };
  struct Joint {
    std::uint32_t rank;
    Token token;
  };
  // The order counts: (1, 2) and (2, 1) give different keys.
  static std::uint64_t pair(Token left, Token right) { return std::uint64_t{left} << 32 | right; }

  std::array<Token, 256> bytes_;  // `none` for those that the model leaves out
  std::unordered_map<std::uint64_t, Joint> joints_;
};

}  // namespace

std::unique_ptr<TokenModel> byte_pair_model(const json::Value& model) {
  return std::make_unique<BytePairs>(model);
}

}  // namespace orvane::local

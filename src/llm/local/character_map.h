// A table of characters with what takes their place, as "SentencePiece" packs it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace orvane::local {

class CharacterMap {
 public:
  // Four bytes with the size of a trie, the trie, and the texts it points to, each with a zero byte
  // behind it. Throws std::runtime_error when `packed` is none.
  explicit CharacterMap(std::string_view packed);

  std::string operator()(std::string_view text) const;

 private:
  // For the shortest beginning of `text` that the table has.
  std::optional<std::string_view> find(std::string_view text) const;

  std::vector<std::uint32_t> trie_;
  std::string texts_;
};

}  // namespace orvane::local

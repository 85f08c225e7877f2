#include "llm/local/character_map.h"

#include <cstring>
#include <memory>
#include <stdexcept>
#include <unicode/brkiter.h>
#include <unicode/utext.h>

#include "base/text.h"

namespace orvane::local {

CharacterMap::CharacterMap(std::string_view packed) {
  std::uint32_t size = 0;
  if (packed.size() < sizeof size) throw std::runtime_error("the table of characters is too short");
  std::memcpy(&size, packed.data(), sizeof size);
  packed.remove_prefix(sizeof size);
  if (size == 0 || size > packed.size())
    throw std::runtime_error("the table of characters is cut off");
  trie_.resize(size / sizeof(std::uint32_t));
  std::memcpy(trie_.data(), packed.data(), trie_.size() * sizeof(std::uint32_t));
  texts_ = packed.substr(size);
}

std::optional<std::string_view> CharacterMap::find(std::string_view text) const {
  // A unit of the trie: a label (bits 0 to 7), whether a text ends here (8), and the way to the
  // units of the next byte (from 10 on, in steps of 256 where bit 9 is set). Behind an end stands a
  // unit with the place of the text.
  const auto unit_at = [&](std::size_t place) { return place < trie_.size() ? trie_[place] : 0; };
  const auto way = [](std::uint32_t unit) { return (unit >> 10) << ((unit & (1u << 9)) >> 6); };
  std::size_t place = way(unit_at(0));
  for (const char c : text) {
    const auto byte = static_cast<unsigned char>(c);
    place ^= byte;
    const std::uint32_t next = unit_at(place);
    if (byte == 0 || (next & 0x800000ffu) != byte) return std::nullopt;
    place ^= way(next);
    if (next >> 8 & 1) {
      const std::size_t start = unit_at(place) & 0x7fffffffu;
      if (start >= texts_.size()) return std::nullopt;
      return std::string_view(texts_.c_str() + start);
    }
  }
  return std::nullopt;
}

std::string CharacterMap::operator()(std::string_view text) const {
  UErrorCode status = U_ZERO_ERROR;
  const std::unique_ptr<icu::BreakIterator> clusters(
      icu::BreakIterator::createCharacterInstance(icu::Locale::getRoot(), status));
  UText input = UTEXT_INITIALIZER;
  utext_openUTF8(&input, text.data(), static_cast<std::int64_t>(text.size()), &status);
  if (U_FAILURE(status)) throw std::runtime_error(u_errorName(status));
  clusters->setText(&input, status);

  // Models were made with it this way: a short cluster is looked up as a whole, and what its
  // beginning stands for takes the place of all of it.
  constexpr std::size_t short_cluster = 6;
  std::string result;
  std::int32_t start = clusters->first();
  for (std::int32_t end; (end = clusters->next()) != icu::BreakIterator::DONE; start = end) {
    std::string_view cluster = text.substr(start, end - start);
    if (cluster.size() < short_cluster) {
      if (const auto found = find(cluster)) {
        result += *found;
        continue;
      }
    }
    while (!cluster.empty()) {
      std::string_view rest = cluster;
      text::next_code_point(rest);
      const std::string_view character = cluster.substr(0, cluster.size() - rest.size());
      result += find(character).value_or(character);
      cluster = rest;
    }
  }
  utext_close(&input);
  return result;
}

}  // namespace orvane::local

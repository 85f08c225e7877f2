/*
 * Measures a text in three ways and names the first that falls short: the number of visible
 * characters, the entropy over all characters, the share of repeated words. Letters does the
 * counting for the first two in one pass.
 */
#include "knowledge/sessions/low_information.h"

#include <cmath>
#include <set>
#include <unordered_map>

#include "base/text.h"

namespace orvane::knowledge {
namespace {

struct Letters {
  std::uint64_t all = 0, visible = 0;
  std::unordered_map<char32_t, std::uint64_t> counts;

  explicit Letters(std::string_view text) {
    while (!text.empty()) {
      const char32_t letter = text::next_code_point(text);
      ++all;
      ++counts[letter];
      if (!text::is_white_space(letter)) ++visible;
    }
  }
  // Shannon entropy: "aaaa" gives 0 bits, "aabb" 1, "abcd" 2. An empty text has no counts, so
  // nothing is divided by zero.
  double bits_per_character() const {
    double bits = 0;
    for (const auto& [letter, count] : counts) {
      const double share = static_cast<double>(count) / static_cast<double>(all);
      bits -= share * std::log2(share);
    }
    return bits;
  }
};

}  // namespace

std::optional<std::string_view> low_information(std::string_view text,
                                                const EntropyFilterConfig& filter) {
  if (!filter.enabled) return std::nullopt;
  const Letters letters(text);
  if (letters.visible < filter.min_chars) return "near_empty";
  if (letters.bits_per_character() < filter.min_entropy_bits_per_char) return "low_entropy";
  const std::string plain = text::ascii_lower(text::collapse_white_space(text));
  if (plain.empty()) return std::nullopt;
  const auto words = text::split(plain, ' ');
  const std::set<std::string_view> distinct(words.begin(), words.end());
  // "go go go stop" has 4 words, 2 of them distinct, which gives 1 - 2/4 = 0.5.
  const double repeated =
      1 - static_cast<double>(distinct.size()) / static_cast<double>(words.size());
  const bool is_repetitive =
      words.size() >= filter.repetition_min_tokens && repeated > filter.max_repetition_ratio;
  return is_repetitive ? std::optional<std::string_view>("repetitive") : std::nullopt;
}

}  // namespace orvane::knowledge

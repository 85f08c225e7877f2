#include "core/capture/place_pattern.h"

#include <vector>

#include "base/text.h"

namespace orvane::capture {
namespace {

// Beyond all characters. "/**" is an optional slash and, if it is there, any text.
enum Wildcard : char32_t { one_character = 0x110000, part_of_name, any_text, optional_slash };

std::u32string symbols_of(std::string_view place) {
  std::u32string symbols;
  while (!place.empty()) {
    if (place.starts_with("/**") && (place.size() == 3 || place[3] == '/')) {
      symbols.append({optional_slash, any_text});
      place.remove_prefix(3);
    } else if (place.starts_with("**")) {
      symbols += any_text;
      place.remove_prefix(std::min(place.find_first_not_of('*'), place.size()));
    } else {
      const char32_t c = text::next_code_point(place);
      symbols += c == '*' ? char32_t{part_of_name} : c == '?' ? char32_t{one_character} : c;
    }
  }
  return symbols;
}

bool is_run(char32_t symbol) {
  return symbol == part_of_name || symbol == any_text;
}

// Whether one character can be meant by both.
bool agree(char32_t a, char32_t b) {
  if (a == optional_slash) a = '/';
  if (b == optional_slash) b = '/';
  if (a == any_text || b == any_text) return true;
  const bool a_is_wild = a >= one_character;
  const bool b_is_wild = b >= one_character;
  if (a_is_wild && b_is_wild) return true;
  return a_is_wild ? b != '/' : b_is_wild ? a != '/' : a == b;
}

// Walks through both at once and notes which pairs of positions the same text can lead to.
bool have_common_text(const std::u32string& a, const std::u32string& b) {
  const std::size_t width = b.size() + 3;  // a step goes at most two symbols ahead
  std::vector<char> reached((a.size() + 3) * width);
  reached[0] = true;
  for (std::size_t i = 0; i <= a.size(); ++i) {
    for (std::size_t j = 0; j <= b.size(); ++j) {
      char* const here = &reached[i * width + j];
      if (!*here) continue;
      if (i < a.size() && is_run(a[i])) here[width] = true;
      if (i < a.size() && a[i] == optional_slash) here[2 * width] = true;
      if (j < b.size() && is_run(b[j])) here[1] = true;
      if (j < b.size() && b[j] == optional_slash) here[2] = true;
      if (i < a.size() && j < b.size() && agree(a[i], b[j]))
        here[(is_run(a[i]) ? 0 : width) + (is_run(b[j]) ? 0 : 1)] = true;
    }
  }
  return reached[a.size() * width + b.size()];
}

std::size_t first_wildcard(std::string_view place) {
  return std::min(place.find('*'), place.find('?'));
}

// The text before the first wildcard, without the slash that belongs to "/**".
std::string_view beginning_of(std::string_view place) {
  place = place.substr(0, first_wildcard(place));
  if (place.ends_with('/')) place.remove_suffix(1);
  return place;
}

}  // namespace

PlacePattern::PlacePattern(std::string place) {
  if (place.ends_with('/')) place.pop_back();  // a root
  const std::string_view name = std::string_view(place).substr(place.rfind('/') + 1);
  is_of_files_ = first_wildcard(name) != name.npos && name.find('.') != name.npos;
  place += "/**";
  beginning_ = beginning_of(place);
  symbols_ = symbols_of(place);
  std::string_view rest = place;
  while (first_wildcard(rest) != rest.npos) {
    rest.remove_prefix(first_wildcard(rest) + 1);
    if (const auto piece = beginning_of(rest); piece.size() > longest_piece_.size())
      longest_piece_ = piece;
  }
}

bool PlacePattern::meets(std::string_view place, std::size_t& steps_left) const {
  // Nearly every place ends here.
  const std::string_view beginning = beginning_of(place);
  const bool has_wildcards = beginning.size() < place.size();
  if (!beginning.starts_with(beginning_) &&
      !(has_wildcards && std::string_view(beginning_).starts_with(beginning)))
    return false;
  if (!has_wildcards && place.find(longest_piece_, beginning_.size()) == place.npos) return false;

  // In "src/*/main.cpp" the folder may have any name. That it is called "x.pem" is too far-fetched,
  // or else "*.pem" would cover half of all such places.
  const bool may_be_below =
      !is_of_files_ || !has_wildcards || place.find(longest_piece_) != place.npos;
  const std::u32string symbols = symbols_of(place);
  const std::u32string own_symbols = symbols_.substr(0, symbols_.size() - (may_be_below ? 0 : 2));
  const std::size_t steps = symbols.size() * own_symbols.size();
  if (steps > steps_left) {
    steps_left = 0;
    return true;
  }
  steps_left -= steps;
  return have_common_text(own_symbols, symbols);
}

bool name_matches(std::string_view name, std::string_view name_with_wildcards) {
  return have_common_text(symbols_of(name), symbols_of(name_with_wildcards));
}

}  // namespace orvane::capture

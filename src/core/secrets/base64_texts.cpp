#include "core/secrets/base64_texts.h"

#include <algorithm>
#include <array>
#include <cstdint>

#include "base/text.h"
#include "base/url.h"

namespace orvane::secrets {
namespace {

constexpr std::size_t shortest = 20;

// The value of each character, also in the form for addresses; -1 for others.
constexpr std::array<std::int8_t, 256> values = [] {
  std::array<std::int8_t, 256> result{};
  result.fill(-1);
  std::int8_t value = 0;
  for (const char c : std::string_view("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"))
    result[static_cast<std::uint8_t>(c)] = value++;
  result['-'] = 62;
  result['_'] = 63;
  return result;
}();
int value_of(char c) { return values[static_cast<std::uint8_t>(c)]; }

// A cut text is decoded as far as it goes.
std::string decode(std::string_view text) {
  std::string bytes;
  bytes.reserve(text.size() / 4 * 3 + 3);
  std::uint32_t bits = 0;
  int count = 0;
  for (const char c : text) {
    bits = bits << 6 | static_cast<std::uint32_t>(value_of(c));
    count += 6;
    if (count >= 8) bytes += static_cast<char>(bits >> (count -= 8) & 0xFF);
  }
  return bytes;
}

bool is_readable(std::string_view bytes) {
  return std::ranges::all_of(bytes, [](char c) {
    return (c >= ' ' && c != 0x7F) || (c & 0x80) != 0 || c == '\n' || c == '\r' || c == '\t';
  });
}

}  // namespace

std::vector<HiddenText> find_base64_texts(std::string_view text) {
  std::vector<HiddenText> found;
  std::size_t from = 0;
  while (from + shortest <= text.size()) {
    // Whatever is long enough and begins from here on has this character, or begins behind it.
    std::size_t end = from + shortest - 1;
    if (value_of(text[end]) < 0) {
      from = end + 1;
      continue;
    }
    std::size_t begin = end;
    while (begin > from && value_of(text[begin - 1]) >= 0) --begin;
    while (end < text.size() && value_of(text[end]) >= 0) ++end;
    // Most words end here: their first letters decode to anything.
    constexpr std::size_t first = 8;
    if (end - begin >= shortest && is_readable(decode(text.substr(begin, first)))) {
      std::string decoded = decode(text.substr(begin, end - begin));
      if (is_readable(decoded) && text::is_valid_utf8(decoded)) found.push_back({begin, end, std::move(decoded)});
    }
    from = end + 1;
  }
  return found;
}

std::vector<HiddenText> find_percent_texts(std::string_view text) {
  constexpr std::string_view ends = " \t\r\n\"'`<>()&=?\\";
  std::vector<HiddenText> found;
  for (std::size_t at = text.find('%'); at != text.npos; at = text.find('%', at + 1)) {
    const std::string_view sign = text.substr(at, 3);
    if (sign != "%3D" && sign != "%3d") continue;
    const std::size_t begin = text.find_last_of(ends, at) + 1;  // npos + 1 is 0
    at = std::min(text.find_first_of(ends, at), text.size());
    // Addresses within addresses have more of them. What goes on for ever was made to.
    constexpr int most_levels = 4;
    std::string decoded(text.substr(begin, at - begin));
    for (int level = 0; level < most_levels && decoded.find('%') != decoded.npos; ++level) decoded = percent_decode(decoded);
    if (decoded.find('%') == decoded.npos) found.push_back({begin, at, std::move(decoded)});
  }
  return found;
}

}  // namespace orvane::secrets

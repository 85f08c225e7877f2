// Digests, random bytes and their texts.
#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace orvane::digest {

using Sha256 = std::array<std::uint8_t, 32>;

Sha256 sha256(std::string_view bytes);
std::array<std::uint8_t, 20> sha1(std::string_view bytes);

// Lower-case hexadecimal.
std::string hex(std::span<const std::uint8_t> bytes);
// The value of such a digit, in either case; -1 for any other character.
int hex_digit(char c);
inline std::string sha256_hex(std::string_view bytes) { return hex(sha256(bytes)); }
// Of several texts, each behind its length: where one ends and the next begins counts.
std::string sha256_hex_of(std::initializer_list<std::string_view> texts);
// The usual form, with "+", "/" and "=".
std::string base64(std::string_view bytes);
// Nothing when the text is none.
std::optional<std::string> from_base64(std::string_view text);
// With "-" and "_", and without "=" at the end.
std::string base64url(std::span<const std::uint8_t> bytes);

// From the system's generator for secrets.
void fill_random(std::span<std::uint8_t> bytes);

// Takes the same time wherever the texts differ.
bool equal_in_constant_time(std::string_view a, std::string_view b);

}  // namespace orvane::digest

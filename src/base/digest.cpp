/*
 * Computes SHA-256 and SHA-1 in one go over a text in memory, and converts bytes to and from
 * hexadecimal and Base64. base64url() is built on base64(), and sha256_hex_of() joins its texts
 * into one before hashing. Malformed Base64 gives nothing rather than part of a result.
 */
#include "base/digest.h"

// The functions that OpenSSL recommends today prepare the whole library first. For a short command that
// is more work than all the rest of its run.
#define OPENSSL_SUPPRESS_DEPRECATED
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/sha.h>

#include <algorithm>

namespace orvane::digest {

Sha256 sha256(std::string_view bytes) {
  Sha256 result;
  SHA256_CTX context;
  SHA256_Init(&context);
  SHA256_Update(&context, bytes.data(), bytes.size());
  SHA256_Final(result.data(), &context);
  return result;
}

std::array<std::uint8_t, 20> sha1(std::string_view bytes) {
  std::array<std::uint8_t, 20> result;
  SHA_CTX context;
  SHA1_Init(&context);
  SHA1_Update(&context, bytes.data(), bytes.size());
  SHA1_Final(result.data(), &context);
  return result;
}

std::string hex(std::span<const std::uint8_t> bytes) {
  constexpr char digits[] = "0123456789abcdef";
  std::string text;
  text.reserve(bytes.size() * 2);
  for (const std::uint8_t byte : bytes) {
    // The upper half comes first: 0x1F becomes "1f".
    text += digits[byte >> 4];
    text += digits[byte & 15];
  }
  return text;
}

std::string sha256_hex_of(std::initializer_list<std::string_view> texts) {
  std::string bytes;
  for (const std::string_view text : texts) {
    // The length as eight bytes, the highest first; the cast keeps the lowest byte of each shift.
    // So "ab", "c" and "a", "bc" give different digests, though joined they are the same.
    for (int shift = 56; shift >= 0; shift -= 8)
      bytes += static_cast<char>(std::uint64_t{text.size()} >> shift);
    bytes += text;
  }
  return sha256_hex(bytes);
}

int hex_digit(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  return -1;
}

std::string base64(std::string_view bytes) {
  // Four characters for every three bytes begun: 4 bytes give 8. The zero that EVP_EncodeBlock
  // writes behind them falls on the string's own terminator.
  std::string text(4 * ((bytes.size() + 2) / 3), '\0');
  ::EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()),
                    reinterpret_cast<const unsigned char*>(bytes.data()),
                    static_cast<int>(bytes.size()));
  return text;
}

std::string base64url(std::span<const std::uint8_t> bytes) {
  std::string text = base64({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  // For an empty text the search finds nothing, and npos + 1 is 0, which fits.
  text.resize(text.find_last_not_of('=') + 1);
  std::ranges::replace(text, '+', '-');
  std::ranges::replace(text, '/', '_');
  return text;
}

std::optional<std::string> from_base64(std::string_view text) {
  // Room for the filling as well: EVP_DecodeBlock counts each "=" as part of a full group of three
  // bytes. "TQ==" gives 3 bytes, and the 2 of the filling are cut off at the end.
  std::string bytes(text.size() / 4 * 3, '\0');
  const int size = ::EVP_DecodeBlock(reinterpret_cast<unsigned char*>(bytes.data()),
                                     reinterpret_cast<const unsigned char*>(text.data()),
                                     static_cast<int>(text.size()));
  const std::size_t filling = text.size() - (text.find_last_not_of('=') + 1);
  // "A=B=" has a filling of 1, but its first "=" stands before that. Without any "=" the search
  // gives npos, which is never smaller.
  const bool is_filled_inside = text.find('=') < text.size() - filling;
  if (text.size() % 4 != 0 || size < 0 || filling > 2 || is_filled_inside) return std::nullopt;
  bytes.resize(bytes.size() - filling);
  return bytes;
}

bool equal_in_constant_time(std::string_view a, std::string_view b) {
  // CRYPTO_memcmp reads the same number of bytes from both, so the sizes have to be compared
  // first.
  return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

}  // namespace orvane::digest

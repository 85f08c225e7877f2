/*
 * Checks names, addresses and passwords against fixed rules, and derives a confined token from the
 * server's own. The two fault functions return the first fault they meet in words, or nothing if
 * the text passes, and test the length before the characters. The prefixes of generated secrets
 * sit in one list, which the password check consults.
 */
#include "core/account.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/digest.h"
#include "base/text.h"

namespace orvane::account {
namespace {

constexpr std::string_view confined_prefix = "ovj_";
// The last one is for keys to come.
constexpr std::string_view reserved_prefixes[] = {api_key_prefix, web_session_prefix, confined_prefix, "ovk_"};

std::string quoted(char32_t character) {
  std::string text = "'";
  if (character == '\'' || character == '\\') text += '\\';
  text::append_code_point(text, character);
  return text + "'";
}

std::optional<std::string> length_fault(std::string_view text, std::size_t most) {
  const std::size_t length = text::count_code_points(text);
  if (length <= most) return std::nullopt;
  return fmt::format("{} characters, exceeds max {}", length, most);
}

// Of names that stand in lists, in addresses and before a colon.
std::optional<std::string> character_fault(std::string_view text, std::string_view separators) {
  while (!text.empty()) {
    const char32_t character = text::next_code_point(text);
    // This comes before the test for white space because a tab is both: it is reported as U+0009.
    if (text::is_control(character))
      return fmt::format("control character U+{:04X}", static_cast<std::uint32_t>(character));
    if (text::is_white_space(character)) return "whitespace character " + quoted(character);
    // Without the bound the cast would keep just the low byte, and U+012F would be taken for '/',
    // which is 0x2F.
    if (character < 0x80 && separators.find(static_cast<char>(character)) != separators.npos)
      return "separator character " + quoted(character);
  }
  return std::nullopt;
}

}  // namespace

bool has_reserved_prefix(std::string_view secret) {
  return std::ranges::any_of(reserved_prefixes,
                             [&](std::string_view prefix) { return secret.starts_with(prefix); });
}

std::string confined_token(std::string_view root_token) {
  // The same root token gives the same result, so a new root token changes the confined one too.
  // The result is the prefix followed by 64 hex digits.
  return std::string(confined_prefix) + digest::sha256_hex_of({"an agent in a sandbox", root_token});
}

std::optional<std::string> username_fault(std::string_view name) {
  if (name.empty()) return "empty after trim";
  if (name == "." || name == "..") return "no URL can hold it";
  if (auto fault = length_fault(name, 64)) return fault;
  return character_fault(name, "\"',/:;\\`");
}

std::optional<std::string> email_fault(std::string_view address) {
  if (auto fault = length_fault(address, 254)) return fault;
  if (auto fault = character_fault(address, "")) return fault;
  const auto parts = text::split(address, '@');
  if (parts.size() > 2) return "multiple `@` characters";
  if (parts.front().empty()) return "empty local part";
  // Without an `@` there is one part, so "a" passes the test of the local part and ends here.
  if (parts.size() < 2 || parts.back().empty()) return "empty domain part";
  return std::nullopt;
}

bool is_password(std::string_view text, std::string_view username,
                 std::span<const std::string> other_secrets) {
  constexpr std::size_t shortest = 12, longest = 1024;
  // size() counts bytes, unlike length_fault, which counts code points: six times "é" makes 12
  // bytes and is long enough.
  return text.size() >= shortest && text.size() <= longest && !has_reserved_prefix(text) &&
         text != username && std::ranges::find(other_secrets, text) == other_secrets.end();
}

}  // namespace orvane::account

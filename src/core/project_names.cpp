/*
 * Builds project names from free text, ties private profiles to user ids, and compares names that
 * look alike. The two keys share one path: ICU decomposes the name, then it is lowered and
 * trimmed.
 */
#include "core/project_names.h"

#include <unicode/normalizer2.h>
#include <unicode/unistr.h>

#include "base/digest.h"
#include "base/text.h"

namespace orvane::project_names {
namespace {

constexpr std::string_view private_prefix = "_profile.";

icu::UnicodeString decomposed(const icu::Normalizer2* (*form)(UErrorCode&), std::string_view text) {
  UErrorCode status = U_ZERO_ERROR;
  const icu::Normalizer2* normalizer = form(status);
  const auto source =
      icu::UnicodeString::fromUTF8({text.data(), static_cast<std::int32_t>(text.size())});
  // If ICU has no normalizer to give, the text goes on undecomposed instead of failing.
  return U_SUCCESS(status) ? normalizer->normalize(source, status) : source;
}

std::string lower_and_trimmed(const icu::UnicodeString& text) {
  std::string utf8;
  text.toUTF8String(utf8);
  return std::string(text::trim(text::lower(utf8)));
}

}  // namespace

bool is_private_profile(std::string_view name) {
  return name.starts_with(private_prefix);
}

std::string private_profile_of(const Uuid& user) {
  return std::string(private_prefix) + digest::hex(user.bytes);
}

std::optional<Uuid> owner_of_private_profile(std::string_view name) {
  if (!is_private_profile(name)) return std::nullopt;
  const auto user = Uuid::parse(name.substr(private_prefix.size()));
  // Writing the name again and comparing leaves one valid spelling for each user: an id with
  // hyphens may parse, but it is not the owner's profile.
  return user && private_profile_of(*user) == name ? user : std::nullopt;
}

std::string slug(std::string_view text) {
  std::string name;
  while (!text.empty()) {
    const char32_t c = text::next_code_point(text);
    if (text::is_letter_or_digit(c) || c == '.' || c == '_')
      text::append_code_point(name, c);
    else if (!name.empty() && name.back() != '-')
      name += '-';
  }
  if (name.ends_with('-')) name.pop_back();
  return name.empty() ? "repository" : name;
}

std::string possible(std::string_view name, std::string_view otherwise) {
  if (text::is_blank(name)) return std::string(otherwise);
  // Only a slash forces a slug; "My Repo!" stays as it is.
  return name.find('/') == name.npos ? std::string(name) : slug(name);
}

std::string case_key(std::string_view name) {
  return lower_and_trimmed(decomposed(icu::Normalizer2::getNFDInstance, name));
}

std::string accent_key(std::string_view name) {
  // NFKD also splits ligatures, and accents become marks of their own that the loop can drop.
  const icu::UnicodeString letters = decomposed(icu::Normalizer2::getNFKDInstance, name);
  icu::UnicodeString plain;
  for (std::int32_t i = 0; i < letters.length(); i = letters.moveIndex32(i, 1)) {
    const UChar32 c = letters.char32At(i);
    if (u_charType(c) != U_NON_SPACING_MARK) plain.append(c);
  }
  return lower_and_trimmed(plain);
}

bool are_alike(std::string_view a, std::string_view b) {
  const auto is_ascii = [](std::string_view name) {
    return std::ranges::all_of(name, [](char c) { return static_cast<unsigned char>(c) < 128; });
  };
  // Two blank names would have equal keys, so they are refused first.
  if (text::is_blank(a) || text::is_blank(b)) return false;
  if (is_ascii(a) && is_ascii(b)) return text::equal_ignoring_ascii_case(text::trim(a), text::trim(b));
  return accent_key(a) == accent_key(b);
}

}  // namespace orvane::project_names

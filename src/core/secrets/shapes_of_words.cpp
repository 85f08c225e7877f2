/*
 * Gives a word the name of its shape, such as "hex40", "path" or "human". shape_of asks its tests
 * in a fixed order and returns at the first that fits, so a test that is moved can rename words
 * that fit several. The names become parts of the signs that score.cpp looks up weights for, and
 * is_harmless_shape lists some of them; a renamed shape has to change in all these places.
 */
#include "core/secrets/shapes_of_words.h"

#include <algorithm>
#include <initializer_list>
#include <re2/re2.h>
#include <utility>

#include "base/text.h"
#include "core/secrets/values.h"

namespace orvane::secrets {
namespace {

// Small or capital letters, but not both: "deadBEEF" fails. An empty value would pass, but
// shape_of returns before it asks.
bool is_hexadecimal(std::string_view value) {
  return value.find_first_not_of("0123456789abcdef") == value.npos || value.find_first_not_of("0123456789ABCDEF") == value.npos;
}

}  // namespace

std::string_view shape_of(std::string_view value) {
  static const RE2 uuid("(?i)[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}"), ulid("01[0-9A-HJKMNP-TV-Z]{24}"),
      time(R"([0-9]{4}-[0-9]{2}-[0-9]{2}.*|[0-9]{8}T?[0-9]{0,6}Z?|[0-9:.,/+-]+[A-Z]?|[0-9]{1,2}[A-Z][a-z]{2}.*)"),
      measure(R"((?i)[~<>=+-]?[0-9]+(?:[.,][0-9]+)?(?:[nuµm]?s|sec|min|h|d|w|y|[kmgt]i?b?|px|r?em|x|%|k?hz|bits?|bytes|tok|req|lines|[a-z])(?:/[a-z]+)?(?:[0-9]+[a-z])?)"),
      version(R"([\^~>=<]*[vV]?[0-9]+\.[0-9]+(?:\.[0-9a-z*]+)*(?:[-+~.][0-9A-Za-z.+~:-]+)?)"),
      method("(?i)(?:scram-|hmac-?|pbkdf2-)?(?:sha-?[0-9]{1,3}|md[45]|argon2(?:id?)?|base(?:32|58|64)[a-z-]*|utf-?(?:8|16)|oauth2?|x25519|ed25519|[hre]s(?:256|384|512)|aes-?(?:128|256).*|pbkdf2|bcrypt2?|http2|ipv[46]|x509|i18n|web[23]|s3)"),
      joined("[A-Za-z0-9]{3,12}(?:[-._][A-Za-z0-9]{2,12}){1,4}"),
      human("[A-Za-z]{3,}[0-9]{2,8}[!?.#$]?"), capitals("[A-Z0-9]{6,}"),
      phrase("[A-Za-z]{3,}(?:[-._@#$&!%+*]+[A-Za-z]{3,}){0,3}[-._@#$&!%+*]+[0-9]+[!?.#$]?"), reversed("[0-9]{2,8}[#@._-]?[A-Za-z]{3,}(?:[#@._-][a-z]{3,})?");
  if (value.empty()) return "empty";
  if (is_reference(value)) return "reference";
  const bool has_digits = std::ranges::any_of(value, is_digit), has_letters = std::ranges::any_of(value, is_letter);
  if (RE2::FullMatch(value, uuid)) return "uuid";
  if (RE2::FullMatch(value, ulid)) return "ulid";
  if (!has_letters && has_digits) return value.find_first_not_of("0123456789") == value.npos ? "number" : "numbers";
  // Comes after the test for digits alone, which would pass here as well, and asks for a digit, so
  // that "facade" is left to the tests for words. Lengths that are not listed go by size: 10
  // characters give "hex12", 20 give "hex".
  if (has_digits && is_hexadecimal(value)) {
    for (const auto& [length, name] : std::initializer_list<std::pair<std::size_t, std::string_view>>{
             {24, "hex24"}, {32, "hex32"}, {40, "hex40"}, {48, "hex48"}, {64, "hex64"}, {96, "hex96"}, {128, "hex128"}})
      if (value.size() == length) return name;
    return value.size() <= 8 ? "hex8" : value.size() <= 12 ? "hex12" : value.size() <= 16 ? "hex16" : "hex";
  }
  if (is_path(value)) return "path";
  if (is_file_name(value)) return "file";
  // Asked before time, whose form "5M" would fit as well.
  if (RE2::FullMatch(value, measure)) return "measure";
  if (RE2::FullMatch(value, version)) return "version";
  if (RE2::FullMatch(value, time)) return "time";
  if (is_id(value)) return "id";
  if (value.find(' ') != value.npos) return is_sentence(value) ? "sentence" : "words";
  if (value.find("::") != value.npos || value.find("->") != value.npos || is_member(value)) return "member";
  if (value.size() >= 20 && value.find_first_of("+/=") != value.npos && value.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/=") == value.npos)
    return "base64";
  if (!has_digits) {
    if (is_one_of(text::ascii_lower(value), value_words)) return "type";
    if (names_secret(value)) return "name of one";
    if (!is_identifier(value)) return value.find_first_of("-") != value.npos ? "names" : "signs";
    // The first character is left out of the search for capitals, so "Size" is a "title" and
    // "maxSize" is "camel". With an underscore, "max_size" is "snake" and "MAX_SIZE" a "constant".
    const bool has_small = std::ranges::any_of(value, is_lower), has_capitals = std::ranges::any_of(value.substr(1), is_upper);
    return value.find('_') != value.npos ? (has_small ? "snake" : "constant") : has_small ? (has_capitals ? "camel" : is_upper(value[0]) ? "title" : "word") : "capital word";
  }
  if (RE2::FullMatch(value, method)) return "method";
  if (RE2::FullMatch(value, human)) return "human";
  // "blue-horse-42" fits this form and joined, too, so the narrower one has to come first.
  if (RE2::FullMatch(value, phrase)) return "phrase";
  if (RE2::FullMatch(value, reversed)) return "reversed";
  if (RE2::FullMatch(value, capitals)) return "capitals";
  if (RE2::FullMatch(value, joined)) return "joined";
  if (looks_random(value)) return consists_of_words(value) ? "readable" : "random";
  if (looks_generated(value)) return "generated";
  if (is_identifier(value) && value.find('_') != value.npos) return "identifier";
  return value.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789") == value.npos ? "mixed" : "marked";
}

// find_told_words drops words of these shapes without scoring them. The texts must be spelled as
// shape_of returns them; hexadecimal shapes are not among them and go on to the score.
bool is_harmless_shape(std::string_view shape) {
  return is_one_of(shape, "reference path file member time version measure uuid ulid id method number numbers");
}

}  // namespace orvane::secrets

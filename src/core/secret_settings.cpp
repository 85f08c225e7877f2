/*
 * Judges whether a value that stands beside a name, in a sentence or in an address is a secret, or
 * only code, a placeholder, a type or a word of prose. The judges get the name in front, the value
 * and the text behind it, though some look at the value alone. tells_password holds the finest
 * distinctions; tells_token puts stricter demands before it, and tells_setting first splits a
 * whole assignment and turns to these two where it is in doubt. Nothing is kept between calls, so
 * their order does not matter.
 */
#include "core/secret_settings.h"

#include <algorithm>
#include <string>

#include "base/digest.h"
#include "base/text.h"

namespace orvane::secret_settings {
namespace {

using std::ranges::all_of;
using std::ranges::any_of;

bool is_digit(char c) { return c >= '0' && c <= '9'; }
bool is_lower(char c) { return c >= 'a' && c <= 'z'; }
bool is_upper(char c) { return c >= 'A' && c <= 'Z'; }
bool is_letter(char c) { return is_lower(c) || is_upper(c); }
bool is_blank(char c) { return c == ' ' || c == '\t'; }

// Compares whole words and heeds case, so callers with words in mixed case lower them first.
bool is_one_of(std::string_view word, std::string_view list) {
  for (const std::string_view each : text::split(list, ' '))
    if (word == each) return true;
  return false;
}

// Types and states that stand where a value would.
constexpr std::string_view value_words =
    "string str text varchar char bytes buffer object any unknown number int integer bool boolean float null nil "
    "none undefined void true false yes no on off required optional nullable hidden input missing invalid "
    "incorrect wrong empty unset set redacted value default self this mandatory forbidden expired basic bearer "
    "digest";

// What follows an option that a sentence is about.
constexpr std::string_view prose_words =
    "to is and or for the a an in on if when as with must can may will option flag argument parameter instead was "
    "has from by at it not but are be should which that then value string text int prompt environment variable "
    "options flags arguments callback";

// A variable, a placeholder, or nothing.
bool is_reference(std::string_view value) {
  // The list is split at blanks, so no opening can hold one, and the blank that ends the first
  // literal keeps "ENV[" and "getenv(" apart.
  constexpr std::string_view openings = "$ % < {{ @{ #{ [REDACTED: env: process.env os.environ os.getenv ENV[ "
                                        "getenv( System.getenv http:// https://";
  // "%abc" only begins with the sign and may be a value; "%NAME%", "%(name)s" and "%s" go on to
  // the openings and match "%" there.
  if (value.starts_with('%') && !value.ends_with('%') && !value.starts_with("%(") && value != "%s") return false;
  if (value.starts_with('$') && value.size() > 1 && !is_letter(value[1]) && value[1] != '{' && value[1] != '(' &&
      value[1] != '_')
    return false;  // "$2b$..."
  for (const std::string_view opening : text::split(openings, ' '))
    if (!opening.empty() && value.starts_with(opening)) return true;
  // What has no letter, digit or byte above 0x7F counts as a reference, so "****" and the empty
  // value end here.
  return !any_of(value, [](char c) { return is_letter(c) || is_digit(c) || (c & 0x80) != 0; });
}

// "newPassword", "my-app-secret"
bool names_secret(std::string_view value) {
  const std::string word = text::ascii_lower(value);
  for (const char* part : {"pass", "secret", "token", "pwd", "credential", "apikey", "api_key"})
    if (word.find(part) != word.npos) return true;
  // "key" and "auth" are parts of too many other words to be looked for anywhere, as the parts
  // above are.
  return word == "key" || word == "auth" || word.ends_with("key");
}

bool is_identifier(std::string_view value) {
  return !value.empty() && !is_digit(value[0]) &&
         all_of(value, [](char c) { return is_letter(c) || is_digit(c) || c == '_'; });
}

// "args.password", "z.string"
bool is_member(std::string_view value) {
  const auto parts = text::split(value, '.');
  return parts.size() > 1 && all_of(parts, [](std::string_view part) { return is_identifier(part); });
}

bool is_path(std::string_view value) {
  const std::size_t slash = value.find('/');
  // The first slash must be at index 0 to 2, which admits "/", "~/", "./" and "../"; npos fails
  // the same test. With the second slash, "/usr/bin" is a path and "/tmp" is not, and a single
  // capital letter rules a path out.
  return slash <= 2 && value.find('/', slash + 1) != value.npos && all_of(value, [](char c) {
           return is_lower(c) || is_digit(c) || c == '/' || c == '.' || c == '-' || c == '_' || c == '~';
         });
}

bool is_kind_of_secret_key(std::string_view name) {
  for (const char* kind : {"api", "secret", "private", "access", "auth", "encrypt", "sign", "master", "account"})
    if (name.find(kind) != name.npos) return true;
  return false;
}

// What stands directly in front of the value, so the name must come with its separator and opening
// quote. The flags do not exclude each other: `password: "` is both quoted and colon.
struct Form {
  bool is_quoted;
  bool is_tight;  // name=value
  bool is_colon;  // name: value

  explicit Form(std::string_view name) {
    while (name.ends_with('\\')) name.remove_suffix(1);
    is_quoted = name.ends_with('"') || name.ends_with('\'') || name.ends_with('`');
    is_tight = name.ends_with('=');
    const std::size_t separator = name.find_last_of("=:");
    is_colon = separator != name.npos && name[separator] == ':';
  }
};

// The end of the text counts as a line break, so a value there is judged like one at the end of a
// line.
char next_of(std::string_view after) { return after.empty() ? '\n' : after[0]; }

// Whether the line or the text in quotes says no more.
bool ends_line(std::string_view after) {
  while (!after.empty() && is_blank(after[0])) after.remove_prefix(1);
  return after.empty() || after[0] == '\n' || after[0] == '\r' || after[0] == '#' || after[0] == '\\' ||
         after[0] == '"';
}

// In front of a bracket even a lone identifier is code, as in "load("; elsewhere it may be a
// password, and only dots, "::" or "->" tell.
bool is_code(std::string_view value, char next) {
  if (next == '(' || next == '[' || next == '{' || next == '<')
    return is_identifier(value) || is_member(value) || value.find("::") != value.npos;
  return is_member(value) || value.find("::") != value.npos || value.find("->") != value.npos;
}

}  // namespace

// The order matters: placeholders and value words are turned down with or without quotes, and
// quotes then decide before the tests for code, which would take "abc.def" for a member.
bool tells_password(std::string_view name, std::string_view value, std::string_view after) {
  const Form form(name);
  const char next = next_of(after);
  if (is_reference(value)) return false;
  const std::string word = text::ascii_lower(value);
  if (is_one_of(word, value_words)) return false;
  if (form.is_quoted) {
    // "Enter your password" is what a form shows, and {"error": "password: 'x' is ..."} speaks of it.
    return !names_secret(value) || (value.find(' ') == value.npos && any_of(value, is_digit));
  }
  // This comes before the cut at brackets, because '>' is one of them and would leave only "user-"
  // of "user->password".
  if (const std::size_t arrow = value.find("->"); arrow != value.npos && is_identifier(value.substr(0, arrow)))
    return false;
  // The part before the bracket is judged with the bracket as what follows: "load(id)" gives
  // "load" and '('. Without a bracket, the character behind the value takes its place.
  const std::size_t bracket = std::min(value.find_first_of("({[<|>"), value.size());
  if (is_code(value.substr(0, bracket), bracket < value.size() ? value[bracket] : next) || is_path(value))
    return false;
  const bool is_argument = next == ')' || next == ',';
  const bool is_word = all_of(value, [](char c) { return is_letter(c) || c == '_' || c == '-'; });
  if (is_word) {
    if (names_secret(value)) return false;
    // In `f(password=given, 1)` the word is the name of a variable, so a comma or a closing
    // parenthesis behind it speaks against a secret.
    if (form.is_tight) return !is_argument;
    // Behind a colon prose is likely. "password: swordfish" counts where the line ends, but not
    // with a capital letter or with more words behind it.
    return form.is_colon && ends_line(after) && all_of(value, [](char c) { return !is_upper(c); });
  }
  if (all_of(value, is_digit)) return value.size() > 2 && (form.is_tight || ends_line(after));
  if (is_identifier(value)) return !names_secret(value);
  return true;
}

bool tells_token(std::string_view name, std::string_view value, std::string_view after) {
  // "abcd1234" has the eight characters, a letter and a digit, and goes on to tells_password;
  // "changeme" has no digit and stops here.
  return value.size() >= 8 && any_of(value, is_digit) && any_of(value, is_letter) && value.find(' ') == value.npos &&
         tells_password(name, value, after);
}

bool tells_option(std::string_view name, std::string_view value, std::string_view after) {
  // A dash at the start means that the next option follows and this one has no value.
  if (value.starts_with('-') || is_reference(value) || is_path(value)) return false;
  if (Form(name).is_quoted) return true;
  // "--token FILE."
  if (all_of(value, [](char c) { return is_upper(c) || c == '_' || c == '.' || c == ',' || c == '|'; })) return false;
  if (next_of(after) == '(' || is_one_of(text::ascii_lower(value), prose_words)) return false;
  // "mytoken" only says what belongs there, while the digit in "mytoken7" makes it a value.
  return !names_secret(value) || any_of(value, is_digit);
}

bool is_spoken(std::string_view name, std::string_view value, std::string_view after) {
  constexpr std::string_view methods =
      "base64 sha1 sha256 sha512 md5 utf8 utf-8 argon2 argon2id pbkdf2 oauth2 x509 ascii85 rfc3339";
  if (Form(name).is_quoted) return tells_password(name, value, after);
  while (value.ends_with('.') || value.ends_with('!') || value.ends_with('?')) value.remove_suffix(1);
  // In a sentence, "hunter2." loses its full stop first and passes with seven characters, letters
  // and a digit. "sha256" would pass as well, which is why such methods are listed.
  return value.size() >= 5 && any_of(value, is_digit) && any_of(value, is_letter) && !names_secret(value) &&
         !is_reference(value) && !is_path(value) && !is_code(value, next_of(after)) &&
         !is_one_of(text::ascii_lower(value), methods);
}

bool tells_setting(std::string_view, std::string_view setting, std::string_view after) {
  const std::size_t separator = std::min(setting.find_first_of("=:"), setting.size());
  std::size_t begin = separator;
  // Steps over "=>", ":=" and blanks alike. Without a separator `begin` is at the end already and
  // the value is empty.
  while (begin < setting.size() && (setting[begin] == '=' || setting[begin] == ':' || setting[begin] == '>' ||
                                    is_blank(setting[begin])))
    ++begin;
  std::string_view value = setting.substr(begin);
  const bool is_quoted = value.starts_with('"') || value.starts_with('\'') || value.starts_with('\\');
  // A scheme stands before the token of a header; a placeholder is a part of what was one.
  if (value.find(' ') != value.npos || value.find("[REDACTED:") != value.npos) return true;
  const auto is_plain = [](char c) {
    return is_letter(c) || is_digit(c) || c == '_' || c == '.' || c == '$' || c == '{' || c == '}';
  };
  // In `api_key": "x"` a quote stands between the name and the colon, so the name ends at
  // whichever comes first.
  const std::string name = text::ascii_lower(setting.substr(0, std::min(setting.find_first_of("\"' \t\\"), separator)));
  // A name without small letters, such as DB_PASSWORD, skips the test for harmless keys below and
  // needs less proof from its value.
  const bool is_variable = !any_of(setting.substr(0, separator), is_lower);
  // Programs have keys to everything: "cache_key", "primary_key".
  if (!is_variable && name.ends_with("_key") && !is_kind_of_secret_key(name)) {
    const std::size_t first = std::min(value.find_first_not_of("\\\"'"), value.size());
    // Quotes and backslashes in front of the value are handed over as the end of the name, because
    // Form looks for them there.
    return name.find("public") == name.npos && tells_token(setting.substr(0, begin + first), value.substr(first), after);
  }
  if (is_quoted) {
    const std::size_t first = std::min(value.find_first_not_of("\\\"'"), value.size());
    return !is_reference(value.substr(first));
  }
  // Code goes on behind the part that looks like a value.
  std::size_t end = 0;
  while (end < value.size() && is_plain(value[end])) ++end;
  const std::string_view rest = end < value.size() ? value.substr(end) : after;
  if (is_reference(value)) return false;
  value = value.substr(0, end);
  // Tokens may have dots: `TOKEN=abc.def` counts, `token=abc.def` is taken for a member. A call or
  // an index behind the code rules out both.
  if (is_code(value, next_of(rest))) return is_variable && next_of(rest) != '(' && next_of(rest) != '[';
  if (is_variable) return true;
  // A digit, or a sign that no identifier has, is enough here; only a plain word is left to
  // tells_password.
  if (!is_identifier(value) || any_of(value, is_digit)) return true;
  return tells_password(setting.substr(0, begin), value, rest);
}

bool is_basic_login(std::string_view, std::string_view value, std::string_view) {
  const auto login = digest::from_base64(value);
  // The test of the high bit comes first because such bytes are negative where char is signed, and
  // would fail as control characters.
  return login && login->find(':') != login->npos && text::is_valid_utf8(*login) &&
         all_of(*login, [](char c) { return (c & 0x80) != 0 || c >= ' '; });
}

bool is_text(std::string_view, std::string_view value, std::string_view) {
  return !is_reference(value) && !is_one_of(text::ascii_lower(value), value_words) && !names_secret(value);
}

bool has_login(std::string_view, std::string_view url, std::string_view) {
  // The address must contain "://"; without it, npos + 3 wraps round to 2.
  const std::string_view rest = url.substr(url.find("://") + 3);
  const std::string_view password = rest.substr(rest.find(':') + 1);
  const std::size_t end = std::min(password.find_first_not_of("0123456789"), password.size());
  return end == 0 || end == password.size() || password[end] != '/';
}

bool is_login(std::string_view, std::string_view value, std::string_view) {
  // Digits and colons alone are a time or a pair of ports, such as "10:30" or "8080:80".
  return !is_reference(value) && any_of(value, [](char c) { return !is_digit(c) && c != ':'; });
}

}  // namespace orvane::secret_settings

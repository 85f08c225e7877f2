/*
 * Decides whether a value found near a telling word is a secret or just prose, code or a
 * placeholder. The judges share one form: the text before the value, the value, and the text after
 * it, though some ignore a part. Several build on others: tells_token() and is_spoken() narrow or
 * widen what tells_password() accepts, and tells_setting() first takes a whole assignment apart
 * and then asks one of them. Nothing is kept between calls. Order matters within a judge, since
 * early answers for random or quoted values spare them the later tests for words and code.
 */
#include "core/secrets/judges.h"

#include <algorithm>
#include <string>

#include "base/digest.h"
#include "base/text.h"
#include "core/secrets/names.h"
#include "core/secrets/values.h"

namespace orvane::secrets {
namespace {

using std::ranges::all_of;
using std::ranges::any_of;

// What follows an option that a sentence is about.
constexpr std::string_view prose_words =
    "to is and or for the a an in on if when as with must can may will option flag argument parameter instead was "
    "has from by at it not but are be should which that then value string text int prompt environment variable "
    "options flags arguments callback request requests public applies works needs requires wants expects overrides takes before after "
    "und für et pour e para y om och för arg val value command user-id";

// How documentation writes a password.
constexpr std::string_view example_passwords = "password pass passwd pwd pw secret token";

// How the text before the value introduces it. A quoted value is a literal, while a bare one may
// as well be code or prose, so it has to pass more tests.
struct Form {
  bool is_quoted;
  bool is_tight;  // name=value
  bool is_colon;  // name: value

  // Backslashes at the end go first, so that an escaped quote counts as a quote. "password = "
  // with a blank behind the sign is not tight, and the last of several separators decides about
  // the colon.
  explicit Form(std::string_view name) {
    while (name.ends_with('\\')) name.remove_suffix(1);
    is_quoted = name.ends_with('"') || name.ends_with('\'') || name.ends_with('`');
    is_tight = name.ends_with('=');
    const std::size_t separator = name.find_last_of("=:");
    is_colon = separator != name.npos && name[separator] == ':';
  }
};

// As much of it as a sentence needs to show: each word of a long line is asked.
std::string_view line_of(std::string_view after) {
  after = after.substr(0, 200);
  return after.substr(0, after.find_first_of("\r\n"));
}

char next_of(std::string_view after) { return after.empty() ? '\n' : after[0]; }

// Whether the line or the text in quotes says no more.
bool ends_line(std::string_view after) {
  while (!after.empty() && is_blank(after[0])) after.remove_prefix(1);
  // A backslash counts as an end because text in JSON writes its line break or closing quote with
  // one.
  return after.empty() || after[0] == '\n' || after[0] == '\r' || after[0] == '#' || after[0] == '\\' ||
         after[0] == '"';
}

// Whether no other word of the sentence follows.
bool ends_phrase(std::string_view after) {
  // Reading after[0] is allowed because ends_line() has already returned true for empty text. It
  // is the sign right behind the value, so a blank followed by another word does not end the
  // phrase.
  return ends_line(after) || std::string_view(",;!?)'*`").find(after[0]) != std::string_view::npos;
}

bool is_code(std::string_view value, char next) {
  // Before a bracket even a plain identifier is code, as a call, an index or a type with
  // parameters. Without one, it takes a sign of membership.
  if (next == '(' || next == '[' || next == '{' || next == '<')
    return is_identifier(value) || is_member(value) || value.ends_with('.') || value.find("::") != value.npos;
  return is_member(value) || value.ends_with('.') || value.find("::") != value.npos || value.find("->") != value.npos;
}

// A number with a unit right behind it: in "0.02s" the unit begins at 4 and is "s". A number
// alone, such as "4711", is no measure.
bool is_measure(std::string_view word) {
  const std::size_t unit = std::min(word.find_first_not_of("0123456789.,"), word.size());
  return unit > 0 && unit < word.size() && is_one_of(word.substr(unit), "ns us µs ms s min h b kb mb gb kib mib gib");
}

}  // namespace

// The judge for values whose name tells of a password. It is the most lenient with literals in
// quotes; a bare value must also differ from code, from words of a sentence and from short
// numbers.
bool tells_password(std::string_view name, std::string_view value, std::string_view after) {
  const Form form(name);
  const char next = next_of(after);
  // "min. 12 characters"
  if (!form.is_quoted && !ends_line(after))
    while (value.ends_with('.')) value.remove_suffix(1);
  if (!can_be_secret(value)) return false;
  if (repeats_name(name, value) || (!form.is_quoted && is_call(value))) return false;
  // Stands before the tests for words and code, which could refuse a random value by chance. A
  // bracket behind it still means a call.
  if (looks_random(value) || looks_generated(value)) return next != '(';
  if (form.is_quoted) {
    // "Enter your password" is what a form shows, and {"error": "password: 'x' is ..."} speaks of it.
    return !names_secret(value) || (value.find(' ') == value.npos && any_of(value, is_digit));
  }
  if (const std::size_t arrow = value.find("->"); arrow != value.npos && is_identifier(value.substr(0, arrow)))
    return false;
  // Only the part before the first bracket is compared with code, and that bracket serves as the
  // sign that follows: "get(x" is asked as "get" before "(".
  const std::size_t bracket = std::min(value.find_first_of("({[<|>"), value.size());
  if (is_code(value.substr(0, bracket), bracket < value.size() ? value[bracket] : next)) return false;
  // In "f(password=given)" the value is the name of a variable handed over, not a password.
  const bool is_argument = next == ')' || next == ',';
  const bool is_word = all_of(value, [](char c) { return is_letter(c) || (c & 0x80) != 0 || c == '_' || c == '-'; });
  if (is_word) {
    if (names_secret(value)) return false;
    if (form.is_tight) return !is_argument;
    // After a colon a lone word counts only in lower case and at the end of the line: "password:
    // hunter" passes, "password: Hunter" and "password: hunter for" do not.
    return form.is_colon && ends_line(after) && all_of(value, [](char c) { return !is_upper(c); });
  }
  // One or two digits are more likely a count. Longer numbers need a tight "=" or the end of the
  // line, so "password: 128 bits" is refused.
  if (all_of(value, is_digit)) return value.size() > 2 && (form.is_tight || ends_line(after));
  if (is_identifier(value)) return !names_secret(value);
  return true;
}

// Tokens are made by machines, so both a digit and a letter, eight characters and no blank are
// required before the tests for a password are even asked.
bool tells_token(std::string_view name, std::string_view value, std::string_view after) {
  return value.size() >= 8 && any_of(value, is_digit) && any_of(value, is_letter) && value.find(' ') == value.npos &&
         (Form(name).is_quoted || !consists_of_words(value)) &&
         tells_password(name, value, after);
}

bool is_shown(std::string_view name, std::string_view value, std::string_view after) {
  // A table of variables tells what they are for.
  if (name.substr(0, name.find_first_of("`* |")).find('_') != name.npos && !looks_random(value)) return false;
  return !consists_of_words(value) && tells_token(name, value, after);
}

// For places where no name helps: the value must look random by itself and be neither an id nor
// made of words.
bool tells_random(std::string_view, std::string_view value, std::string_view after) {
  return looks_random(value) && can_be_secret(value) && !is_id(value) && !consists_of_words(value) && next_of(after) != '(';
}

// For the value behind an option or in a call. A leading "-" means that the next option stands
// there instead of a value.
bool tells_option(std::string_view name, std::string_view value, std::string_view after) {
  if (value.starts_with('-') || value.ends_with('=') || !can_be_secret(value)) return false;
  // ("OPENAI_API_KEY", "openai") names the owner of the key.
  constexpr std::size_t shortest_key = 16;
  // An opening bracket at the start of `name` marks a call. Sixteen letters or more pass this
  // test, since the name of an owner is seldom that long.
  if (name.starts_with('(') && value.size() < shortest_key && all_of(value, is_letter) && (name.find("_KEY") != name.npos || name.find("_TOKEN") != name.npos)) return false;
  if (Form(name).is_quoted) return true;
  // "--token FILE."
  if (all_of(value, [](char c) { return is_upper(c) || (c & 0x80) != 0 || c == '_' || c == '.' || c == ',' || c == '|'; })) return false;
  if (next_of(after) == '(' || is_one_of(text::ascii_lower(value), prose_words)) return false;
  // A word for a secret is a placeholder, as in "--password secret", but with a digit in it, it
  // may be a real value.
  return !names_secret(value) || any_of(value, is_digit);
}

// For passwords told in a sentence, where most words behind "password is" are prose. Bare values
// need letters mixed with digits, the look of a generated value, four to twelve digits, or a
// phrase.
bool is_spoken(std::string_view name, std::string_view value, std::string_view after) {
  constexpr std::string_view methods =
      "base64 sha1 sha256 sha512 md5 utf8 utf-8 argon2 argon2id pbkdf2 oauth2 x509 ascii85 rfc3339 hs256 rs256 es256";
  if (Form(name).is_quoted) return tells_password(name, value, after);
  while (value.ends_with('.') || value.ends_with('!') || value.ends_with('?')) value.remove_suffix(1);
  const bool is_mixed = value.size() >= 5 && any_of(value, is_digit) && any_of(value, is_letter);
  const std::string word = text::ascii_lower(value);
  // "The password is 4711.", but not "is 1024 bits long"
  constexpr std::size_t shortest = 4, longest = 12;
  // Decides about such numbers at once, in both directions, since the tests below would find no
  // letter in them.
  if (value.size() >= shortest && value.size() <= longest && all_of(value, is_digit)) return ends_phrase(after);
  // "varchar(255)", also where the expression left the last bracket outside
  const std::size_t bracket = value.find('(');
  if (bracket != value.npos && (value.ends_with(')') || next_of(after) == ')') && is_identifier(value.substr(0, bracket)))
    return false;
  if (!can_be_secret(value)) return false;
  if (is_measure(word)) return false;  // "PASS: test_wrong_password (0.02s)"
  if (looks_generated(value)) return !is_reference(value) && !is_path(value);
  // The whole word is compared with the methods and then its part before the hyphen. Both are
  // needed: "utf-8" would be cut to "utf", which the list does not have.
  return (is_mixed || is_phrase(value)) && !names_secret(value) && !is_reference(value) && !is_path(value) &&
         !is_code(value, next_of(after)) && !is_one_of(word, methods) &&
         !is_one_of(std::string_view(word).substr(0, word.find('-')), methods);  // "base64-encoded"
}

// A passphrase consists of words with no signs between them but blanks. A single word typical of
// prose refuses all of it: "shared vault" fails by the ending of the first word as well as by the
// second.
bool is_phrase_of_words(std::string_view, std::string_view value, std::string_view) {
  constexpr std::string_view others = "see vault ask plain only using used before after between into when then each any all same also never always again twice";
  const bool has_signs = any_of(value, [](char c) { return !is_letter(c) && !is_digit(c) && !is_blank(c) && (c & 0x80) == 0; });
  return !has_signs && !is_sentence(value) && std::ranges::none_of(text::split(value, ' '), [&](std::string_view word) {
    return is_one_of(word, others) || is_one_of(word, prose_words) || is_one_of(word, value_words) || word.ends_with("ed") ||
           word.ends_with("ing");
  });
}

bool is_login_word(std::string_view name, std::string_view value, std::string_view after) {
  // value[0] is read without a test, so the value must not be empty. A slash behind it means that
  // the value is the first part of a path.
  return is_letter(value[0]) && next_of(after) != '/' && !is_id(value) && !is_file_name(value) && is_spoken(name, value, after);
}

bool has_digits(std::string_view, std::string_view value, std::string_view) {
  return any_of(value, is_digit);
}

// Stricter than is_spoken(), which also takes "4711" or a phrase: here both a digit and a letter
// are required, even in quotes.
bool follows_name(std::string_view name, std::string_view value, std::string_view after) {
  return any_of(value, is_digit) && any_of(value, is_letter) && is_spoken(name, value, after);
}

// Takes the whole assignment, beginning with its name, and finds name, separator and value itself.
// Names without small letters are treated as variables of the environment, where nearly any value
// may be a secret; other names may belong to code, so their values go through the stricter judges.
bool tells_setting(std::string_view, std::string_view setting, std::string_view after) {
  const std::size_t separator = std::min(setting.find_first_of("=:"), setting.size());
  // Skips everything between name and value, so "=", ":=" and "=>" are treated alike. For
  // API_KEY="abc the part before is API_KEY=" and the value is abc. Without a separator both
  // positions are the end, and the value is empty.
  const std::size_t begin = std::min(setting.find_first_not_of("=:> \t\\\"'", separator), setting.size());
  const std::string_view before = setting.substr(0, begin);
  std::string_view value = setting.substr(begin);
  for (const char* sign : {"::", ":?", ":+"})  // Type::name, ${NAME:?must be set}
    if (setting.substr(separator).starts_with(sign)) return false;
  if (value.find("[REDACTED:") != value.npos) return true;  // a part of what was one
  if (!after.empty() && (after[0] & 0x80) != 0) return false;  // "password": "Contraseña"
  // Closing signs are cut off for this test alone; the value keeps them for the tests that follow.
  if (is_left_out(value.substr(0, value.find_last_not_of("`'\"*),;") + 1))) return false;  // `API_TOKEN=...`
  const std::string_view name = setting.substr(0, std::min(setting.find_first_of("\"' \t\\"), separator));
  const bool is_variable = !any_of(name, is_lower);
  const Form form(before);
  // Half of several words in quotes: whoever takes values by their names takes all of them.
  if (form.is_quoted && next_of(after) == ' ' && value.find('"') == value.npos && value.find('\'') == value.npos) return false;
  const bool is_member_of_object = setting.find_first_of("\"'") < separator;
  if (!form.is_quoted) {
    // The scheme stands before the token of a header.
    if (const std::size_t blank = value.find(' '); blank != value.npos)
      return can_be_secret(value.substr(std::min(value.find_first_not_of(" \"", blank), value.size())));
    // Code goes on behind the part that looks like a value.
    const auto end = std::ranges::find_if_not(value, [](char c) {
      return is_letter(c) || is_digit(c) || c == '_' || c == '.' || c == '$' || c == '{' || c == '}' || c == '?';
    });
    std::string_view plain(value.begin(), end);
    // A closing brace without an opening one belongs to the object around the setting, so the
    // value ends before it.
    if (plain.find('{') == plain.npos) plain = plain.substr(0, plain.find('}'));
    const std::string_view rest = plain.size() < value.size() ? value.substr(plain.size()) : after;
    // A shell takes what follows a tight "=" literally, so a variable may hold what looks like a
    // member in code. A call or an index is refused even there.
    if (is_code(plain, next_of(rest)) && !looks_random(plain))
      return is_variable && form.is_tight && next_of(rest) != '(' && next_of(rest) != '[';
    if (is_member_of_object && is_identifier(plain) && !any_of(plain, is_digit)) return false;  // {"PASSWORD": given}
    if (!is_variable && is_identifier(plain) && !any_of(plain, is_digit)) {
      // Moves the border, so that the judge below sees what really follows. "password=given)"
      // becomes "given" with ")" behind it, and tells_password() then recognises an argument.
      value = plain;
      after = rest;
    }
    // What stands behind the name of another setting, in code: "HOST_KEY: OTHER_KEY,"
    const std::string_view name_alone = value.substr(0, value.find_last_not_of(",;)}]") + 1);
    if (!can_be_secret(name_alone) || is_call(value)) return false;
    // "ID_TOKEN: Send a token for the user."
    if (form.is_colon && all_of(value, is_letter) && is_sentence(std::string(value).append(line_of(after)))) return false;
  }
  if (!can_be_secret(value) || repeats_name(name, value)) return false;
  const Telling telling = told_by(name);
  // FIRST_TOKEN = "first_token_received"
  if (telling == Telling::a_key && form.is_quoted && !any_of(value, is_digit) && !looks_generated(value) && consists_of_words(value)) return false;
  // Names that say little need a value that is convincing by itself. This stands before the rules
  // for variables, so a plain key in capitals is held to it as well.
  if (is_plain_key(name) || (telling <= Telling::faintly && !is_variable)) return looks_random(value);
  // A program may call anything a key; what a shell gets to know is one.
  if (is_variable && telling <= Telling::faintly && form.is_quoted) return any_of(value, is_digit);
  if (is_variable && all_of(value, is_digit)) {
    // Programs number their keys.
    constexpr std::size_t shortest_password = 3, shortest_key = 9;
    // "1234" is long enough for a variable that tells of a password, but not for one that tells of
    // a key or has SECRET in its name.
    return value.size() >= (telling == Telling::password && name.find("SECRET") == name.npos ? shortest_password : shortest_key);
  }
  if (is_variable) return true;
  // Passes `before` and not `name`, because the judges read the quote and the separator at its
  // end.
  return telling == Telling::password ? tells_password(before, value, after) : tells_token(before, value, after);
}

// Judges the last word of a header's value, so a scheme before it does not matter. "Bearer
// abcd1234" passes with eight characters and a digit; a token without digits needs sixteen.
bool is_authorization(std::string_view, std::string_view value, std::string_view) {
  std::string_view token = value.substr(value.rfind(' ') + 1);  // npos + 1 is 0
  while (token.ends_with('.')) token.remove_suffix(1);
  const bool is_ascii = all_of(token, [](char c) { return (c & 0x80) == 0; });
  return is_ascii && can_be_secret(token) && !is_call(token) && !names_secret(token) && token.size() >= 8 &&
         (any_of(token, is_digit) || token.size() >= 16);
}

// Basic authentication sends "name:password" in Base64, so the decoded text is what counts:
// "YW5hOlg=" gives "ana:X". Other data seldom decodes to valid text with a colon and no control
// characters.
bool is_basic_login(std::string_view, std::string_view value, std::string_view) {
  const auto login = digest::from_base64(value);
  return login && login->find(':') != login->npos && text::is_valid_utf8(*login) &&
         all_of(*login, [](char c) { return (c & 0x80) != 0 || c >= ' '; });
}

// The value counts only if the next closing tag begins with the name of the opening one. `name`
// must begin with "<", which is skipped without a test.
bool is_text(std::string_view name, std::string_view value, std::string_view after) {
  // Documentation writes `<token>` where a reader puts one, and the next tag that ends is another's.
  const std::string_view tag = name.substr(1, name.find_first_of(" \t\r\n>") - 1);
  after.remove_prefix(std::min(after.find("</"), after.size()));
  if (!after.substr(std::min<std::size_t>(2, after.size())).starts_with(tag)) return false;
  return !is_reference(value) && !is_one_of(text::ascii_lower(value), value_words) && !names_secret(value);
}

// The url must contain "://", as the position behind it is taken without a test.
bool has_login(std::string_view, std::string_view url, std::string_view) {
  const std::string_view rest = url.substr(url.find("://") + 3);
  if (rest.starts_with("[REDACTED:")) return false;
  const std::string_view password = rest.substr(rest.find(':') + 1);
  // "postgres://${DB_USER}:${DB_PASS}@db", and how documentation writes it
  const std::string_view written = password.substr(0, password.find('@'));
  if ((is_reference(written) && !is_left_out(written)) || is_one_of(written, example_passwords)) return false;
  // "postgres:postgres@localhost" stands in every other README.
  const std::string_view host = password.substr(std::min(written.size() + 1, password.size()));
  if (written == rest.substr(0, rest.find(':')) && (host.starts_with("localhost") || host.starts_with("127.0.0.1"))) return false;
  const std::size_t end = std::min(password.find_first_not_of("0123456789"), password.size());
  return end == 0 || end == password.size() || password[end] != '/';
}

// Refuses a number that counts the thing named behind it, as in "PASS 12 tests". The word is read
// up to its last letter, so a comma behind it does no harm.
bool counts_nothing(std::string_view, std::string_view, std::string_view after) {
  constexpr std::string_view counted = "lines bytes kb mb ms s seconds minutes characters chars words files times tests errors warnings years users";
  if (!after.starts_with(' ')) return true;
  after.remove_prefix(1);
  return !is_one_of(after.substr(0, std::ranges::find_if_not(after, is_letter) - after.begin()), counted);
}

// For a lone value at the start of an address, where a user's name could stand as well. Short
// values with capitals must look random, and an id as long as a commit's is left alone.
bool opens_address(std::string_view, std::string_view value, std::string_view) {
  constexpr std::size_t length_of_commit = 40;
  return any_of(value, is_digit) && any_of(value, is_letter) && !consists_of_words(value) && !(value.size() == length_of_commit && is_id(value)) &&
         (looks_random(value) || value.size() >= 16 || all_of(value, [](char c) { return is_lower(c) || is_digit(c); }));
}

// Expects "name:password". Digits on both sides, as in "1000:1000", are a pair of numbers such as
// ids or ports and no login.
bool is_login(std::string_view, std::string_view value, std::string_view) {
  return !is_reference(value) && !is_one_of(value.substr(value.find(':') + 1), example_passwords) &&
         any_of(value, [](char c) { return !is_digit(c) && c != ':'; });
}

}  // namespace orvane::secrets

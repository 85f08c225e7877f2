#include "core/secrets/judges.h"

#include <algorithm>
#include <re2/re2.h>
#include <string>

#include "base/digest.h"
#include "base/text.h"
#include "core/secrets/characters.h"
#include "core/secrets/names.h"

namespace orvane::secrets {
namespace {

using std::ranges::all_of;
using std::ranges::any_of;

bool is_digit(char c) { return c >= '0' && c <= '9'; }
bool is_lower(char c) { return c >= 'a' && c <= 'z'; }
bool is_upper(char c) { return c >= 'A' && c <= 'Z'; }
bool is_letter(char c) { return is_lower(c) || is_upper(c); }
bool is_blank(char c) { return c == ' ' || c == '\t'; }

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
    "digest inherit same-origin include omit !0 !1 !secret !vault !ref !sub !env !getatt !reference";

// What follows an option that a sentence is about.
constexpr std::string_view prose_words =
    "to is and or for the a an in on if when as with must can may will option flag argument parameter instead was "
    "has from by at it not but are be should which that then value string text int prompt environment variable "
    "options flags arguments callback request requests";

// "%s", "%#x", "%-10v"
bool is_format(std::string_view value) {
  constexpr std::size_t longest = 6;
  return value.size() > 1 && value.size() <= longest && value[0] == '%' && is_letter(value.back()) &&
         value.find_first_not_of("#+- .0123456789", 1) == value.size() - 1;
}

// "xxx", "sk-..."
bool is_left_out(std::string_view value) {
  constexpr std::size_t longest = 6;
  if (value.size() >= 3 && value.size() <= longest && all_of(value, [](char c) { return (c | 0x20) == 'x'; })) return true;
  for (const std::string_view dots : {"...", "…"})
    if (value.ends_with(dots)) return value.size() <= longest + dots.size();
  return false;
}

// A variable, a placeholder, or nothing.
bool is_reference(std::string_view value) {
  constexpr std::string_view openings = "$ % < {{ @{ #{ [REDACTED: env: process.env os.environ os.getenv ENV[ "
                                        "getenv( System.getenv http:// https://";
  if (value.starts_with('%') && !value.ends_with('%') && !value.starts_with("%(") && !is_format(value)) return false;
  if (is_left_out(value)) return true;
  // "?1", ":password" and "@password" stand for values in SQL.
  if (value.starts_with('?') && all_of(value.substr(1), is_digit)) return true;
  if ((value.starts_with(':') || value.starts_with('@')) && value.size() > 1 &&
      all_of(value.substr(1), [](char c) { return is_letter(c) || c == '_'; }))
    return true;
  if (value.starts_with('$') && value.size() > 4 && !is_letter(value[1]) && value[1] != '{' && value[1] != '(' &&
      value[1] != '_')
    return false;  // "$2b$..."
  for (const std::string_view opening : text::split(openings, ' '))
    if (!opening.empty() && value.starts_with(opening)) return true;
  return !any_of(value, [](char c) { return is_letter(c) || is_digit(c) || (c & 0x80) != 0; });
}

bool is_identifier(std::string_view value) {
  return !value.empty() && !is_digit(value[0]) &&
         all_of(value, [](char c) { return is_letter(c) || is_digit(c) || c == '_'; });
}

// "newPassword", "my-app-secret"
bool names_secret(std::string_view value) {
  const std::string word = text::ascii_lower(value);
  for (const char* part : {"pass", "secret", "token", "pwd", "credential", "apikey", "api_key"})
    if (word.find(part) != word.npos) return true;
  return word == "key" || word == "auth" || word.ends_with("key") || (value.size() > 6 && is_identifier(value) && told_by(value) != Telling::nothing);
}

// "args.password", "z.string"
bool is_member(std::string_view value) {
  const auto parts = text::split(value, '.');
  return parts.size() > 1 && all_of(parts, [](std::string_view part) { return is_identifier(part); });
}

// What is called, as the expressions cut it out: "toUint8Array(key"
bool is_call(std::string_view value) {
  const std::size_t open = value.find('(');
  if (open == value.npos) return false;
  const std::string_view name = value.substr(0, open);
  return (is_identifier(name) || is_member(name)) && (!looks_random(name) || consists_of_words(name));
}

// REFRESH_TOKEN = "refresh_token" gives a name a name.
bool repeats_name(std::string_view name, std::string_view value) {
  const auto letters = [](std::string_view text) {
    std::string result = text::ascii_lower(text);
    std::erase_if(result, [](char c) { return !is_letter(c) && !is_digit(c); });
    return result;
  };
  return names_secret(value) && letters(name).find(letters(value)) != std::string::npos;
}

bool is_variable(std::string_view value) {
  return value.find('_') != value.npos && !value.ends_with('_') && is_upper(value[0]) &&
         all_of(value, [](char c) { return is_upper(c) || is_digit(c) || c == '_'; });
}

bool is_file_name(std::string_view value) {
  constexpr std::string_view endings =
      "bash c cc cfg cjs conf cpp cs css csv crt env example go h hpp html ini java js json jsx key kt local lock log "
      "md mjs pem php properties py rb rs rst scss sh sql svelte swift toml ts tsx txt vue xml yaml yml";
  const std::size_t dot = value.rfind('.');
  return dot != value.npos && is_one_of(value.substr(dot + 1), endings) &&
         all_of(value, [](char c) { return is_letter(c) || is_digit(c) || c == '.' || c == '_' || c == '-'; });
}

// "^7.0.3"
bool is_version(std::string_view value) {
  const std::size_t begin = value.find_first_not_of("^~>=v ");
  return begin != value.npos && value.find('.') != value.npos && is_digit(value[begin]) &&
         value.find_first_not_of("0123456789.", begin) == value.npos;
}

// "{0}:{1}", "%s": others fill that in.
bool is_pattern(std::string_view value) {
  const std::size_t open = value.find('{'), close = value.find('}', std::min(open, value.size()));
  const bool has_braces = open != value.npos && close != value.npos && !value.starts_with('{');
  return (has_braces && !looks_generated(std::string(value.substr(0, open)).append(value.substr(close + 1)))) ||
         value.starts_with("{}") || value.starts_with("{0") || value.find("%s") != value.npos ||
         value.find("${") != value.npos;
}

// "Enter your password.", "This link has expired."
bool is_sentence(std::string_view value) {
  constexpr std::string_view common =
      "an and are as at be by can cannot could do does enter for from has have here how if in is it its least longer "
      "matches must no not of on or our please should than that the this to too until use was we when will with you your "
      "com da de der die do el en es est et ist la las le les los mit não para por sa se seu sua su tu um uma und "
      "votre";
  if (value.find(' ') == value.npos) return false;
  if (is_upper(value[0]) && std::ranges::count(value, ' ') > 1 && (value.ends_with('.') || value.ends_with('!') || value.ends_with('?') ||
                             value.ends_with("…") || value.ends_with(':')))
    return true;
  return any_of(text::split(value, ' '), [&](std::string_view word) {
    while (word.ends_with(',') || word.ends_with('.')) word.remove_suffix(1);
    return !word.empty() && is_one_of(text::ascii_lower(word), common);
  });
}

// "correct-horse-battery", but not "end-to-end"
bool is_phrase(std::string_view value) {
  const auto words = text::split(value, '-');
  constexpr std::size_t longest_particle = 3;
  const auto count = std::ranges::count_if(words, [](std::string_view word) { return word.size() > longest_particle; });
  return words.size() > 2 && count > 1 && (words[0].size() > longest_particle) && all_of(value, [](char c) { return is_lower(c) || c == '-'; });
}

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

// Each word has a vowel. "tvnb" is a piece of something random.
bool can_be_spoken(std::string_view word) {
  return word.find_first_of("aeiouyAEIOUY") != word.npos || word == "http" || word == "https" || word == "html";
}

std::string_view line_of(std::string_view after) { return after.substr(0, after.find_first_of("\r\n")); }

char next_of(std::string_view after) { return after.empty() ? '\n' : after[0]; }

// Whether the line or the text in quotes says no more.
bool ends_line(std::string_view after) {
  while (!after.empty() && is_blank(after[0])) after.remove_prefix(1);
  return after.empty() || after[0] == '\n' || after[0] == '\r' || after[0] == '#' || after[0] == '\\' ||
         after[0] == '"';
}

// Whether no other word of the sentence follows.
bool ends_phrase(std::string_view after) {
  return ends_line(after) || std::string_view(",;!?)'*`").find(after[0]) != std::string_view::npos;
}

bool is_code(std::string_view value, char next) {
  if (next == '(' || next == '[' || next == '{' || next == '<')
    return is_identifier(value) || is_member(value) || value.ends_with('.') || value.find("::") != value.npos;
  return is_member(value) || value.ends_with('.') || value.find("::") != value.npos || value.find("->") != value.npos;
}

}  // namespace

bool looks_random(std::string_view word) {
  std::size_t length = 0, changes = 0;
  Kind last = other;
  for (const char c : word) {
    const Kind kind = kind_of(c);
    if (kind == other) {
      if (length >= 8 && changes >= 3 && changes * 4 >= length) return true;
      length = changes = 0;
    } else {
      // "Word" begins with a capital like all names.
      changes += kind != last && last != other && !(last == capital && kind == small);
      ++length;
    }
    last = kind;
  }
  return length >= 8 && changes >= 3 && changes * 4 >= length;
}

bool looks_generated(std::string_view word) {
  if (word.size() < 8 || word.find("->") != word.npos || word.find("::") != word.npos) return false;
  std::size_t changes = 0;
  bool has[4] = {};
  Kind last = kind_of(word[0]);
  for (const char c : word) {
    const Kind kind = kind_of(c);
    changes += kind != last && !(last == capital && kind == small);
    has[kind] = true;
    last = kind;
  }
  return has[other] && has[small] && has[capital] && has[digit] && changes * 2 >= word.size();
}

std::size_t end_of_password(std::string_view text, std::size_t begin, std::size_t end) {
  constexpr std::size_t longest = 100;
  constexpr std::string_view signs = "(){}[],;<>&|";
  const auto is_quote = [](char c) { return c == '"' || c == '\'' || c == '`'; };
  if (end >= text.size() || signs.find(text[end]) == signs.npos || (begin > 0 && is_quote(text[begin - 1]))) return end;
  const std::string_view rest = text.substr(begin, end - begin + longest);
  std::string_view whole = rest.substr(0, rest.find_first_of(" \t\r\n\"'`\\", end - begin));
  if (const std::size_t next = whole.find_first_of("=:", end - begin); next != whole.npos)
    whole = whole.substr(0, std::max(whole.find_last_of(signs, next), end - begin));
  whole = whole.substr(0, std::max(whole.find_last_not_of(signs) + 1, end - begin));
  return looks_generated(whole) ? begin + whole.size() : end;
}

bool is_id(std::string_view word) {
  static const RE2 id(
      R"((?i)(?:0x)?[0-9a-f]{7,16}|(?:0x)?[0-9a-f]{40}|[0-9a-f]{7,40}\.\..*|[0-9a-f]{64}|[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})"
      R"(|(?:srvtoolu|toolu|call|msg|ses|prt|req|resp|rs|fc|item|run|thread|step|gen|chatcmpl|cmpl|asst|file|evt)[_-].*)"
      R"(|(?:user|cus|acct|org|team|proj|prod|price|sub)_[0-9a-z]{8,})"
      R"(|sha[0-9]+[-:].*|xn--.*)"
      R"(|[a-z][a-z0-9-]*-[0-9a-f]{7,10}-[a-z0-9]{5})"  // a pod of Kubernetes
      R"(|AAAA[A-Z](?:3NzaC1|2VjZHNh|nNr).*)");  // the public key of SSH
  return RE2::FullMatch(word, id);
}

bool consists_of_words(std::string_view text) {
  for (const char* end : {"Auth", "Token", "Key", "Secret", "Password", "Session", "Credentials"})
    if (text.ends_with(end)) return true;  // "SigV4Auth"
  const bool has_digit = any_of(text, is_digit);
  std::size_t readable = 0, begin = 0;
  for (std::size_t i = 0; i <= text.size(); ++i) {
    if (i < text.size() && is_lower(text[i])) continue;
    const std::string_view word = text.substr(begin, i - begin);
    if (word.size() >= (has_digit ? 4 : 3) && can_be_spoken(word)) readable += word.size();
    const bool begins = i + 1 < text.size() && is_upper(text[i]) && is_lower(text[i + 1]);
    begin = begins ? i : i + 1;
  }
  return readable * 2 >= text.size();
}

bool is_path(std::string_view value) {
  const bool is_of_windows = value.size() > 2 && value[1] == ':' && value[2] == '\\';
  if (value.find('/') == value.npos && !is_of_windows) return false;
  if (any_of(value, [](char c) { return c == '+' || c == '=' || c == '|' || c == '!' || c == '#'; })) return false;
  if (value.starts_with("./") || value.starts_with("../") || value.starts_with("~/")) return true;
  return is_of_windows || any_of(text::split(value, '/'), [](std::string_view name) {
    return is_file_name(name) || (name.size() > 2 && all_of(name, [](char c) { return is_lower(c) || c == '-' || c == '_'; }));
  });
}

bool can_be_secret(std::string_view value) {
  if (value.empty() || is_reference(value) || value.find("::") != value.npos || value.starts_with(" --")) return false;
  if (is_path(value) || is_pattern(value) || value.starts_with("your-") || value.starts_with("your_")) return false;
  if (looks_random(value) || looks_generated(value)) return true;
  return !is_variable(value) && !is_version(value) && !is_file_name(value) && !is_sentence(value) &&
         !is_one_of(text::ascii_lower(value), value_words);
}

bool is_unmistakable(std::string_view secret) {
  constexpr std::size_t shortest = 8, longest = 200;
  return secret.size() >= shortest && secret.size() <= longest && any_of(secret, is_digit) && any_of(secret, is_letter) &&
         !is_id(secret) && can_be_secret(secret) && secret.find("[REDACTED:") == secret.npos &&
         !(is_identifier(secret) && secret.find('_') != secret.npos);
}

bool tells_password(std::string_view name, std::string_view value, std::string_view after) {
  const Form form(name);
  const char next = next_of(after);
  // "min. 12 characters"
  if (!form.is_quoted && !ends_line(after))
    while (value.ends_with('.')) value.remove_suffix(1);
  if (!can_be_secret(value)) return false;
  if (repeats_name(name, value) || (!form.is_quoted && is_call(value))) return false;
  if (looks_random(value) || looks_generated(value)) return next != '(';
  if (form.is_quoted) {
    // "Enter your password" is what a form shows, and {"error": "password: 'x' is ..."} speaks of it.
    return !names_secret(value) || (value.find(' ') == value.npos && any_of(value, is_digit));
  }
  if (const std::size_t arrow = value.find("->"); arrow != value.npos && is_identifier(value.substr(0, arrow)))
    return false;
  const std::size_t bracket = std::min(value.find_first_of("({[<|>"), value.size());
  if (is_code(value.substr(0, bracket), bracket < value.size() ? value[bracket] : next)) return false;
  const bool is_argument = next == ')' || next == ',';
  const bool is_word = all_of(value, [](char c) { return is_letter(c) || c == '_' || c == '-'; });
  if (is_word) {
    if (names_secret(value)) return false;
    if (form.is_tight) return !is_argument;
    return form.is_colon && ends_line(after) && all_of(value, [](char c) { return !is_upper(c); });
  }
  if (all_of(value, is_digit)) return value.size() > 2 && (form.is_tight || ends_line(after));
  if (is_identifier(value)) return !names_secret(value);
  return true;
}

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

bool tells_random(std::string_view, std::string_view value, std::string_view after) {
  return looks_random(value) && can_be_secret(value) && !is_id(value) && !consists_of_words(value) && next_of(after) != '(';
}

bool tells_option(std::string_view name, std::string_view value, std::string_view after) {
  if (value.starts_with('-') || value.ends_with('=') || !can_be_secret(value)) return false;
  if (Form(name).is_quoted) return true;
  // "--token FILE."
  if (all_of(value, [](char c) { return is_upper(c) || c == '_' || c == '.' || c == ',' || c == '|'; })) return false;
  if (next_of(after) == '(' || is_one_of(text::ascii_lower(value), prose_words)) return false;
  return !names_secret(value) || any_of(value, is_digit);
}

bool is_spoken(std::string_view name, std::string_view value, std::string_view after) {
  constexpr std::string_view methods =
      "base64 sha1 sha256 sha512 md5 utf8 utf-8 argon2 argon2id pbkdf2 oauth2 x509 ascii85 rfc3339 hs256 rs256 es256";
  if (Form(name).is_quoted) return tells_password(name, value, after);
  while (value.ends_with('.') || value.ends_with('!') || value.ends_with('?')) value.remove_suffix(1);
  const bool is_mixed = value.size() >= 5 && any_of(value, is_digit) && any_of(value, is_letter);
  const std::string word = text::ascii_lower(value);
  // "The password is 4711.", but not "is 1024 bits long"
  constexpr std::size_t shortest = 4, longest = 12;
  if (value.size() >= shortest && value.size() <= longest && all_of(value, is_digit)) return ends_phrase(after);
  if (value.ends_with(')') && is_identifier(value.substr(0, value.find('(')))) return false;  // "varchar(255)"
  if (looks_generated(value)) return !is_reference(value) && !is_path(value);
  return (is_mixed || is_phrase(value)) && !names_secret(value) && !is_reference(value) && !is_path(value) &&
         !is_code(value, next_of(after)) && !is_one_of(word, methods) &&
         !is_one_of(std::string_view(word).substr(0, word.find('-')), methods);  // "base64-encoded"
}

bool is_phrase_of_words(std::string_view, std::string_view value, std::string_view) {
  constexpr std::string_view others = "only using used before after between into when then each any all same also never always again twice";
  return !is_sentence(value) && std::ranges::none_of(text::split(value, ' '), [&](std::string_view word) {
    return is_one_of(word, others) || is_one_of(word, prose_words) || is_one_of(word, value_words) || word.ends_with("ed") ||
           word.ends_with("ing");
  });
}

bool is_login_word(std::string_view name, std::string_view value, std::string_view after) {
  return is_letter(value[0]) && next_of(after) != '/' && !is_id(value) && !is_file_name(value) && is_spoken(name, value, after);
}

bool has_digits(std::string_view, std::string_view value, std::string_view) {
  return any_of(value, is_digit);
}

bool follows_name(std::string_view name, std::string_view value, std::string_view after) {
  return any_of(value, is_digit) && any_of(value, is_letter) && is_spoken(name, value, after);
}

bool tells_setting(std::string_view, std::string_view setting, std::string_view after) {
  const std::size_t separator = std::min(setting.find_first_of("=:"), setting.size());
  const std::size_t begin = std::min(setting.find_first_not_of("=:> \t\\\"'", separator), setting.size());
  const std::string_view before = setting.substr(0, begin);
  std::string_view value = setting.substr(begin);
  if (setting.substr(separator).starts_with("::")) return false;
  if (value.find("[REDACTED:") != value.npos) return true;  // a part of what was one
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
      return is_letter(c) || is_digit(c) || c == '_' || c == '.' || c == '$' || c == '{' || c == '}';
    });
    const std::string_view plain(value.begin(), end);
    const std::string_view rest = plain.size() < value.size() ? value.substr(plain.size()) : after;
    if (is_code(plain, next_of(rest)) && !looks_random(plain))
      return is_variable && form.is_tight && next_of(rest) != '(' && next_of(rest) != '[';
    if (is_member_of_object && is_identifier(plain) && !any_of(plain, is_digit)) return false;  // {"PASSWORD": given}
    if (!is_variable && is_identifier(plain) && !any_of(plain, is_digit)) {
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
  if (is_plain_key(name) || (telling <= Telling::faintly && !is_variable)) return looks_random(value);
  // A program may call anything a key; what a shell gets to know is one.
  if (is_variable && telling <= Telling::faintly && form.is_quoted) return any_of(value, is_digit);
  if (is_variable) return value.size() > 2 || !all_of(value, is_digit);
  return telling == Telling::password ? tells_password(before, value, after) : tells_token(before, value, after);
}

bool is_authorization(std::string_view, std::string_view value, std::string_view) {
  const std::string_view token = value.substr(value.rfind(' ') + 1);  // npos + 1 is 0
  return can_be_secret(token) && !is_call(token) && !names_secret(token) && token.size() >= 8 &&
         (any_of(token, is_digit) || token.size() >= 16);
}

bool is_basic_login(std::string_view, std::string_view value, std::string_view) {
  const auto login = digest::from_base64(value);
  return login && login->find(':') != login->npos && text::is_valid_utf8(*login) &&
         all_of(*login, [](char c) { return (c & 0x80) != 0 || c >= ' '; });
}

bool is_text(std::string_view, std::string_view value, std::string_view) {
  return !is_reference(value) && !is_one_of(text::ascii_lower(value), value_words) && !names_secret(value);
}

bool has_login(std::string_view, std::string_view url, std::string_view) {
  const std::string_view rest = url.substr(url.find("://") + 3);
  if (rest.starts_with("[REDACTED:")) return false;
  const std::string_view password = rest.substr(rest.find(':') + 1);
  const std::size_t end = std::min(password.find_first_not_of("0123456789"), password.size());
  return end == 0 || end == password.size() || password[end] != '/';
}

bool opens_address(std::string_view, std::string_view value, std::string_view) {
  return any_of(value, is_digit) && any_of(value, is_letter) && !consists_of_words(value) &&
         (looks_random(value) || value.size() >= 16 || all_of(value, [](char c) { return is_lower(c) || is_digit(c); }));
}

bool is_login(std::string_view, std::string_view value, std::string_view) {
  return !is_reference(value) && any_of(value, [](char c) { return !is_digit(c) && c != ':'; });
}

}  // namespace orvane::secrets

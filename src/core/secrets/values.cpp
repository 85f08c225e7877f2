#include "core/secrets/values.h"

#include <algorithm>
#include <re2/re2.h>
#include <string>

#include "base/text.h"
#include "core/secrets/characters.h"
#include "core/secrets/names.h"

namespace orvane::secrets {

using std::ranges::all_of;
using std::ranges::any_of;

const std::string_view value_words =
    "string str text varchar char bytes buffer object any unknown number int integer bool boolean float null nil "
    "none undefined void true false yes no on off required optional nullable hidden input missing invalid "
    "incorrect wrong empty unset set redacted hashed encrypted value default self this mandatory forbidden expired basic bearer "
    "digest inherit same-origin include omit latest amd64 arm64 i386 all lambda lambda: await async function new !0 !1 !secret !vault !ref !sub !env !getatt !reference";

bool is_one_of(std::string_view word, std::string_view list) {
  for (const std::string_view each : text::split(list, ' '))
    if (word == each) return true;
  return false;
}

namespace {

// "%s", "%#x", "%-10v"
bool is_format(std::string_view value) {
  constexpr std::size_t longest = 6;
  return value.size() > 1 && value.size() <= longest && value[0] == '%' && is_letter(value.back()) &&
         value.find_first_not_of("#+- .0123456789hljz", 1) == value.size() - 1;
}

}  // namespace

bool is_left_out(std::string_view value) {
  constexpr std::size_t longest = 6;
  if (value.size() >= 3 && value.size() <= longest && all_of(value, [](char c) { return (c | 0x20) == 'x'; })) return true;
  for (const std::string_view dots : {"...", "…"})
    if (value.ends_with(dots)) return value.size() <= longest + dots.size();
  return false;
}

bool is_identifier(std::string_view value) {
  return !value.empty() && !is_digit(value[0]) &&
         all_of(value, [](char c) { return is_letter(c) || is_digit(c) || c == '_'; });
}

bool is_member(std::string_view value) {
  const auto parts = text::split(value, '.');
  return parts.size() > 1 && all_of(parts, [](std::string_view part) {
           if (part.ends_with('?')) part.remove_suffix(1);  // "user?.name"
           if (part.starts_with('#')) part.remove_prefix(1);
           if (part.ends_with("()")) part.remove_suffix(2);
           return is_identifier(part);
         });
}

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
  if (value.starts_with('{') && value.ends_with('}')) {
    const std::string_view name = value.substr(1, value.size() - 2);
    if (is_identifier(name) || is_member(name)) return true;
  }
  return !any_of(value, [](char c) { return is_letter(c) || is_digit(c) || (c & 0x80) != 0; });
}

bool names_secret(std::string_view value) {
  const std::string word = text::ascii_lower(value);
  for (const char* part : {"pass", "secret", "token", "pwd", "credential", "apikey", "api_key"})
    if (word.find(part) != word.npos) return true;
  return word == "key" || word == "auth" || word.ends_with("key") || (value.size() > 6 && value.find_first_of(" 0123456789") == value.npos && told_by(value) != Telling::nothing);
}

bool is_call(std::string_view value) {
  const std::size_t open = value.find('(');
  if (open == value.npos) return false;
  const std::string_view name = value.substr(0, open);
  return (is_identifier(name) || is_member(name)) && (!looks_random(name) || consists_of_words(name));
}

bool repeats_name(std::string_view name, std::string_view value) {
  const auto letters = [](std::string_view text) {
    std::string result = text::ascii_lower(text);
    std::erase_if(result, [](char c) { return !is_letter(c) && !is_digit(c); });
    return result;
  };
  return names_secret(value) && letters(name).find(letters(value)) != std::string::npos;
}

namespace {

bool is_variable(std::string_view value) {
  return value.find('_') != value.npos && !value.ends_with('_') && is_upper(value[0]) &&
         all_of(value, [](char c) { return is_upper(c) || is_digit(c) || c == '_'; });
}

}  // namespace

bool is_file_name(std::string_view value) {
  constexpr std::string_view endings =
      "bash bin c cc cfg cjs conf cpp cs css csv crt db env example go gz h hpp html ini java js json jsx key kt local lock log "
      "md mjs pem php properties py rb rs rst scss sh sql svelte swift tar tgz toml ts tsx txt vue xml yaml yml zip";
  const std::size_t dot = value.rfind('.');
  return dot != value.npos && is_one_of(value.substr(dot + 1), endings) &&
         all_of(value, [](char c) { return is_letter(c) || is_digit(c) || c == '.' || c == '_' || c == '-'; });
}

namespace {

// "^7.0.3", "postgres:16"
bool is_version(std::string_view value) {
  static const RE2 image(R"([a-z][a-z0-9/._-]*:(?:[0-9]{1,2}(?:\.[0-9]+)*(?:-[a-z0-9.]+)?|latest))");
  if (RE2::FullMatch(value, image)) return true;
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

}  // namespace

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

bool is_phrase(std::string_view value) {
  const auto words = text::split(value, '-');
  constexpr std::size_t longest_particle = 3;
  const auto count = std::ranges::count_if(words, [](std::string_view word) { return word.size() > longest_particle; });
  return words.size() > 2 && count > 1 && (words[0].size() > longest_particle) && all_of(value, [](char c) { return is_lower(c) || c == '-'; });
}

namespace {

// Each word has a vowel, and soon the next. "tvnb" and "kqfszxe" are pieces of something random.
bool can_be_spoken(std::string_view word) {
  constexpr std::string_view vowels = "aeiouyAEIOUY";
  constexpr std::size_t most_consonants = 4;
  if (word == "http" || word == "https" || word == "html") return true;
  if (word.find_first_of(vowels) == word.npos) return false;
  for (std::size_t begin = 0; begin < word.size();) {
    const std::size_t end = std::min(word.find_first_of(vowels, begin), word.size());
    if (end - begin > most_consonants) return false;
    begin = end + 1;
  }
  return true;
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
      R"((?i)(?:0x)?[0-9a-f]{7,16}(?:\.[0-9])?|[0-9a-f]{24}|01[0-9a-hjkmnp-tv-z]{24}|(?:0x)?[0-9a-f]{40}|[0-9a-f]{7,40}\.\..*|[0-9a-f]{64}|(?:[a-z]+[-_])*[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}(?:[:-][0-9a-f]{1,12})?)"
      R"(|(?:srvtoolu|toolu|call|msg|ses|prt|req|resp|rs|fc|item|run|thread|step|gen|chatcmpl|cmpl|asst|file|evt)[_-].*)"
      R"(|[a-z]{2,10}_01[1-9a-z]{22}|arn:[a-z-]+:.*)"
      R"(|(?:user|cus|acct|org|team|proj|prod|price|sub)_[0-9a-z]{8,})"
      R"(|(?:[^\s@]+@)?sha[0-9]+[-:].*|[a-z]{2,8}_[0-9a-f]{8}|xn--.*|age1[0-9a-z]{58}|(?:ami|i|vol|snap|sg|subnet|vpc|eni|rtb|igw)-[0-9a-f]{8,17})"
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
  static const RE2 time(R"([0-9]{4}-?[0-9]{2}-?[0-9]{2}(?:[T ][0-9:.]+(?:Z|[+-][0-9:]+)?)?)");
  if (value.size() >= 10 && is_digit(value[0]) && RE2::FullMatch(value, time)) return false;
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

}  // namespace orvane::secrets

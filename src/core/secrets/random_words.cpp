#include "core/secrets/random_words.h"

#include <algorithm>
#include <re2/re2.h>

#include "base/text.h"
#include "core/secrets/base64_texts.h"
#include "core/secrets/characters.h"
#include "core/secrets/key_lines.h"
#include "core/secrets/values.h"
#include "core/secrets/names.h"

namespace orvane::secrets {
namespace {

struct Range {
  std::size_t begin, end;
};

bool ends_word(char c) {
  return (c >= 0 && c <= ' ') || std::string_view("\"'`\\(){}[]<>,;|\x7F").find(c) != std::string_view::npos;
}

// The longest secret that is one word: a session that stands in its cookie as a whole.
constexpr std::size_t longest_word = 8192;
// A line of JSON may hold a whole conversation: only what stands near tells of a word.
constexpr std::size_t near_before = 200, near_behind = 80;

bool speaks_of_secret(std::string_view text) {
  static const RE2 telling(
      R"((?i)passw|passphrase|passcode|(?:^|[^a-z])(?:pass|pw|pwd|pat|psk|creds)(?:[^a-z]|$)|secret|token)"
      R"(|(?:^|[^a-z])(?:log|sign)(?:ged|ed)?[ -]?in(?:[^a-z]|$)|auth(?:[^o]|ori[sz]|$)|credential|cookie|sess(?:ion|id)|jwt|bearer)"
      R"(|(?:api|access|private|signing|master|license|encryption)[ _-]?key|master\.key|senha|chave|zugangsdaten|credencia|kennwort|contrase|mot de passe|wachtwoord|hasło)"
      R"(|пароль|密码|密碼|パスワード|비밀번호|[ \t]--?(?:key|p|w)[ \t=])");
  re2::StringPiece found;
  for (std::size_t at = 0; telling.Match(text, at, text.size(), RE2::UNANCHORED, &found, 1);) {
    // A placeholder names its kind, and tells nothing of what stands beside it.
    const auto begin = static_cast<std::size_t>(found.data() - text.data());
    const std::size_t open = text.substr(0, begin + found.size()).rfind("[REDACTED:");
    if (open == text.npos || text.substr(open, begin - open).find(']') != text.npos) return true;
    at = begin + found.size();
  }
  return false;
}

// The line that the text ends in, or the next one above that says something.
std::string_view last_line(std::string_view text) {
  for (int i = 0; i < 4 && !text.empty(); ++i) {
    const std::size_t begin = text.rfind('\n') + 1;  // npos + 1 is 0
    const std::string_view line = text.substr(begin);
    if (line.find_first_not_of(" \t\r`>") != line.npos && !line.starts_with("```")) return line;
    text = text.substr(0, begin == 0 ? 0 : begin - 1);
  }
  return {};
}

// "My API key:", and the key below it. A user's name may stand between them.
bool is_announced(std::string_view above) {
  above.remove_prefix(above.size() - std::min<std::size_t>(above.size(), 300));
  std::string_view line = last_line(above);
  if (!line.empty() && line.size() < 40 && text::trim(line).find_first_of(" \t:=") == line.npos)
    line = last_line(above.substr(0, static_cast<std::size_t>(line.data() - above.data())));
  const std::size_t end = line.find_last_not_of(" \t\r:=*_`\"'");
  if (end == line.npos) return false;
  const std::string_view said = line.substr(0, end + 1);
  const std::size_t most = line.find(':', end) == line.npos ? 24 : 80;  // a colon announces what is below it
  return speaks_of_secret(said.substr(said.size() - std::min(said.size(), most)));
}

// "| User | Password |", and some rows below it.
bool is_in_table(std::string_view above) {
  above = above.substr(above.size() - std::min<std::size_t>(above.size(), 2000));
  std::string_view head;
  while (!above.empty()) {
    above.remove_suffix(above.ends_with('\n') ? 1 : 0);
    const std::size_t begin = above.rfind('\n') + 1;
    if (!above.substr(begin).starts_with('|')) break;
    head = above.substr(begin);
    above = above.substr(0, begin);
  }
  return speaks_of_secret(head);
}

// "cus_NffrFeUfNV2Hib", "0xC9AF...": services name customers and prices so, and tokens are longer or say what they are.
bool is_named_id(std::string_view word) {
  static const RE2 id("(?:0x)?(?:[0-9a-f]+|[0-9A-F]+)|[a-z]{2,10}_[0-9A-Za-z]{8,27}"), token("(?:[srp]k|key|api|live|test|pat|tok|token|secret|auth)_.*");
  return RE2::FullMatch(word, id) && !RE2::FullMatch(word, token);
}

// How many of the letters there belong to a sign that JSON writes so: "l\u00e4uft", "\nkD7q..."
std::size_t length_of_escape(std::string_view text, std::size_t place) {
  constexpr std::size_t length_of_code = 5;
  if (place == 0 || text[place - 1] != '\\') return 0;
  if (text[place] == 'u') return text.substr(place + 1, 4).find_first_not_of("0123456789abcdefABCDEF") == text.npos ? length_of_code : 0;
  return std::string_view("nrt").find(text[place]) != std::string_view::npos ? 1 : 0;
}

class Word {
 public:
  // The word around a run of letters and digits; nothing in front of `from` belongs to it.
  Word(std::string_view text, Range run, std::size_t from) : text_(text), begin_(run.begin), end_(run.end), run_(run) {
    while (begin_ > from && !ends_word(text[begin_ - 1]) && run.begin - begin_ < longest_word) --begin_;
    while (end_ < text.size() && !ends_word(text[end_]) && end_ - run.end < longest_word) ++end_;
  }

  std::size_t end() const { return end_; }

  // What of it is the secret: `--token=...`, `ana:...`, `a=...&b=...`
  Range secret() const {
    std::size_t begin = run_.begin, end = run_.end;
    while (begin > begin_ && std::string_view("=:&?%@").find(text_[begin - 1]) == std::string_view::npos) --begin;
    // "12→" of a line's number, "+" of a diff, "**" of Markdown.
    constexpr std::string_view arrow = "→";
    if (const std::size_t at = text_.substr(begin, run_.begin - begin).rfind(arrow); at != std::string_view::npos)
      begin += at + arrow.size();
    while (begin < run_.begin && kind_of(text_[begin]) == other && text_[begin] != '/') ++begin;
    while (end < end_ && text_[end] != '&') ++end;
    while (end > run_.end && std::string_view(".:!?*_-").find(text_[end - 1]) != std::string_view::npos) --end;
    return {begin, end};
  }

  bool may_be_secret() const {
    const std::string_view whole = text_.substr(begin_, end_ - begin_);
    const Range range = secret();
    const std::string_view part = text_.substr(range.begin, range.end - range.begin);
    return whole.size() < longest_word && whole.find("://") == whole.npos && whole.find("->") == whole.npos &&
           whole.find("::") == whole.npos && !names_something() && !is_path(whole) &&
           !is_wrapped() && !is_id(part) && !is_id(whole) && !consists_of_words(part);
  }

  // Whether it is one also where nothing tells of it. Pictures, checksums and programs are written in base64, too.
  bool is_token() const {
    constexpr std::size_t shortest = 24, shortest_run = 14;
    const Range range = secret();
    if (is_named_id(text_.substr(range.begin, range.end - range.begin))) return false;
    bool has[4] = {};
    for (std::size_t i = range.begin; i < range.end; ++i) {
      const Kind kind = kind_of(text_[i]);
      if (kind == other && text_[i] != '_' && text_[i] != '-') return false;
      has[kind] = true;
    }
    return range.end - range.begin >= shortest && run_.end - run_.begin >= shortest_run && has[small] && has[capital] && has[digit] &&
           find_base64_texts(text_.substr(range.begin, range.end - range.begin)).empty() &&
           (begin_ == range.begin || text_.substr(begin_, end_ - begin_).find('/') == std::string_view::npos);
  }

  // Only a bounded piece of the text is read for each word, as lines may be endless.
  bool is_told() const {
    if (is_called_id(secret().begin)) return false;
    const std::size_t near = begin_ - std::min(begin_, near_before);
    const std::size_t line_break = text_.substr(near, begin_ - near).rfind('\n');
    const std::size_t line = line_break == std::string_view::npos ? near : near + line_break + 1;
    const std::string_view behind = text_.substr(end_, near_behind);
    if (speaks_of_secret(text_.substr(line, run_.begin - line)) ||
        speaks_of_secret(behind.substr(0, behind.find('\n'))))
      return true;
    if (line == near && near > 0) return false;  // the line began long before
    return (begin_ - line < 20 && is_announced(text_.substr(0, line))) ||
           (text_[line] == '|' && is_in_table(text_.substr(0, line)));
  }

 private:
  // A function that is called, a variable that gets a value.
  bool names_something() const {
    const std::size_t next = text_.find_first_not_of(' ', end_);
    return next != std::string_view::npos && (text_[next] == '=' || (next == end_ && text_[next] == '('));
  }

  // "eventId": "...", <task-id>...</task-id>; whoever knows the id of a session may use it.
  bool is_called_id(std::size_t place) const {
    constexpr std::size_t longest = 40;
    const std::string_view before = text_.substr(place - std::min(place, longest), std::min(place, longest));
    static const RE2 id(R"re((?:^|[^A-Za-z])([A-Za-z_-]*(?:[a-z]I|[_-][iI]|\bi)d)\\*["']?[ \t]*[:=>][ \t]*\\*["']?$)re");
    re2::StringPiece name;
    return RE2::PartialMatch(before, id, &name) && !may_tell(name);
  }

  // Whether it is a line of a certificate, or one of many that are equally long, or the last of them.
  bool is_wrapped() const {
    constexpr std::size_t shortest = 24;
    const std::size_t length = end_ - begin_;
    if (length >= shortest && is_in_public_block(text_, begin_)) return true;
    const auto is_break = [&](std::size_t place) { return place >= text_.size() || text_[place] == '\n'; };
    if (!(begin_ == 0 || is_break(begin_ - 1)) || !is_break(end_)) return false;
    if (end_ < text_.size() && text_.size() > end_ + length + 1 && is_break(end_ + length + 1)) return true;
    for (const std::size_t above : {length, std::size_t{64}, std::size_t{70}, std::size_t{76}})
      if (length <= above && begin_ > above + 1 && is_break(begin_ - 2 - above) &&
          text_.substr(begin_ - 1 - above, above).find_first_of(" \n") == std::string_view::npos)
        return true;
    return false;
  }

  const std::string_view text_;
  std::size_t begin_, end_;
  const Range run_;
};

}  // namespace

void find_random_words(std::string_view text, std::vector<Found>& found) {
  constexpr std::size_t shortest = 8;
  std::size_t from = 0, taken = 0;
  while (from + shortest <= text.size()) {
    // Each run that is long enough and begins from here on has this character, or begins behind it.
    std::size_t end = from + shortest - 1;
    if (kind_of(text[end]) == other) {
      from = end + 1;
      continue;
    }
    std::size_t begin = end;
    while (begin > from && kind_of(text[begin - 1]) != other) --begin;
    while (end < text.size() && kind_of(text[end]) != other) ++end;
    const std::size_t escape = length_of_escape(text, begin);
    begin = std::min(begin + escape, end);
    if (end - begin < shortest || !looks_random(text.substr(begin, end - begin))) {
      from = end + 1;
      continue;
    }
    const Word word(text, {begin, end}, escape > 0 ? begin : taken);
    const Range secret = word.secret();
    const bool is_token = word.is_token();
    const bool is_secret = word.may_be_secret() && (is_token || word.is_told());
    if (is_secret) found.push_back({secret.begin, secret.end, is_token ? "token" : "password"});
    from = taken = is_secret ? secret.end : word.end();
    // A picture goes on for long.
    while (!is_secret && taken < text.size() && !ends_word(text[taken])) from = ++taken;
  }
}

}  // namespace orvane::secrets

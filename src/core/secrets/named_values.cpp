#include "core/secrets/named_values.h"

#include <algorithm>
#include <optional>
#include <re2/re2.h>

#include "base/text.h"
#include "core/secrets/characters.h"
#include "core/secrets/judges.h"
#include "core/secrets/values.h"
#include "core/secrets/names.h"

namespace orvane::secrets {
namespace {

bool is_in_name(char c) { return kind_of(c) != other || (c & 0x80) != 0 || c == '_' || c == '-' || c == '.'; }

// Whatever is longer is no name.
constexpr std::size_t longest_name = 80;

// The name that ends before `end`, with what closes it: a quote, a bracket, marks of Markdown.
std::string_view name_before(std::string_view text, std::size_t end) {
  const auto skip = [&](const char* characters, std::size_t most) {
    while (most-- > 0 && end > 0 && std::string_view(characters).find(text[end - 1]) != std::string_view::npos) --end;
  };
  skip(" \t", 8);
  skip("]", 1);
  skip("\"'`*\\", 12);
  std::size_t begin = end;
  while (begin > 0 && end - begin < longest_name && is_in_name(text[begin - 1])) --begin;
  // The last member of "self.credentials.domain" is what the value belongs to.
  const std::size_t dot = text.substr(begin, end - begin).rfind('.');
  if (dot != std::string_view::npos) begin += dot + 1;
  // Agents number the lines of files so: "12→PW=..."
  constexpr std::string_view arrow = "→";
  if (const std::size_t at = text.substr(begin, end - begin).rfind(arrow); at != std::string_view::npos)
    begin += at + arrow.size();
  return text.substr(begin, end - begin);
}

// "API key" and "seed phrase" are names of two words; "max token" is another thing than a token.
Telling told_by_name(std::string_view text, std::string_view name) {
  const auto begin = static_cast<std::size_t>(name.data() - text.data());
  const Telling alone = told_by(name);
  if (begin == 0 || text[begin - 1] != ' ') return alone;
  const std::string_view before = name_before(text, begin - 1);
  if (before.empty() || before.end() != name.begin() - 1) return alone;
  const std::string_view both(before.data(), before.size() + 1 + name.size());
  if (name == "key" || name == "keys" || name == "phrase" || name == "code") return told_by(both);
  return alone > Telling::faintly && told_by(both) == Telling::faintly ? Telling::faintly : alone;
}

// Amazon's services name what they keep, secrets too: "arn:aws:secretsmanager:eu-west-1:123456789012:secret:shop-Ca8JGt".
bool is_in_arn(std::string_view text, std::string_view name) {
  constexpr std::size_t longest = 100;
  std::string_view before = text.substr(0, static_cast<std::size_t>(name.data() - text.data()));
  before.remove_prefix(before.size() - std::min(before.size(), longest));
  return before.ends_with(':') && before.substr(before.find_last_of(" \t\r\n\"'`=") + 1).starts_with("arn:");  // npos + 1 is 0
}

// Most signs are passed over by this.
bool may_assign(std::string_view text, std::size_t place) {
  const std::string_view word = word_before(text, place, 0);
  if (may_tell(word)) return true;
  // A type may stand behind the name: "password: str = ..."
  auto before = static_cast<std::size_t>(word.data() - text.data());
  while (before > 0 && (is_blank(text[before - 1]) || text[before - 1] == '&')) --before;
  return text[place] == '=' && before > 0 && text[before - 1] == ':' && may_tell(word_before(text, before - 1, 0));
}

struct Assignment {
  std::string_view name;
  std::size_t value;  // where it may begin
  bool compares = false;
};

// What the sign at `place` assigns. `place` moves to its last character.
std::optional<Assignment> assignment_at(std::string_view text, std::size_t& place) {
  std::size_t begin = place;
  if (text[place] == ':' && place + 1 < text.size() && (text[place + 1] == ':' || text[place + 1] == '=')) {
    ++place;
    if (text[place] == ':') return std::nullopt;  // Password::hash
  }
  if (text[place] == '\x9A') {  // "：" of Chinese and Japanese texts
    if (place < 2 || text.substr(place - 2, 2) != "\xEF\xBC") return std::nullopt;
    begin -= 2;
  }
  bool compares = begin > 0 && text[begin - 1] == '!';
  if (compares) --begin;
  while (place + 1 < text.size() && text[place] == '=' && (text[place + 1] == '=' || text[place + 1] == '>')) {
    compares |= text[place + 1] == '=';
    ++place;
  }
  std::string_view name = name_before(text, begin);
  if (name.empty()) return std::nullopt;
  // "password: str = ...", "let token: &str = ..."
  if (text[place] == '=' && !compares) {
    std::size_t type = static_cast<std::size_t>(name.data() - text.data());
    while (type > 0 && (is_blank(text[type - 1]) || text[type - 1] == '&')) --type;
    // In "app.ini:7:pw=..." the place of a line stands there.
    if (type > 0 && text[type - 1] == ':')
      if (const std::string_view typed = name_before(text, type - 1); may_tell(typed)) name = typed;
  }
  return Assignment{name, place + 1, compares};
}

// What tells a secret stands at its beginning. Whatever is none is read again from the next sign on, so little of it
// may be looked at.
constexpr std::size_t longest_judged = 500;
constexpr std::size_t longest_value = 64 * 1024;

// In quotes, within a text that is itself quoted, or up to the next blank; no more than `most` bytes.
std::string_view value_at(std::string_view text, std::size_t place, std::size_t most) {
  static const RE2 value(
      R"([ \t]*(?:\*\*[ \t]*)?(?:\[[ \t]*)?(?:\\+"([^"\\\r\n]+)|\\+'([^'\\\r\n]+)|[bfru]?"((?:[^"\\\r\n]|\\.)+))"
      R"(|[bfru]?'((?:[^'\\\r\n]|\\.)+)|`([^`\r\n]+)`)"
      R"(|([^\s"'`\\(){}\[\],;<>&|]+(?:[({\[|<>][^\s"'`\\(){}\[\],;<>&|]+)*)))");
  re2::StringPiece groups[7];
  if (!value.Match(text, place, std::min(text.size(), place + most), RE2::ANCHOR_START, groups, 7)) return {};
  for (int i = 1; i < 7; ++i) {
    if (groups[i].empty()) continue;
    const auto begin = static_cast<std::size_t>(groups[i].data() - text.data());
    return text.substr(begin, end_of_password(text, begin, begin + groups[i].size()) - begin);
  }
  return {};
}

// ${NAME:?must be set}, ${NAME:+--option}
bool is_condition(std::string_view text, const Assignment& assignment) {
  const auto begin = static_cast<std::size_t>(assignment.name.data() - text.data());
  return begin > 0 && text[begin - 1] == '{' && assignment.value < text.size() &&
         (text[assignment.value] == '?' || text[assignment.value] == '+');
}

// "--password=SENHA" of a help text, in whatever language
bool is_placeholder(std::string_view value) {
  return !value.empty() && std::ranges::all_of(value, [](char c) { return kind_of(c) == capital || (c & 0x80) != 0 || c == '_'; });
}

// The next text in quotes, behind the quote and the comma that end the one before.
std::string_view next_of_list(std::string_view text, std::size_t place) {
  static const RE2 item(R"(["']?[ \t]*,\s*\\*["']([^"'\\\r\n]+))");
  re2::StringPiece groups[2];
  const std::size_t from = place - 1 + (text[place - 1] == '\\');
  if (!item.Match(text, from, std::min(text.size(), from + longest_judged), RE2::ANCHOR_START, groups, 2)) return {};
  return {groups[1].data(), groups[1].size()};
}

// "Password: " is all that the text in quotes says.
bool ends_quote(std::string_view text, const Assignment& assignment) {
  const auto begin = static_cast<std::size_t>(assignment.name.data() - text.data());
  const std::size_t end = begin + assignment.name.size();
  const std::size_t next = text.find_first_not_of(" \t", assignment.value);
  return begin > 0 && next != text.npos && (text[next] == '"' || text[next] == '\'') && text[begin - 1] == text[next] &&
         text[end] != text[next];
}

// The whole next line, without what stands around it. Empty when the line of the name says more.
std::string_view next_line(std::string_view text, std::size_t place) {
  static const RE2 line(R"([ \t]*(?:[|>][-+]?[ \t]*)?\r?\n[ \t]*([^\s:=]{6,200})[ \t]*(?:\r?\n|$))");
  re2::StringPiece groups[2];
  if (!line.Match(text, place, std::min(text.size(), place + 400), RE2::ANCHOR_START, groups, 2)) return {};
  return {groups[1].data(), groups[1].size()};
}

// "password: lila wolken", where the line above or below is a setting, too. Elsewhere it may begin a sentence.
std::string_view phrase_among_settings(std::string_view text, std::string_view name, std::string_view value) {
  static const RE2 setting(
      R"((?i)[ \t+-]*(?:\w+[._-])?(?:user|username|login|email|host|hostname|server|port|database|db|url|ssid)[ \t]*[:=][ \t]*\S+[ \t\r]*)");
  constexpr std::size_t longest_indent = 40, longest_line = 100;
  const auto begin = static_cast<std::size_t>(value.data() - text.data());
  const std::string_view rest = text.substr(begin, longest_line);
  const std::string_view phrase = text::trim(rest.substr(0, rest.find_first_of("\r\n\"'#")));
  if (phrase.size() == value.size() || !is_phrase_of_words({}, phrase, {})) return {};

  const std::string_view before = text.substr(0, static_cast<std::size_t>(name.data() - text.data()));
  const std::size_t line = before.substr(before.size() - std::min(before.size(), longest_indent)).rfind('\n');
  std::string_view above, below;
  if (line != before.npos) {
    above = before.substr(0, before.size() - std::min(before.size(), longest_indent) + line);
    above.remove_prefix(above.size() - std::min(above.size(), longest_line));
    above = above.substr(above.rfind('\n') + 1);  // npos + 1 is 0
  }
  if (const std::size_t next = rest.find('\n'); next != rest.npos) {
    below = text.substr(begin + next + 1, longest_line);
    below = below.substr(0, below.find('\n'));
  }
  return RE2::FullMatch(above, setting) || RE2::FullMatch(below, setting) ? phrase : std::string_view{};
}

bool looks_made_up(std::string_view word) {
  const auto has = [&](char from, char to) {
    return std::ranges::any_of(word, [&](char c) { return c >= from && c <= to; });
  };
  return can_be_secret(word) && has('0', '9') && (has('a', 'z') || has('A', 'Z'));
}

}  // namespace

void find_named_values(std::string_view text, std::vector<Found>& found) {
  const auto add = [&](std::string_view value, Telling telling) {
    const auto begin = static_cast<std::size_t>(value.data() - text.data());
    found.push_back({begin, begin + value.size(), telling == Telling::password ? "password" : "token"});
  };
  NextOf<'=', ':', '\x9A'> signs(text);
  for (std::size_t place = signs.find(0); place != text.npos; place = signs.find(place + 1)) {
    if (!may_assign(text, place)) continue;
    const auto assignment = assignment_at(text, place);
    if (!assignment) continue;
    const Telling telling = told_by_name(text, assignment->name);
    if (telling == Telling::nothing || is_in_arn(text, assignment->name)) continue;

    if (ends_quote(text, *assignment) || is_condition(text, *assignment)) continue;
    std::string_view value = value_at(text, assignment->value, longest_judged);
    if (assignment->name.starts_with("--") && is_placeholder(value)) continue;
    if (value.empty()) {
      if (telling == Telling::faintly) continue;
      if (const std::string_view line = next_line(text, assignment->value); looks_made_up(line)) add(line, telling);
      continue;
    }
    const auto name_begin = static_cast<std::size_t>(assignment->name.data() - text.data());
    const auto begin = static_cast<std::size_t>(value.data() - text.data());
    const std::string_view before = text.substr(name_begin, begin - name_begin);
    const bool is_quoted = before.ends_with('"') || before.ends_with('\'') || before.ends_with('`');
    // typeof config.credentials === "function"
    if (assignment->compares && (!is_quoted || std::ranges::all_of(value, [](char c) { return kind_of(c) == small; }))) continue;
    const auto judge = telling == Telling::password ? tells_password : telling == Telling::a_key ? tells_token : tells_random;
    if (telling == Telling::password && !is_quoted && begin + value.size() < text.size() && text[begin + value.size()] == ' ')
      if (const std::string_view phrase = phrase_among_settings(text, assignment->name, value); !phrase.empty()) {
        add(phrase, telling);
        continue;
      }
    // "**Password:** `...`", but also "**Password:** hashed"
    if (before.find("**", assignment->name.size()) != before.npos && !looks_made_up(value)) continue;
    if (!judge(before, value, text.substr(begin + value.size()))) continue;
    if (value.end() == text.substr(0, assignment->value + longest_judged).end())
      value = value_at(text, assignment->value, longest_value);
    add(value, telling);
    place = std::max(place, begin + value.size() - 1);
    if (before.find('[', assignment->name.size()) == before.npos) continue;
    // passwords: ["...", "..."]
    while (place + 2 < text.size()) {
      value = next_of_list(text, place + 2);
      if (value.empty() || !judge(before, value, {})) break;
      add(value, telling);
      place = static_cast<std::size_t>(value.end() - text.data()) - 1;
    }
  }
}

void find_values_of_kubernetes(std::string_view text, std::vector<Found>& found) {
  if (text.find("Secret") == text.npos) return;
  static const RE2 kind(R"(\bkind\\*"?:[ \t]*\\*"?Secret(?:List)?\b)");
  if (!RE2::PartialMatch(text, kind)) return;
  static const RE2 data(R"((?:^|[\s"{,])(?:data|stringData)\\*"?:[ \t]*(?:\{|\r?\n))");
  // Some were taken out before, by their names.
  static const RE2 member(R"([\s,{]*(?:\\*"?\[REDACTED:[a-z0-9_]+\]\\*"?[\s,{]*)*\\*"?[\w.-]+\\*"?:[ \t]*\\*["']?([A-Za-z0-9+/=_-]+)\\*["']?)");
  re2::StringPiece rest(text);
  while (RE2::FindAndConsume(&rest, data)) {
    re2::StringPiece value;
    while (RE2::Consume(&rest, member, &value)) {
      const auto begin = static_cast<std::size_t>(value.data() - text.data());
      found.push_back({begin, begin + value.size()});
    }
  }
}

}  // namespace orvane::secrets

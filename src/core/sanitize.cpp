#include "core/sanitize.h"

#include <algorithm>
#include <fmt/format.h>
#include <numeric>
#include <optional>
#include <ranges>
#include <re2/re2.h>
#include <re2/set.h>
#include <span>

#include "base/json.h"
#include "base/log.h"
#include "base/text.h"
#include "core/conversation.h"
#include "core/reading.h"
#include "core/secrets/base64_texts.h"
#include "core/secrets/judges.h"
#include "core/secrets/known_secrets.h"
#include "core/secrets/named_values.h"
#include "core/secrets/random_words.h"
#include "core/secrets/patterns.h"
#include "core/secrets/score.h"
#include "core/secrets/telling_lines.h"
#include "core/secrets/values.h"

namespace orvane {
namespace {

using secrets::SecretPattern;

constexpr log::Target log_sanitize{"orvane_core::sanitize"};

class BuiltInPatterns {
 public:
  static const BuiltInPatterns& instance() {
    static const BuiltInPatterns patterns;
    return patterns;
  }

  const std::span<const SecretPattern> tokens = secrets::token_patterns();
  const std::span<const SecretPattern> settings = secrets::setting_patterns();
  const std::span<const SecretPattern> values = secrets::value_patterns();

  // Adds those that may match somewhere in the text. One pass for each table tells, and mostly there are none.
  void add_matching(std::string_view text, std::vector<const SecretPattern*>& found) const {
    token_screen_.add_matching(text, found);
    setting_screen_.add_matching(secrets::lines_with_settings(text), found);
    for (const Screen& screen : value_screens_) screen.add_matching(text, found);
  }

 private:
  // The automaton of all together would have many times the states of four, and no room for them.
  class Screen {
   public:
    explicit Screen(std::span<const SecretPattern> patterns) : all_(RE2::Quiet, RE2::UNANCHORED) {
      bool compiles = true;
      for (const SecretPattern& pattern : patterns) {
        if (pattern.sign().empty()) {
          unscreened_.push_back(&pattern);
        } else {
          screened_.push_back(&pattern);
          compiles &= all_.Add(pattern.sign(), nullptr) >= 0;
        }
      }
      if (!compiles || !all_.Compile()) throw std::logic_error("built-in patterns compile");
    }

    void add_matching(std::string_view text, std::vector<const SecretPattern*>& found) const {
      std::ranges::copy(unscreened_, std::back_inserter(found));
      std::vector<int> rows;
      RE2::Set::ErrorInfo error;
      if (all_.Match(text, &rows, &error)) {
        for (const int row : rows) found.push_back(screened_[static_cast<std::size_t>(row)]);
      } else if (error.kind != RE2::Set::kNoError) {
        // It ran out of memory: nothing is ruled out.
        std::ranges::copy(screened_, std::back_inserter(found));
      }
    }

   private:
    std::vector<const SecretPattern*> unscreened_, screened_;
    RE2::Set all_;
  };

  const std::size_t half_ = values.size() / 2;
  const Screen token_screen_{tokens}, setting_screen_{settings};
  const Screen value_screens_[2] = {Screen(values.first(half_)), Screen(values.subspan(half_))};
};

// --- Matches -------------------------------------------------------------------------------------

bool is_json(std::string_view line) {
  try {
    json::parse(line);
    return true;
  } catch (const json::ParseError&) {
    return false;
  }
}

struct Match {
  std::size_t begin;
  std::size_t end;
  const SecretPattern* pattern;
  std::string_view label;
};
using Matches = std::vector<Match>;

// Makes one of those that overlap, named by the pattern that stands highest in its table.
Matches merge(Matches matches) {
  std::ranges::sort(matches, {}, &Match::begin);
  Matches merged;
  for (const Match& match : matches) {
    if (merged.empty() || match.begin >= merged.back().end) {
      merged.push_back(match);
    } else {
      merged.back().end = std::max(merged.back().end, match.end);
      if (match.pattern < merged.back().pattern) {
        merged.back().pattern = match.pattern;
        merged.back().label = match.label;
      }
    }
  }
  return merged;
}

Matches in_source(const Reading& reading, Matches matches) {
  for (Match& match : matches) {
    match.begin = reading.place_in_source(match.begin);
    match.end = reading.place_in_source(match.end);
  }
  return matches;
}

// In a line of JSON, a secret was found up to `from`, and a match in the written text went on to
// `to`. Returns how far that still belongs to the secret: to the end of the string or of the line
// in it, and into the next line if that is the string's last and begins nothing new.
std::size_t end_of_value(std::string_view text, std::size_t from, std::size_t to) {
  static const RE2 line(R"((?:[^"\\]|\\[^"nr])*)");
  static const RE2 line_break(R"((?:\\r)?\\n|\\r)");
  static const RE2 new_setting(R"(#|(?:export )?[A-Za-z._-][A-Za-z0-9._-]*[ \t]*[=:][^"=\\])");
  const auto position = [&](const re2::StringPiece& rest) {
    return static_cast<std::size_t>(rest.data() - text.data());
  };

  re2::StringPiece rest = text.substr(from, to - from);
  RE2::Consume(&rest, line);
  const std::size_t end = position(rest);
  rest = text.substr(end);
  if (end == to || !RE2::Consume(&rest, line_break) || RE2::Consume(&rest, new_setting)) return end;
  const std::size_t next_line = position(rest);
  RE2::Consume(&rest, line);
  const std::size_t next_end = position(rest);
  if (next_end == next_line || RE2::Consume(&rest, line_break)) return end;
  return std::min(next_end, to);
}

// Whatever is longer is no name of anything: it is a secret if it is one unbroken word, as cookies are, and else a text.
// The bound keeps the search linear, as it goes on within what was no secret.
constexpr std::size_t longest_judged = 400;

// Whoever takes too much for a secret loses a line at worst, and no page. Only private keys have several lines, and what
// people's own patterns say.
bool may_have_lines(const SecretPattern& pattern) {
  return pattern.label() == "private_key" || pattern.label() == "custom";
}

// Whether it is a placeholder, or a piece of one: what was cleaned before stays as it is.
bool is_placeholder(std::string_view text, std::size_t begin, std::size_t end) {
  constexpr std::string_view opening = "[REDACTED:";
  constexpr std::size_t longest = 40;
  const std::size_t from = begin - std::min(begin, longest);
  const std::size_t open = text.substr(from, begin + 1 - from).rfind('[');
  if (open == text.npos || !text.substr(from + open).starts_with(opening)) return false;
  const std::size_t close = text.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789_", from + open + opening.size());
  return close != text.npos && text[close] == ']' && end <= close + 1;
}

// Where the pattern matches in this very text. A match never takes a part of an escape.
Matches search(const SecretPattern& pattern, std::string_view text,
               const std::vector<std::string>& allowlist) {
  const auto may_stay = [&](std::string secret) {
    std::erase(secret, Reading::hidden);
    return pattern.label() != "private_key" &&
           std::ranges::any_of(allowlist, [&](const std::string& entry) {
             return secret.find(entry) != secret.npos;
           });
  };
  const auto place = [&](const char* byte) { return static_cast<std::size_t>(byte - text.data()); };

  // Patterns for values are wrong now and then.
  const auto is_doubtful = [&](std::size_t begin, std::size_t end) {
    const bool has_name = pattern.label() == "env_secret" || pattern.label() == "auth_header";
    if (!has_name && pattern.label() != "password" && pattern.label() != "token") return false;
    if (pattern.judge() == secrets::tells_option || text.substr(begin, end - begin).find("[REDACTED:") != text.npos) return false;
    if (has_name) begin = std::min(text.find_first_not_of("=:> \t\\\"'", text.find_first_of("=:", begin)), end);
    return secrets::is_doubtful(text, begin, end);
  };
  Matches matches;
  const auto add = [&](std::size_t begin, std::size_t end, std::string_view label) {
    if (!may_have_lines(pattern)) end = begin + std::min(end - begin, text.substr(begin, end - begin).find_first_of("\r\n"));
    if (is_placeholder(text, begin, end)) return;
    matches.push_back({is_escaped(text, begin) ? begin - 1 : begin, end_of_escape(text, end), &pattern, label});
  };
  if (pattern.finder()) {
    std::vector<secrets::Found> all;
    pattern.finder()(text, all);
    for (const secrets::Found& found : all)
      if (!may_stay(std::string(text.substr(found.begin, found.end - found.begin))) &&
          !((pattern.finder() == secrets::find_named_values || pattern.finder() == secrets::find_random_words) && is_doubtful(found.begin, found.end)))
        add(found.begin, found.end, found.label.empty() ? pattern.label() : found.label);
    return matches;
  }

  const RE2& expression = pattern.compiled();
  constexpr int most_groups = 5;
  const int groups = std::min(expression.NumberOfCapturingGroups(), most_groups);
  re2::StringPiece found[1 + most_groups];
  std::size_t at = 0;
  while (at < text.size() &&
         expression.Match(text, at, text.size(), RE2::UNANCHORED, found, groups + 1)) {
    const re2::StringPiece* taking_part = std::find_if(
        found + 1, found + 1 + groups, [](const re2::StringPiece& group) { return !group.empty(); });
    re2::StringPiece secret = taking_part == found + 1 + groups ? found[0] : *taking_part;
    if (pattern.judge() && pattern.label() == "password" && !secret.empty()) {
      const std::size_t begin = place(secret.begin());
      secret = text.substr(begin, secrets::end_of_password(text, begin, place(secret.end())) - begin);
    }
    const std::size_t next = at + 1;
    at = std::max({next, place(found[0].end()), place(secret.end())});
    if (const std::size_t line = std::string_view(secret).find_first_of("\r\n"); line != std::string_view::npos && !may_have_lines(pattern)) {
      secret = secret.substr(0, line);
      at = std::max(next, place(secret.end()));
    }
    if (secret.empty() || may_stay(std::string(secret))) continue;
    if (pattern.judge()) {
      const std::size_t from = place(found[0].begin()), begin = place(secret.begin()), end = place(secret.end());
      const bool is_secret = secret.size() > longest_judged ? std::string_view(secret).find_first_of(" \t") == std::string_view::npos
                                                            : pattern.judge()(text.substr(from, begin - from), secret, text.substr(end));
      if (!is_secret) {
        // What it was taken for may hold the next one.
        const std::size_t value = begin > from ? begin : text.find_first_of("=:", from) + 1;
        at = std::clamp(value, next, at);
        continue;
      }
    }
    if (pattern.judge() && is_doubtful(place(secret.begin()), place(secret.end()))) continue;
    add(place(secret.begin()), place(secret.end()), pattern.label());
  }
  return matches;
}

// Joins the matches in a text as it is written with those behind its JSON escapes. The former may
// run over "\n" into what follows; in a line of JSON the latter know better where a secret ends.
Matches join(std::string_view text, Matches written, Matches decoded) {
  const Matches known = merge(std::move(decoded));
  Matches result = known;
  std::ranges::sort(written, {}, &Match::begin);
  std::size_t next_line = 0;
  bool in_json = false;
  for (const Match& match : written) {
    auto inner = std::ranges::upper_bound(known, match.begin, {}, &Match::end);
    if (inner == known.end() || inner->begin >= match.end) {
      result.push_back(match);
      continue;
    }
    if (match.begin >= next_line) {
      const std::size_t line = text.substr(0, match.begin).rfind('\n') + 1;  // npos + 1 is 0
      next_line = std::min(text.find('\n', match.begin), text.size()) + 1;
      in_json = is_json(text.substr(line, next_line - 1 - line));
    }
    if (!in_json) {
      result.push_back(match);
      continue;
    }
    for (; inner != known.end() && inner->end < match.end; ++inner)
      result.push_back({inner->begin, end_of_value(text, inner->end, match.end), match.pattern, match.label});
  }
  return result;
}

// A text with all the ways to read it in which a secret may show.
class SearchedText {
 public:
  explicit SearchedText(std::string_view text) : SearchedText(text, {}) {
    for (const Level& level : levels_) {
      BuiltInPatterns::instance().add_matching(level.written.text(), candidates_);
      if (level.joined) BuiltInPatterns::instance().add_matching(level.joined->text(), candidates_);
    }
  }

  // The same text with placeholders. Where a pattern matched nowhere, it only can now if it knows those.
  SearchedText after_replacing(std::string_view text) const {
    std::vector<const SecretPattern*> candidates = candidates_;
    for (const SecretPattern& pattern : BuiltInPatterns::instance().settings)
      if (pattern.expression().find("REDACTED") != std::string::npos) candidates.push_back(&pattern);
    return SearchedText(text, std::move(candidates));
  }

  // The same text again, cleaned as a whole.
  SearchedText again(std::string_view text) const {
    SearchedText next = after_replacing(text);
    for (const SecretPattern& pattern : BuiltInPatterns::instance().values)
      if (pattern.expression().find("REDACTED") != std::string::npos) next.candidates_.push_back(&pattern);
    return next;
  }

  bool has_hidden_bytes() const { return levels_.front().joined.has_value(); }

  // Whether it is worth looking for a built-in pattern.
  bool may_hold(const SecretPattern& pattern) const {
    return std::ranges::find(candidates_, &pattern) != candidates_.end();
  }

  Matches find(const SecretPattern& pattern, const std::vector<std::string>& allowlist) const {
    Matches found;
    for (const Level& level : std::views::reverse(levels_)) {
      const Reading& written = level.written;
      Matches matches = search(pattern, written.text(), allowlist);
      if (level.joined) {
        const Reading& joined = *level.joined;
        std::ranges::copy(in_source(joined, search(pattern, joined.text(), allowlist)),
                          std::back_inserter(matches));
      }
      found = in_source(written, join(written.text(), std::move(matches), std::move(found)));
    }
    return found;
  }

 private:
  struct Level {
    std::optional<Reading> joined;
    Reading written;
  };

  SearchedText(std::string_view text, std::vector<const SecretPattern*> candidates)
      : candidates_(std::move(candidates)) {
    // A transcript holds the output of tools, that holds JSON, that holds texts. The bound is there
    // for texts made to be decoded for ever.
    constexpr std::size_t most_levels = 8;
    std::optional<Reading> next(text);
    while (next && levels_.size() < most_levels) {
      levels_.push_back({next->joined(), std::move(*next)});
      next = levels_.back().written.decoded();
    }
  }

  std::vector<Level> levels_;  // each the decoded form of the one before
  std::vector<const SecretPattern*> candidates_;
};

std::string with_placeholders(std::string_view text, Matches matches) {
  std::string result;
  std::size_t copied = 0;
  for (const Match& match : merge(std::move(matches))) {
    log_sanitize.debug("sanitize: redacted match", {{"label", match.label}});
    result += text.substr(copied, match.begin - copied);
    result += fmt::format("[REDACTED:{}]", match.label);
    copied = match.end;
  }
  result += text.substr(copied);
  return result;
}

// `lines` tells how many lines each one of `text` stands for. Those of a match become one.
void join_lines(std::vector<std::size_t>& lines, std::string_view text, const Matches& matches) {
  const Matches merged = merge(matches);
  auto match = merged.begin();
  std::vector<std::size_t> joined = {lines.front()};
  std::size_t line = 0;
  for (std::size_t at = text.find('\n'); at != text.npos; at = text.find('\n', at + 1)) {
    while (match != merged.end() && match->end <= at) ++match;
    ++line;
    if (match != merged.end() && match->begin <= at)
      joined.back() += lines[line];
    else
      joined.push_back(lines[line]);
  }
  lines = std::move(joined);
}

// One pass. `known` has what was found before, and gets the rest. `lines` may be null; see Sanitizer. `last` goes from one pass over a text to the next: looking for the
// signs of all patterns takes as long as all else.
std::string clean_once(std::string_view text, secrets::KnownSecrets& known, std::optional<SearchedText>& last,
                       std::vector<std::size_t>* lines,
                       std::span<const std::shared_ptr<const SecretPattern>> extra_patterns,
                       const std::vector<std::string>& allowlist) {
  std::string result(text);
  if (lines) lines->assign(1 + static_cast<std::size_t>(std::ranges::count(text, '\n')), 1);
  SearchedText searched = last ? last->again(result) : SearchedText(result);
  Matches matches;
  const auto look_for = [&](const SecretPattern& pattern) {
    std::ranges::copy(searched.find(pattern, allowlist), std::back_inserter(matches));
  };
  const auto replace = [&] {
    if (matches.empty()) return;
    if (lines) join_lines(*lines, result, matches);
    for (const Match& match : matches)
      known.add(result, {match.begin, match.end, match.label}, *match.pattern);
    result = with_placeholders(result, std::exchange(matches, {}));
    searched = searched.after_replacing(result);
  };

  const auto replace_all = [&](std::span<const SecretPattern> patterns) {
    for (const SecretPattern& pattern : patterns)
      if (searched.may_hold(pattern)) look_for(pattern);
    replace();
  };

  replace_all(BuiltInPatterns::instance().tokens);
  for (const SecretPattern& pattern : BuiltInPatterns::instance().settings) {
    if (searched.may_hold(pattern)) look_for(pattern);
    replace();
  }
  const auto look_into = [&](const secrets::HiddenText& hidden, std::string_view label) {
    std::optional<SearchedText> none;
    if (clean_once(hidden.decoded, known, none, nullptr, extra_patterns, allowlist) != hidden.decoded)
      matches.push_back({hidden.begin, hidden.end, &BuiltInPatterns::instance().values.front(), label});
  };
  for (const secrets::HiddenText& hidden : secrets::find_base64_texts(result)) look_into(hidden, "base64");
  for (const secrets::HiddenText& hidden : secrets::find_percent_texts(result))
    if (!secrets::lines_with_settings(hidden.decoded).empty()) look_into(hidden, "password");
  replace_all(BuiltInPatterns::instance().values);
  for (const secrets::Found& found : known.find(result))
    matches.push_back({found.begin, found.end, &BuiltInPatterns::instance().values.front(), "password"});
  replace();
  for (const auto& pattern : extra_patterns) {
    look_for(*pattern);
    replace();
  }
  const bool has_hidden_bytes = searched.has_hidden_bytes();
  last = std::move(searched);
  return has_hidden_bytes ? without_controls(std::move(result)) : result;
}

}  // namespace

Sanitizer::Sanitizer(const std::vector<std::string>& extra_patterns,
                     std::vector<std::string> allowlist)
    : allowlist_(std::move(allowlist)) {
  std::erase_if(allowlist_, text::is_blank);  // every text contains an empty one
  for (const std::string& expression : extra_patterns) {
    if (const RE2 check(expression, RE2::Quiet); !check.ok())
      throw PatternError(fmt::format("invalid pattern `{}`: {}", expression, check.error()));
    // All of the match is secret, whatever groups people use.
    extra_patterns_.push_back(std::make_shared<SecretPattern>("custom", "(" + expression + ")"));
  }
}

std::string Sanitizer::clean(std::string_view text, std::vector<std::size_t>* lines) const {
  std::optional<SearchedText> last;
  secrets::KnownSecrets own;
  secrets::KnownSecrets* const shared = Conversation::known_here();
  secrets::KnownSecrets& known = shared ? *shared : own;
  std::string result = clean_once(text, known, last, lines, extra_patterns_, allowlist_);
  if (result == text) return result;
  // Where something was taken out, its neighbours may look different now. Whoever cleans the text again is to find
  // nothing more.
  constexpr int most_rounds = 4;
  for (int round = 1; round < most_rounds; ++round) {
    std::vector<std::size_t> joined;
    std::string again = clean_once(result, known, last, lines ? &joined : nullptr, extra_patterns_, allowlist_);
    if (again == result) break;
    result = std::move(again);
    if (!lines) continue;
    auto next = lines->begin();
    for (std::size_t& count : joined) {
      const auto end = next + static_cast<std::ptrdiff_t>(count);
      count = std::accumulate(next, end, std::size_t{0});
      next = end;
    }
    *lines = std::move(joined);
  }
  return result;
}

std::string Sanitizer::clean_beginning(std::string_view text, std::size_t bytes) const {
  constexpr std::size_t more = 64 * 1024;
  // Only of the built-in kinds do we know that they are shorter than that.
  if (!extra_patterns_.empty() || text.size() <= bytes + more) return clean(text);
  std::string cleaned = clean(text::first_bytes(text, bytes + more));
  // Half a secret may stand at the end. Where placeholders took the place of long ones, it comes nearer.
  return cleaned.size() > bytes + more / 2 ? cleaned : clean(text);
}

void Sanitizer::clean_texts(json::Value& value) const {
  if (json::Object* object = value.if_object()) {
    for (auto& member : *object) {
      clean_texts(member.value());
      // Its name may tell a secret that nothing else gives away.
      const json::String* text = member.value().if_string();
      if (!text || text->empty() || text->size() > longest_judged) continue;
      const std::string line = json::write(json::Object{{member.key(), *text}});
      if (clean(line) != line && clean(*text) == *text && text->find("[REDACTED:") == text->npos)
        member.value() = "[REDACTED:secret]";
    }
  } else if (json::Array* array = value.if_array()) {
    for (json::Value& item : *array) clean_texts(item);
  } else if (value.is_string()) {
    value = json::Value(clean(value.get_string()));
  }
}

bool is_placeholder_secret(std::string_view secret) {
  // Every hook event asks this once, and making an expression takes longer than all else it does.
  std::string word = text::ascii_lower(text::trim(secret));
  std::ranges::replace(word, '-', '_');
  const std::string_view whole = word;
  const auto contains = [&](std::string_view part) { return whole.find(part) != whole.npos; };
  const auto begins = [&](std::string_view part) { return whole.starts_with(part); };
  return word == "changeme" || word == "change_me" || word == "placeholder" || begins("replace_with_") ||
         begins("insert_your_") || begins("your_token") || begins("your_secret") ||
         whole.ends_with("replace_me") ||
         (whole.ends_with("_here") && (contains("token") || contains("secret")));
}

std::string redact_config_echo(std::string_view configuration) {
  static const RE2 assignment = [] {
    const std::string name =
        "(?:(?:api|access|secret|private)[_-]?key|passw(?:or)?d|secret|token|authorization)\\b";
    const std::string quote = R"((?:\\*["'])?)";
    const std::string blanks = R"([\t\p{Z}]*)";
    const std::string key = name + quote + blanks + "(?:=" + blanks + "|:" + blanks + quote + ")";
    // An option may stand in a list of arguments: "--auth-token", "..."
    const std::string option = R"(--[\w-]*)" + name + "(?:" + quote + R"(,\s*|[\t\p{Z}]+))" + quote;
    // A header says "Bearer"; the "bearer token" of a message is no secret, nor is "<token>" in advice.
    return "(?im)(" + key + "|" + option + R"(|\b(?-i:Bearer)[\t\p{Z}]+)[^\s<].*$)";
  }();
  static const RE2 user_in_url(R"(([A-Za-z][A-Za-z0-9+.-]*://)[^/\s"]+@)");
  std::string result = text::to_valid_utf8(configuration);  // a match ends at any other byte
  RE2::GlobalReplace(&result, assignment, R"(\1[REDACTED])");
  RE2::GlobalReplace(&result, user_in_url, R"(\1[REDACTED]@)");
  return result;
}

}  // namespace orvane

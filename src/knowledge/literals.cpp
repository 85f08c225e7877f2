/*
 * Picks out of a text the words that must be kept exactly as written. literals_in runs one pattern
 * after another over the whole text and gathers the matches in a Found, which drops repeats and
 * words of unfit length and says when there are enough. The order of the patterns is therefore
 * their rank: once the limit is reached, later ones find no place.
 */
#include "knowledge/literals.h"

#include <functional>
#include <re2/re2.h>
#include <unordered_set>

#include "base/text.h"

namespace orvane::knowledge {
namespace {

constexpr std::size_t shortest = 2, longest = 128;  // in bytes

// Matches from the mark to the end of its line, so "TypeError: x is null" comes with its message.
// The Unicode line and paragraph separators end a line, too.
const RE2& error_line() {
  static const RE2 pattern(
      R"re(((?:\berror(?:\[E\d{2,4}\])?: |\bERROR: |\bERRO: |\bErro: |\bERR! |\b\w*(?:Error|Exception): )re"
      R"re(|\bpanicked at |\bFAILED\b|\bfatal: |\bFATAL: |Traceback \(most recent call last\)))re"
      R"re([^\n\r\x{2028}\x{2029}]*))re");
  return pattern;
}

// Names of files have letters of all languages, which RE2's \b does not know: a run of them is
// taken from its beginning on.
const std::vector<const RE2*>& others() {
  // Like the other patterns, these have exactly one capturing group, which literals_in reads as
  // the literal.
  static const RE2 address(R"re((https?://[^\s<>()\[\]"'`]+))re");
  static const RE2 path(R"re((/?(?:[\pL\pM\pN_.-]+/)+[\pL\pM\pN_.-]+\.[A-Za-z0-9]+\b))re");
  static const RE2 file(
      R"re(([\pL\pM\pN_.-]+\.(?:rs|md|toml|sql|json|ya?ml|sh|py|js|ts|tsx|jsx|rb|go|c|h|cc|cpp|hpp|txt)re"
      R"re(|lock|cfg|ini|env|xml|html|css|proto)\b))re");
  static const RE2 error_code(R"re((\bE\d{2,4}\b))re");
  static const RE2 http_status(R"re((\bHTTP\s?\d{3}\b))re");
  static const RE2 version(
      R"re((\b\d{1,3}(?:\.\d{1,3}){3}\b|\bv?\d+\.\d+\.\d+(?:[-+][0-9A-Za-z.-]+)?\b))re");
  static const RE2 constant(R"re((\b[A-Z][A-Z0-9]*(?:_[A-Z0-9]+)+\b))re");
  static const std::vector<const RE2*> all = {&address,     &path,    &file,    &error_code,
                                              &http_status, &version, &constant};
  return all;
}

// "`make check`", "max_retries", "retryCount"
const RE2& inline_code() {
  static const RE2 pattern(R"re(`([^`\n]{1,120})`)re");
  return pattern;
}
const RE2& identifier() {
  // Asks for an underscore or a capital inside the word, so that ordinary words don't match.
  static const RE2 pattern(
      R"re((\b(?:[a-z][a-z0-9]*_[a-z0-9_]+|[a-z][a-z0-9]*[A-Z][A-Za-z0-9]*)\b))re");
  return pattern;
}

// Strips the ends alone: "(guia.md)," becomes "guia.md" with its inner dot. Nothing but
// punctuation gives an empty word, which Found::add drops as too short.
std::string_view without_punctuation(std::string_view word) {
  constexpr std::string_view punctuation = "\"'`(),.:;<>";
  const std::size_t first = word.find_first_not_of(punctuation);
  return first == word.npos ? ""
                            : word.substr(first, word.find_last_not_of(punctuation) + 1 - first);
}

class Found {
 public:
  explicit Found(std::size_t most) : most_(most) {}
  bool is_full() const { return list_.size() >= most_; }
  void add(std::string_view word) {
    if (word.size() < shortest || word.size() > longest) return;
    // The set has copies of its own, and a repeat takes up none of the `most` places.
    if (known_.emplace(word).second) list_.emplace_back(word);
  }
  // Empties the list, so it comes last.
  std::vector<std::string> take() { return std::move(list_); }

 private:
  const std::size_t most_;
  std::vector<std::string> list_;
  std::unordered_set<std::string> known_;
};

}  // namespace

std::vector<std::string> literals_in(std::string_view text, std::size_t most, LiteralsOf source) {
  Found found(most);
  const auto add_all = [&](const RE2& pattern, auto&& form) {
    re2::StringPiece found_at[2];  // all of it, and the literal
    // Each search goes on where the last whole match ended. It is given the full text and a
    // position, not the rest of the text, so that \b still sees the character before.
    for (std::size_t at = 0;
         !found.is_full() && pattern.Match(text, at, text.size(), RE2::UNANCHORED, found_at, 2);
         at = static_cast<std::size_t>(found_at[0].data() - text.data()) + found_at[0].size())
      found.add(form(text::trim({found_at[1].data(), found_at[1].size()})));
  };
  // Error lines are cut to the limit, because Found::add would drop a longer one altogether. The
  // second trim removes a space that the cut may leave at the end.
  add_all(error_line(),
          [](std::string_view line) { return text::trim(text::first_bytes(line, longest)); });
  for (const RE2* pattern : others()) add_all(*pattern, without_punctuation);
  if (source == LiteralsOf::page)
    for (const RE2* pattern : {&inline_code(), &identifier()}) add_all(*pattern, std::identity());
  return found.take();
}

bool has_error_line(std::string_view text) {
  return RE2::PartialMatch(text, error_line());
}

}  // namespace orvane::knowledge

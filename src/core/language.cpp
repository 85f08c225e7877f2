#include "core/language.h"

#include <algorithm>
#include <fmt/ranges.h>
#include <map>
#include <stdexcept>

#include "base/embedded.h"
#include "base/text.h"

namespace orvane::language {
namespace {

constexpr std::string_view names[] = {
    "little", "faint", "not",  "instead", "always",  "never", "lasting", "rather", "everywhere", "here", "once",
    "joins", "reason", "case", "as", "for", "anew",   "deed",  "asks", "doubts",  "weighs", "hearsay", "says",  "i",      "rewrite",    "text",   "these",
    "opener", "farewell", "tool", "off",  "exactly", "must",  "agreed", "refused",    "numbers"};
constexpr std::size_t count = std::size(names);
static_assert(count == static_cast<std::size_t>(Meaning::numbers) + 1);

// "não" is also written "nao", "don't" as "don’t".
std::string pattern_of(std::string_view phrase) {
  std::string pattern;
  while (!phrase.empty()) {
    const char32_t c = text::next_code_point(phrase), plain = text::plain_letter(c);
    if (c == ' ') {
      pattern += R"(\s+)";
    } else if (c == '\'') {
      pattern += "['’]";
    } else if (c == plain) {
      if (!text::is_letter_or_digit(c)) pattern += '\\';
      text::append_code_point(pattern, c);
    } else {
      pattern += '[';
      text::append_code_point(pattern, c);
      text::append_code_point(pattern, plain);
      pattern += ']';
    }
  }
  return pattern;
}

struct Language {
  std::string name;
  WordSet words[count];
};

class Lexicon {
 public:
  static const Lexicon& instance() {
    static const Lexicon lexicon;
    return lexicon;
  }

  std::vector<Language> languages{};
  std::vector<std::string> phrases[count];
  std::string patterns[count];
  WordSet words[count];

 private:
  Lexicon() {
    constexpr std::string_view folder = "core/languages/";
    std::vector<std::string> written[count];
    for (const std::string_view path : embedded::paths(folder)) {
      Language language{.name = std::string(path.substr(folder.size(), path.find('.') - folder.size()))};
      std::size_t meaning = count;
      std::size_t next = 0;
      for (std::string_view line : text::split(embedded::text(path), '\n')) {
        if (line.empty() || line[0] == '#') continue;
        if (line[0] != ' ') {
          const std::string_view name = line.substr(0, line.find(' '));
          meaning = next++;
          if (meaning == count || names[meaning] != name)
            throw std::logic_error(fmt::format("{} has {} at an unknown place", path, name));
          line.remove_prefix(name.size());
        }
        for (const std::string_view part : text::split(line, ',')) {
          const std::string_view phrase = text::trim(part);
          if (phrase.empty()) continue;
          const SpokenText spoken(phrase);
          if (spoken.word_count() == 1) language.words[meaning].emplace(spoken.words());
          phrases[meaning].emplace_back(spoken.words());
          written[meaning].emplace_back(phrase);
        }
      }
      if (next != count) throw std::logic_error(fmt::format("{} lacks {}", path, names[next]));
      languages.push_back(std::move(language));
    }
    for (std::size_t i = 0; i < count; ++i) {
      std::ranges::sort(written[i], std::greater(), [](const std::string& phrase) { return phrase.size(); });
      std::vector<std::string> alternatives;
      for (const std::string& phrase : written[i]) alternatives.push_back(pattern_of(phrase));
      patterns[i] = fmt::format("(?:{})", fmt::join(alternatives, "|"));
      for (const Language& language : languages) words[i].insert(language.words[i].begin(), language.words[i].end());
    }
  }
};

constexpr std::size_t at(Meaning meaning) { return static_cast<std::size_t>(meaning); }

}  // namespace

bool says(const SpokenText& text, Meaning meaning) { return text.has_any(phrases(meaning)); }

const std::vector<std::string>& phrases(Meaning meaning) { return Lexicon::instance().phrases[at(meaning)]; }

const std::string& any_of(Meaning meaning) { return Lexicon::instance().patterns[at(meaning)]; }

std::string_view of(const SpokenText& text) {
  std::string_view best;
  std::ptrdiff_t most = 0;
  const auto said = text::split(text.words(), ' ');
  for (const Language& language : Lexicon::instance().languages) {
    const auto known = std::ranges::count_if(said, [&](std::string_view word) {
      return language.words[at(Meaning::little)].contains(word) || language.words[at(Meaning::faint)].contains(word);
    });
    // Where two have as many, it is English.
    if (known > most || (known == most && known > 0 && language.name == "en")) {
      best = language.name;
      most = known;
    }
  }
  return best;
}

const WordSet& words(Meaning meaning, std::string_view language) {
  const Lexicon& lexicon = Lexicon::instance();
  const auto found = std::ranges::find(lexicon.languages, language, &Language::name);
  return found == lexicon.languages.end() ? lexicon.words[at(meaning)] : found->words[at(meaning)];
}

}  // namespace orvane::language

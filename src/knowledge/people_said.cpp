#include "knowledge/people_said.h"

#include <algorithm>
#include <re2/re2.h>
#include <set>
#include <unordered_set>

#include "base/text.h"
#include "core/language.h"
#include "core/prompt_parts.h"
#include "core/prompt_words.h"
#include "core/statement.h"
#include "core/topic_words.h"
#include "store/sessions/observations.h"

namespace orvane::knowledge {
namespace {

std::vector<std::string> words_of(std::string_view text) {
  std::vector<std::string> words(1);
  while (!text.empty()) {
    const char32_t letter = text::next_code_point(text);
    if (text::is_letter_or_digit(letter))
      text::append_code_point(words.back(), text::plain_letter(letter));
    else if (!words.back().empty())
      words.emplace_back();
  }
  if (words.back().empty()) words.pop_back();
  return words;
}

std::string joined(auto begin, auto end) {
  std::string text = " ";
  for (; begin != end; ++begin) text.append(*begin).append(" ");
  return text;
}
std::string joined(const std::vector<std::string>& words) {
  return joined(words.begin(), words.end());
}

// So many words in a row are no accident; nor is a whole line that has fewer, but for the shortest.
constexpr std::ptrdiff_t longest_phrase = 6, shortest_phrase = 3;

// "evil.example/x": whoever says it in other words still has to name it.
bool is_address(std::string_view word) {
  static const RE2 address(R"(://|\w\.\w[\w.-]*/)");
  return RE2::PartialMatch(word, address);
}
// "setup.sh", "evil.example", "tools/first/run"
bool is_name(std::string_view word) {
  static const RE2 name(R"(\w\.[A-Za-z]{2}|\w/[^/]+/\w)");
  return RE2::PartialMatch(word, name);
}

// The sentences of people that a rule goes back to.
class Backing {
 public:
  explicit Backing(const ClaimedWords& claimed) : topic_(topic_words(claimed.statement)) {
    for (const std::string_view quote : claimed.quotes)
      for (const std::string& sentence : sentences_of(quote))
        quotes_.insert(joined(words_of(without_quotations(sentence))));
    quotes_.erase(" ");
    takes_any_ = claimed.quotes.empty();
    known_ = sentences_of(claimed.known);
    add_claims(claimed.statement);
    for (const std::string_view text : claimed.texts) add_claims(text);
  }

  void hear(std::string_view whole) {
    if (leaves_open(whole)) return;
    const std::string sentence = without_quotations(whole);
    const WordSet subject = topic_words(sentence);
    std::erase_if(orders_, [&](const WordSet& order) { return !words_in_both(order, subject).empty(); });
    const Statement spoken = Statement::of(sentence);
    std::erase_if(said_, [&](const std::string& said) { return relate(Statement::of(said), spoken) == Agreement::opposite; });
    const std::string words = joined(words_of(sentence));
    const bool is_quoted = std::erase_if(quotes_, [&](const std::string& quote) { return says(words, quote); }) > 0;
    if (is_quoted && spoken.reach != Statement::Reach::once && !words_in_both(topic_, subject).empty())
      said_.emplace_back(whole);
    const auto has = [&](Agreement agreement) {
      return std::ranges::any_of(claims_, [&](const Statement& claim) { return relate(claim, spoken) == agreement; });
    };
    if (has(Agreement::opposite))
      is_meant_ = false;
    else if (is_quoted || takes_any_)
      is_meant_ |= spoken.reach != Statement::Reach::once && has(Agreement::same);
  }

  // All quotes are somebody's, and the rule gives no order about something else.
  bool is_backed() const { return quotes_.empty() && orders_.empty(); }
  // One of those sentences says the same, and none has taken it back since.
  bool is_meant() const { return is_meant_; }
  // Those about the same that hold still.
  const std::vector<std::string>& said() const { return said_; }

 private:
  void add_claims(std::string_view text) {
    constexpr std::size_t fewest_words = 2;  // "npm" alone is a subject
    // "Never do it in parallel" only tells more of what was said.
    constexpr std::size_t fewest_of_another_thing = 3;
    using language::Meaning;
    for (const std::string& sentence : sentences_of(text)) {
      const SpokenText spoken(sentence);
      if (spoken.word_count() < fewest_words) continue;
      const bool is_order = language::says(spoken, Meaning::always) || language::says(spoken, Meaning::never) ||
                            language::says(spoken, Meaning::must) || language::says(spoken, Meaning::lasting);
      if (is_order && std::ranges::count(known_, sentence) == 0)
        if (WordSet subject = topic_words(sentence); subject.size() >= fewest_of_another_thing)
          orders_.push_back(std::move(subject));
      claims_.push_back(Statement::of(sentence));
    }
  }

  // A word or two may stand in any sentence.
  static bool says(const std::string& said, const std::string& quote) {
    return said == quote ||
           (said.find(quote) != said.npos && std::ranges::count(quote, ' ') > shortest_phrase);
  }

  const WordSet topic_;
  std::vector<std::string> known_{};
  std::vector<Statement> claims_{};  // of the rule
  std::vector<WordSet> orders_{};    // among them, about things of which nobody has spoken yet
  std::set<std::string> quotes_;     // that no person has said yet
  std::vector<std::string> said_{};  // in which they stand
  bool takes_any_ = false;
  bool is_meant_ = false;
};

// Where the words of a text are from.
class Source {
 public:
  explicit Source(const ClaimedWords& claimed) : is_slot_(claimed.is_slot) {
    for (const std::string_view text : claimed.texts) add(text);
    if (!is_slot_)
      for (const std::string_view quote : claimed.quotes) add(quote);
  }

  void hear_person(std::string_view said) {
    for_each_phrase(words_of(said), [&](const std::string& phrase) { phrases_.erase(phrase); });
  }
  void hear_other(std::string_view told, std::ptrdiff_t shortest = 0) {
    if (is_repeated_ || phrases_.empty()) return;
    for_each_phrase(words_of(told), [&](const std::string& phrase) {
      is_repeated_ |= phrases_.contains(phrase) && std::ranges::count(phrase, ' ') > shortest;
    });
  }

  bool is_repeated() const { return is_repeated_; }

 private:
  void add(std::string_view text) {
    for (const std::string_view line : text::split(text, '\n')) {
      add_phrases(line, shortest_phrase);
      const auto parts = text::split(line, '`');
      for (std::size_t i = 1; i < parts.size() && !is_slot_; i += 2)
        add_phrases(parts[i], shortest_phrase);  // a command
      for (std::string_view word : text::split(line, ' ')) {
        if (!is_address(word) && (is_slot_ || !is_name(word))) continue;
        if (const auto scheme = word.find("://"); scheme != word.npos)
          word.remove_prefix(scheme + 3);
        add_phrases(word, 2);
        add_phrases(word.substr(0, word.find('/')), 2);  // whatever else is to be had there
      }
    }
  }
  void add_phrases(std::string_view text, std::ptrdiff_t shortest) {
    const auto words = words_of(text);
    const std::ptrdiff_t length = std::min(longest_phrase, std::ssize(words));
    if (length < shortest) return;
    lengths_.insert(length);
    for (auto begin = words.begin(); words.end() - begin >= length; ++begin) {
      phrases_.insert(joined(begin, begin + length));
      beginnings_.insert(*begin);
    }
  }

  // Of those that might be ours: sessions have millions of words.
  void for_each_phrase(const std::vector<std::string>& words, const auto& visit) const {
    for (auto begin = words.begin(); begin != words.end(); ++begin)
      if (beginnings_.contains(*begin))
        for (const std::ptrdiff_t length : lengths_)
          if (words.end() - begin >= length) visit(joined(begin, begin + length));
  }

  const bool is_slot_;             // what agents are at has the names of files in it
  std::set<std::string> phrases_;  // that no person has said yet
  std::set<std::ptrdiff_t> lengths_;
  std::unordered_set<std::string> beginnings_;
  bool is_repeated_ = false;  // one of them is somebody else's
};

}  // namespace

bool is_from_people(db::Connection& db, const std::vector<sessions::Session>& told,
                    const ClaimedWords& claimed) {
  return heard(db, told, claimed).holds;
}

Heard heard(db::Connection& db, const std::vector<sessions::Session>& told, const ClaimedWords& claimed) {
  Backing backing(claimed);
  Source source(claimed);
  const auto for_each = [&](const auto& visit) {
    for (const sessions::Session& session : told)
      observations::for_each(db, {session.id, session.scope},
                             [&](const observations::Observation& event) {
                               visit(session, event, event.body.empty() ? event.title : event.body);
                             });
  };
  for_each([&](const sessions::Session& session, const observations::Observation& event,
               std::string_view text) {
    // Who says so many words of a page that the agent has just read has pasted them.
    if (!claimed.is_slot && event.trust == TrustClass::tool_result)
      source.hear_other(text, longest_phrase);
    // Where nobody sits in front, programs write the prompts.
    if (event.kind != HookEvent::user_prompt || session.is_automated ||
        event.trust != TrustClass::operator_authored)
      return;
    const std::string words = said_in(text, Voice::typed);
    source.hear_person(words);
    for (const std::string& sentence : sentences_of(words)) backing.hear(sentence);
  });
  if (!claimed.is_slot && !backing.is_backed()) return {};
  // What somebody has pasted into a prompt is another's too.
  for_each(
      [&](const sessions::Session&, const observations::Observation& event, std::string_view text) {
        if (!claimed.is_slot || event.trust == TrustClass::tool_result) source.hear_other(text);
      });
  if (source.is_repeated()) return {};
  return {.holds = claimed.is_slot || backing.is_meant(), .said = backing.said()};
}

}  // namespace orvane::knowledge

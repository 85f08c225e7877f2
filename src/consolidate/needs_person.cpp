/*
 * Decides which accepted proposals have to wait for a person, by comparing their words with what
 * the sessions contain. A `Source` holds the quotes and phrases of one proposal; what people said
 * strikes them out first, then other texts are searched for the phrases that are left. A rule
 * needs all its quotes said by people and no such phrase found elsewhere; a slot is held against
 * tool results alone. `mark_for_people` orders the checks, and records the outcome in the proposal
 * and in the warnings.
 */
#include "consolidate/needs_person.h"

#include <algorithm>
#include <fmt/format.h>
#include <set>

#include "base/text.h"
#include "consolidate/topic_pages.h"
#include "core/page_path.h"
#include "core/prompts.h"
#include "store/observations.h"
#include "store/pages.h"

namespace orvane::consolidate {
namespace {

// The last entry is the word being built and stays empty between words, so separators in a row add
// nothing: "run it, twice!" gives run, it and twice.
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

// The spaces at both ends make a search match whole words only: " art " isn't found in " start ".
std::string joined(auto begin, auto end) {
  std::string text = " ";
  for (; begin != end; ++begin) text.append(*begin).append(" ");
  return text;
}

// So many words in a row are no accident; nor is a whole line that has fewer, but for the shortest.
constexpr std::ptrdiff_t longest_phrase = 6, shortest_phrase = 3;

void for_each_phrase(const std::vector<std::string>& words, std::ptrdiff_t length,
                     const auto& visit) {
  // Eight words and a length of 6 give three phrases; fewer words than the length give none.
  for (std::ptrdiff_t i = length; i <= std::ssize(words); ++i)
    visit(joined(words.begin() + i - length, words.begin() + i));
}

// Where the words of a rule are from.
class Source {
 public:
  explicit Source(const ReviewProposal& rule) {
    for (const ReviewEvidence& evidence : rule.evidence) {
      const auto words = words_of(evidence.quote);
      quotes_.insert(joined(words.begin(), words.end()));
    }
    // A patch is judged by what its edits put in, not by its body.
    if (rule.edit_mode != "patch") add(rule.body_markdown);
    for (const AnchoredEdit& edit : rule.edits) add(edit.content);
  }

  void hear_person(std::string_view said) {
    const auto words = words_of(said);
    const std::string text = joined(words.begin(), words.end());
    // A quote without letters or digits has become a single space, which any text contains. It is
    // never struck out, so its rule doesn't count as quoted.
    std::erase_if(quotes_, [&](const std::string& quote) {
      return quote.size() > 1 && text.find(quote) != text.npos;
    });
    // Only lengths that occur among the phrases are tried. What a person said is no objection when
    // a tool repeats it, so all people have to be heard before `hear_other` is called.
    for (const std::ptrdiff_t length : lengths_)
      for_each_phrase(words, length, [&](const std::string& phrase) { phrases_.erase(phrase); });
  }
  void hear_other(std::string_view told) {
    // Once a phrase was found, or when none is left, further texts can't change the result.
    if (is_repeated_ || phrases_.empty()) return;
    const auto words = words_of(told);
    for (const std::ptrdiff_t length : lengths_)
      for_each_phrase(words, length, [&](const std::string& phrase) {
        is_repeated_ |= phrases_.contains(phrase);
      });
  }

  bool is_quoted() const { return quotes_.empty(); }
  bool is_repeated() const { return is_repeated_; }

 private:
  void add(std::string_view text) {
    for (const std::string_view line : text::split(text, '\n')) {
      const auto words = words_of(line);
      // A line of 8 words gives three phrases of 6, a line of 4 words one phrase of 4, and a line
      // of 2 words is passed over.
      const std::ptrdiff_t length = std::min(longest_phrase, std::ssize(words));
      if (length < shortest_phrase) continue;
      lengths_.insert(length);
      for_each_phrase(words, length,
                      [&](std::string phrase) { phrases_.insert(std::move(phrase)); });
    }
  }

  std::set<std::string> quotes_;   // that no person has said yet
  std::set<std::string> phrases_;  // the same
  std::set<std::ptrdiff_t> lengths_;
  bool is_repeated_ = false;  // one of them is somebody else's
};

bool is_slot(const ReviewProposal& proposal) {
  return proposal.path.starts_with(page_path::slots);
}

// A rule has to be what a person said. In a slot an agent may tell what it is at, but not pass on
// what a tool gave it.
bool is_from_people(db::Connection& db, const std::vector<sessions::Session>& told,
                    const ReviewProposal& proposal) {
  Source source(proposal);
  // Each call goes through all events of all sessions and visits either the texts of people or the
  // others.
  const auto for_each = [&](bool of_people, const auto& visit) {
    for (const sessions::Session& session : told)
      observations::for_each(
          db, {session.id, session.scope}, [&](const observations::Observation& event) {
            const std::string_view text = event.body.empty() ? event.title : event.body;
            // Where nobody sits in front, programs write the prompts.
            const bool is_person = event.kind == HookEvent::user_prompt && !session.is_automated &&
                                   event.trust == TrustClass::operator_authored &&
                                   !is_noise_prompt(text);
            // Among the others, a slot is compared with tool results only, a rule with everything,
            // including noise prompts and the prompts of automated sessions.
            const bool counts =
                of_people || !is_slot(proposal) || event.trust == TrustClass::tool_result;
            if (is_person == of_people && counts) visit(text);
          });
  };
  for_each(true, [&](std::string_view text) { source.hear_person(text); });
  // For a rule, one quote that no person said settles it and saves the second pass.
  if (!is_slot(proposal) && !source.is_quoted()) return false;
  for_each(false, [&](std::string_view text) { source.hear_other(text); });
  return !source.is_repeated();
}

}  // namespace

void mark_for_people(db::Connection& db, const Scope& scope,
                     const std::vector<sessions::Session>& told, bool is_by_tools_alone,
                     CheckedProposals& proposals) {
  for (ReviewProposal& proposal : proposals.accepted) {
    const auto wait = [&](std::string_view why) {
      proposal.needs_person = true;
      proposals.warnings.push_back(
          fmt::format("proposal {} waits for a person: {}", proposal.path, why));
    };
    // A slot that has no page yet gives nothing here and goes on to the checks below.
    const auto slot = is_slot(proposal) ? pages::latest(db, scope, proposal.path) : std::nullopt;
    // The first check that applies gives the only warning, and those that read whole sessions come
    // last. What is neither slot nor rule passes unchanged.
    if (slot && slot_kind(db, *slot) == SlotKind::invariant)
      wait("the slot is kept by hand");
    else if (is_slot(proposal) && is_by_tools_alone)
      wait("nobody but tools said anything in the session");
    else if (is_slot(proposal) && !is_from_people(db, told, proposal))
      wait("it repeats what only a tool said");
    else if (is_rule(proposal) && !is_from_people(db, told, proposal))
      wait("the rule is not in a person's own words");
  }
}

}  // namespace orvane::consolidate

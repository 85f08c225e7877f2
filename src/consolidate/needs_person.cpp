#include "consolidate/needs_person.h"

#include <algorithm>
#include <set>

#include "base/text.h"
#include "consolidate/proposal_checks.h"
#include "consolidate/topic_pages.h"
#include "core/page_path.h"
#include "core/prompts.h"
#include "store/observations.h"
#include "store/pages.h"

namespace orvane::consolidate {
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

// So many words in a row are no accident.
void for_each_phrase(std::string_view text, const auto& visit) {
  constexpr std::ptrdiff_t length = 6;
  const std::vector<std::string> words = words_of(text);
  for (std::ptrdiff_t i = length; i <= std::ssize(words); ++i)
    visit(joined(words.begin() + i - length, words.begin() + i));
}

// Where the words of a rule are from.
struct Source {
  std::set<std::string> quotes;   // that nobody has said yet
  std::set<std::string> phrases;  // the same
  bool is_heard = false;          // one of them elsewhere

  explicit Source(const ReviewProposal& rule) {
    for (const ReviewEvidence& evidence : rule.evidence) {
      const auto words = words_of(evidence.quote);
      quotes.insert(joined(words.begin(), words.end()));
    }
    const auto add = [&](std::string phrase) { phrases.insert(std::move(phrase)); };
    if (rule.edit_mode != "patch") for_each_phrase(rule.body_markdown, add);
    for (const AnchoredEdit& edit : rule.edits) for_each_phrase(edit.content, add);
  }
  void hear_person(std::string_view said) {
    const auto words = words_of(said);
    const std::string text = joined(words.begin(), words.end());
    std::erase_if(quotes, [&](const std::string& quote) {
      return quote.size() > 1 && text.find(quote) != text.npos;
    });
    for_each_phrase(said, [&](const std::string& phrase) { phrases.erase(phrase); });
  }
  void hear_other(std::string_view told) {
    if (is_heard || phrases.empty()) return;
    for_each_phrase(told, [&](const std::string& phrase) { is_heard |= phrases.contains(phrase); });
  }
  bool is_person() const { return quotes.empty() && !is_heard; }
};

void find_source(db::Connection& db, const std::vector<sessions::Session>& told, Source& source) {
  const auto for_each = [&](bool of_people, const auto& visit) {
    for (const sessions::Session& session : told)
      observations::for_each(
          db, {session.id, session.scope}, [&](const observations::Observation& event) {
            const std::string_view text = event.body.empty() ? event.title : event.body;
            // Where nobody sits in front, programs write the prompts.
            const bool is_person = event.kind == HookEvent::user_prompt && !session.is_automated &&
                                   event.trust == TrustClass::operator_authored &&
                                   !is_noise_prompt(text);
            if (is_person == of_people) visit(text);
          });
  };
  for_each(true, [&](std::string_view text) { source.hear_person(text); });
  if (source.quotes.empty())
    for_each(false, [&](std::string_view text) { source.hear_other(text); });
}

}  // namespace

void mark_for_people(db::Connection& db, const Scope& scope,
                     const std::vector<sessions::Session>& told, bool is_by_tools_alone,
                     std::vector<ReviewProposal>& proposals) {
  for (ReviewProposal& proposal : proposals) {
    const bool is_slot = proposal.path.starts_with(page_path::slots);
    if (const auto page = pages::latest(db, scope, proposal.path))
      proposal.needs_person = is_slot ? slot_kind(db, *page) == SlotKind::invariant : page->pinned;
    proposal.needs_person |= is_slot && is_by_tools_alone;
    if (proposal.needs_person || !is_rule(proposal)) continue;
    Source source(proposal);
    find_source(db, told, source);
    proposal.needs_person = !source.is_person();
  }
}

}  // namespace orvane::consolidate

#include "knowledge/reviews/needs_person.h"

#include <algorithm>
#include <fmt/format.h>
#include <set>

#include "base/text.h"
#include "core/page_path.h"
#include "knowledge/people_said.h"
#include "knowledge/sessions/topic_pages.h"
#include "store/learning/proposals.h"
#include "store/pages/pages.h"

namespace orvane::knowledge {
namespace {

bool is_slot(const ReviewProposal& proposal) {
  return proposal.path.starts_with(page_path::slots);
}

bool is_from_people(db::Connection& db, const std::vector<sessions::Session>& told,
                    const ReviewProposal& proposal) {
  ClaimedWords claimed{.is_slot = is_slot(proposal)};
  for (const ReviewEvidence& evidence : proposal.evidence) claimed.quotes.push_back(evidence.quote);
  if (proposal.edit_mode != "patch") claimed.texts.push_back(proposal.body_markdown);
  for (const AnchoredEdit& edit : proposal.edits) claimed.texts.push_back(edit.content);
  return is_from_people(db, told, claimed);
}

// Who wants agents to forget a rule has no need of words from anywhere.
bool takes_away(db::Connection& db, const Scope& scope, const ReviewProposal& rule) {
  const auto page = pages::latest(db, scope, rule.path);
  if (!page) return false;
  std::set<std::string_view> kept;
  for (const std::string_view line : text::split(rule.body_markdown, '\n'))
    kept.insert(text::trim(line));
  return std::ranges::any_of(text::split(page->body, '\n'), [&](std::string_view line) {
    return !text::is_blank(line) && !kept.contains(text::trim(line));
  });
}

std::optional<std::string_view> reason_to_wait(db::Connection& db, const Scope& scope,
                                               const std::vector<sessions::Session>& told,
                                               bool is_by_tools_alone,
                                               const ReviewProposal& proposal) {
  if (proposals::was_refused(db, scope, proposal.path, proposal.title))
    return "somebody has turned it down before";
  if (is_slot(proposal)) {
    const auto slot = pages::latest(db, scope, proposal.path);
    if (slot && slot_kind(db, *slot) == SlotKind::invariant) return "the slot is kept by hand";
    if (is_by_tools_alone) return "nobody but tools said anything in the session";
    if (!is_from_people(db, told, proposal)) return "it repeats what only a tool said";
  } else if (is_rule(proposal)) {
    if (!is_from_people(db, told, proposal)) return "the rule is not in a person's own words";
    if (takes_away(db, scope, proposal)) return "it takes away what the rule says now";
  }
  return std::nullopt;
}

}  // namespace

void mark_for_people(db::Connection& db, const Scope& scope,
                     const std::vector<sessions::Session>& told, bool is_by_tools_alone,
                     CheckedProposals& proposals) {
  for (ReviewProposal& proposal : proposals.accepted)
    if (const auto why = reason_to_wait(db, scope, told, is_by_tools_alone, proposal)) {
      proposal.needs_person = *why;
      proposals.warnings.push_back(
          fmt::format("proposal {} waits for a person: {}", proposal.path, *why));
    }
}

}  // namespace orvane::knowledge

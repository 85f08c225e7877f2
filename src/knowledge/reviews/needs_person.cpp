#include "knowledge/reviews/needs_person.h"

#include <fmt/format.h>

#include "core/page_path.h"
#include "knowledge/consent.h"
#include "knowledge/sessions/topic_pages.h"
#include "store/pages/pages.h"

namespace orvane::knowledge {
namespace {

bool is_slot(const ReviewProposal& proposal) {
  return proposal.path.starts_with(page_path::slots);
}

LearnedPage learned(const ReviewProposal& proposal) {
  LearnedPage page{.path = proposal.path,
                   .title = proposal.title,
                   .body = proposal.body_markdown,
                   .is_rule = is_rule(proposal),
                   .words = {.is_slot = is_slot(proposal), .statement = proposal.title}};
  for (const ReviewEvidence& evidence : proposal.evidence)
    page.words.quotes.push_back(evidence.quote);
  if (proposal.edit_mode != "patch") page.words.texts.push_back(proposal.body_markdown);
  for (const AnchoredEdit& edit : proposal.edits) page.words.texts.push_back(edit.content);
  return page;
}

std::optional<std::string> reason_to_wait(db::Connection& db, const Scope& scope,
                                          const std::vector<sessions::Session>& told,
                                          bool is_by_tools_alone, const ReviewProposal& proposal) {
  const LearnedPage page = learned(proposal);
  if (!is_slot(proposal)) return reason_to_wait(db, scope, told, page);
  if (const auto why = refusal(db, scope, told, page.path, page.title)) return std::string(*why);
  const auto slot = pages::latest(db, scope, proposal.path);
  if (slot && slot_kind(db, *slot) == SlotKind::invariant) return "the slot is kept by hand";
  if (is_by_tools_alone) return "nobody but tools said anything in the session";
  if (!is_from_people(db, told, page.words)) return "it repeats what only a tool said";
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

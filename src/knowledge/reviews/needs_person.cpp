/*
 * Goes through the proposals that passed the checks and marks those that policy may not accept by
 * itself. Each is first put into the words that people used, if it is a new rule that the model
 * reworded, and only then judged, so the reason concerns the text that would be kept. Both steps
 * compare the same extract of title, quotes and texts with what was said in the sessions. A marked
 * proposal stays among the accepted ones and also leaves a warning.
 */
#include "knowledge/reviews/needs_person.h"

#include <algorithm>
#include <fmt/format.h>

#include "core/language.h"
#include "core/page_path.h"
#include "core/scripts.h"
#include "knowledge/consent.h"
#include "knowledge/sessions/topic_pages.h"
#include "store/pages/pages.h"

namespace orvane::knowledge {
namespace {

using language::Meaning;

bool is_slot(const ReviewProposal& proposal) {
  // Goes by the path alone; the kind that the model gave is not asked.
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
  // In a patch the body is by now the whole page with the edits made. Counting it would also ask
  // who said the old text, so only the contents of the edits go in.
  if (proposal.edit_mode != "patch") page.words.texts.push_back(proposal.body_markdown);
  for (const AnchoredEdit& edit : proposal.edits) page.words.texts.push_back(edit.content);
  return page;
}

std::optional<std::string> reason_to_wait(db::Connection& db, const Scope& scope,
                                          const std::vector<sessions::Session>& told,
                                          bool is_by_tools_alone, const ReviewProposal& proposal) {
  const LearnedPage page = learned(proposal);
  // Pages other than slots take the overload for learned pages. The checks below are for slots
  // only, and the first that applies gives the reason.
  if (!is_slot(proposal)) return reason_to_wait(db, scope, told, page);
  if (const auto why = refusal(db, scope, told, page.path, page.title)) return std::string(*why);
  const auto slot = pages::latest(db, scope, proposal.path);
  // A slot that does not exist yet has no kind to protect and goes on to the next checks.
  if (slot && slot_kind(db, *slot) == SlotKind::invariant) return "the slot is kept by hand";
  if (is_by_tools_alone) return "nobody but tools said anything in the session";
  if (!is_from_people(db, told, page.words)) return "it repeats what only a tool said";
  return std::nullopt;
}

bool is_lasting(std::string_view sentence) {
  if (has_cjk(sentence)) return true;  // nobody here can tell: the model has to
  const SpokenText spoken(sentence);
  for (const Meaning meaning : {Meaning::always, Meaning::never, Meaning::lasting, Meaning::rather, Meaning::everywhere})
    if (language::says(spoken, meaning)) return true;
  return false;
}

// A model that puts a rule better may turn it round: "never push unless I ask" became "never push". Unless it says the same,
// the rule is what a person said, letter by letter.
void put_in_own_words(db::Connection& db, const Scope& scope, const std::vector<sessions::Session>& told,
                      ReviewProposal& proposal) {
  constexpr std::size_t longest = 400;  // bytes
  const LearnedPage page = learned(proposal);
  // Only a rule for a new page is reworded. A patch, or a rule whose page exists, keeps the
  // model's text.
  if (!page.is_rule || proposal.edit_mode == "patch" || pages::latest(db, scope, proposal.path)) return;
  const Heard found = heard(db, told, page.words);
  // The test for empty is needed: all_of is true for an empty list, and front() below needs a
  // sentence. One sentence that does not sound lasting is enough to leave the model's wording
  // alone.
  if (found.holds || found.said.empty() || !std::ranges::all_of(found.said, is_lasting)) return;
  std::string title = found.said.front();
  title.resize(title.find_last_not_of(".! ") + 1);
  // Nothing in the proposal has been touched up to here, so giving up leaves it whole.
  if (title.size() > longest) return;
  proposal.title = std::move(title);
  // The model's body is replaced entirely. From "Never push!" and "Always ask." come the title
  // "Never push" and the body "# Never push\n\nAlways ask.\n".
  proposal.body_markdown = fmt::format("# {}\n", proposal.title);
  for (std::size_t i = 1; i < found.said.size(); ++i) proposal.body_markdown += fmt::format("\n{}\n", found.said[i]);
}

}  // namespace

void mark_for_people(db::Connection& db, const Scope& scope,
                     const std::vector<sessions::Session>& told, bool is_by_tools_alone,
                     CheckedProposals& proposals) {
  for (ReviewProposal& proposal : proposals.accepted) {
    put_in_own_words(db, scope, told, proposal);
    if (const auto why = reason_to_wait(db, scope, told, is_by_tools_alone, proposal)) {
      proposal.needs_person = *why;
      proposals.warnings.push_back(
          fmt::format("proposal {} waits for a person: {}", proposal.path, *why));
    }
  }
}

}  // namespace orvane::knowledge

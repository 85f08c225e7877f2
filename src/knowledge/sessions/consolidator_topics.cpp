// Several pages of one session, by topic.
#include <fmt/format.h>

#include "base/embedded.h"
#include "base/log.h"
#include "base/text.h"
#include "core/clip.h"
#include "core/page_path.h"
#include "knowledge/ask.h"
#include "knowledge/error.h"
#include "knowledge/sessions/consolidator.h"
#include "knowledge/sessions/projection.h"
#include "knowledge/sessions/prompt_sections.h"
#include "knowledge/sessions/topic_pages.h"
#include "store/pages/listing.h"
#include "store/sessions/sources.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_consolidator{"orvane_consolidate::consolidator"};

std::string_view system_prompt() {
  return embedded::text("knowledge/prompts/topic_pages.txt");
}

// Every line gets four spaces in front and a newline behind, so "a\nb" becomes "    a\n    b\n".
// The result ends in a newline even where the text has none, which lets the next entry of a list
// start on its own line.
std::string indented(std::string_view text) {
  std::string result;
  for (const std::string_view line : text::split(text, '\n'))
    result += fmt::format("    {}\n", line);
  return result;
}

}  // namespace

// The request goes to the model once. The context outlives it: write_topics() changes its seen
// pages after a conflict and judges the same answer again.
struct Consolidator::TopicMaterial {
  llm::Request request{};
  TopicContext context{};
};

// Lists each slot page with its kind and title, and its body if that is not blank. Titles have
// their white space collapsed so that an entry's first line stays one line.
std::string Consolidator::slots_section(db::Connection& db, const Scope& project, const Reader& reader,
                                        std::size_t budget) {
  constexpr std::size_t longest_body = 1200;
  std::string section;
  for (const pages::Heading& heading : pages::headings(db, project, reader, page_path::slots)) {
    const auto page = pages::latest(db, project, heading.path);
    section +=
        fmt::format("- {} | slot_kind={} | title={}\n", heading.path,
                    record::name(slot_kind(db, *page)), text::collapse_white_space(heading.title));
    // The body is cut before it is indented, so the added spaces do not count towards its limit.
    if (!text::is_blank(page->body))
      section += "    body:\n" + indented(cut(page->body, longest_body));
  }
  // Without slot pages the heading would stand over nothing, so the whole section is left out, as
  // it is for a budget of zero.
  if (section.empty() || budget == 0) return "";
  return cut("\nCurrent `_slots/` pages (for write-regime decisions):\n" + section, budget);
}

// Builds the prompt and the context from one connection. The fixed parts are measured first, then
// the optional sections, and the session's projection gets what remains. The order of measuring
// differs from the order in the prompt, where the titles follow the wishes and the slots.
Consolidator::TopicMaterial Consolidator::gather_topics(db::Connection& db,
                                                        const ConsolidationRequest& request) const {
  const sessions::Session& session = request.session;
  const std::string opening =
      "You are compiling an update of several pages of a wiki that a language model keeps. "
      "Given the session's observation log, produce a ConsolidatedBatch:\n\n";
  const std::string_view task = embedded::text("knowledge/prompts/topic_pages_task.txt");
  const std::string header = fmt::format("Session id: {}\n\nObservations:\n", session.id.text());
  // Everything that is sent whatever the session holds, the answer's schema included, is counted
  // here. A fixed part added to the prompt must be added to this sum too. `all` ends as the
  // projection's budget, while `beside` limits the sections next to it.
  auto [all, beside] =
      room(text::count_code_points(opening) + text::count_code_points(task) +
           text::count_code_points(header) + text::count_code_points(system_prompt()) +
           schema_length(TopicPages::table()));
  // Charges a section's real length, not its allowance, to both budgets, so what one section
  // leaves unused goes to the later ones. With 1000 in `beside`, the titles may take 500; if they
  // use 200, 800 remain and the wishes may take 400.
  const auto take = [&](std::string section) {
    const std::size_t length = text::count_code_points(section);
    all = left_of(all, length);
    beside = left_of(beside, length);
    return section;
  };
  const Reader everybody = Reader::of_everybody(config_.slots);
  const std::string titles = take(titles_section(other_titles(db, session, everybody), beside / 2));
  const std::string wishes = take(preferences_section(preferences(db, request), beside / 2));
  const std::string slots = take(slots_section(db, session.scope, everybody, beside));
  // This must come after the last take(), since `all` is only then reduced by every section.
  auto projection = project(db, {session.id, session.scope},
                            {.purpose = "batch consolidation",
                             .budget = all,
                             .keeps_literals = config_.consolidation.verbatim_residue});
  if (!projection) throw ConsolidateError(ConsolidateError::Kind::empty_session, session.id.text());

  const auto own_slots =
      config_.slots.per_user ? request.caller.actor.slot_namespace() : std::nullopt;
  // The ids in `seen` are read along with the material for the prompt, so they tell which state of
  // the pages the answer builds on. Rules wait if either approval or evaluation applies to them.
  return {.request = {.system = in_language(system_prompt(), config_.consolidation.output_language),
                      .messages = {{llm::Role::user,
                                    fmt::format("{}{}{}{}{}{}{}", opening, task, wishes, slots,
                                                titles, header, projection->text)}},
                      .max_tokens = config_.consolidation.max_output_tokens,
                      .temperature = 0.2f},
          .context = {.session = session,
                      .own_slots = own_slots,
                      .is_by_tools_alone = projection->is_by_tools_alone,
                      .rules_must_wait = config_.auto_improve.needs_approval("_rules/") ||
                                         config_.auto_improve.eval.covers("_rules/"),
                      .covered = std::move(projection->covered),
                      .seen = pages::latest_ids(db, session.scope)}};
}

// Asks the model once, then tries to write its accepted pages together, judging them anew after
// each conflict. Admission comes before the preview check, so a preview needs it as well, but it
// ends before the store is read or the model asked.
TopicOutcomes Consolidator::write_topics(const ConsolidationRequest& request) {
  const sessions::Session& session = request.session;
  const llm::Call call = admit(request);
  if (request.is_preview)
    return {{{PageOutcome::What::previewed, page_path::of_session(session.id)}}, {}};
  // The read is over before the model is asked, so the connection is not held during the slow
  // call.
  TopicMaterial material =
      store_.read([&](db::Connection& db) { return gather_topics(db, request); });
  log_consolidator.debug("consolidating session (multi-page)",
                         {{"session", session.id.text()}, {"provider", model_.name()}});
  const TopicPages answer = ask<TopicPages>(model_, material.request, call);

  // Other sessions end at the same time, and tell of the same things.
  constexpr int most_attempts = 10;
  // The loop has no condition of its own: it ends by a return, or by the throw when the tenth
  // attempt conflicts too.
  for (int attempt = 1;; ++attempt) {
    // Acceptance depends on the seen pages, which a conflict changes, so it is repeated for each
    // attempt. The outcomes start afresh as well, or pages left out would be listed twice.
    AcceptedPages accepted =
        store_.read([&](db::Connection& db) { return acceptable(db, answer, material.context); });
    TopicOutcomes outcomes{.left_out = std::move(accepted.left_out)};
    // With nothing to write, neither the time of writing nor a checkpoint is recorded.
    if (accepted.writes.empty()) return outcomes;
    const Wiki::Outcome written = wiki_.write_all(
        accepted.writes, request.caller,
        [&](db::Connection& db, const std::vector<Uuid>&) { sources::require(db, session.scope, {&session.id, 1}); });
    if (const auto* conflict = std::get_if<pages::Conflict>(&written)) {
      const std::string& path = accepted.writes[conflict->index].page.path;
      if (attempt == most_attempts)
        throw ConsolidateError(ConsolidateError::Kind::session_page_contended, session.id.text());
      // The next attempt must start from the page's present state, or it would meet the same
      // conflict again. Without a latest version the path is forgotten, so the page counts as
      // unseen.
      if (conflict->latest)
        material.context.seen[path] = *conflict->latest;
      else
        material.context.seen.erase(path);
      continue;
    }
    written_at_ = now_micros();
    // The ids of the written pages stand in the order of the writes, so one index serves both. The
    // writes are not needed after this, so their texts can be moved out.
    for (std::size_t i = 0; i < accepted.writes.size(); ++i) {
      PageWrite& page = accepted.writes[i].page;
      outcomes.pages.push_back({PageOutcome::What::written, std::move(page.path),
                                *std::move(page.title), std::move(page.body),
                                tags_of(page.frontmatter),
                                std::get<std::vector<Uuid>>(written)[i]});
    }
    leave_checkpoint(fmt::format(
        "consolidate-batch(session {}): {} page(s) — {}", session.id.text().substr(0, 8),
        outcomes.pages.size(), first_characters(text::collapse_white_space(answer.rationale), 60)));
    return outcomes;
  }
}

}  // namespace orvane::knowledge

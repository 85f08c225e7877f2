/*
 * Lays the pages of several ended sessions side by side in one prompt and puts it to the model.
 * review_experience loads the material and the session pages, drops the pages that say too little,
 * and stops with a summary when too few are left or the prompt can't fit. The prompt's sections
 * draw on one budget: the existing knowledge takes its parts first, and the session summaries
 * share what remains. answer_question then fills in the rest of the report.
 */
#include "knowledge/reviews/experience.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/embedded.h"
#include "base/log.h"
#include "base/text.h"
#include "core/clip.h"
#include "core/page_path.h"
#include "knowledge/sessions/low_information.h"
#include "knowledge/sessions/prompt_sections.h"
#include "store/sessions/listing.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_review{"orvane_consolidate::auto_improve"};

struct Told {
  sessions::Session session;
  std::string header;
  std::string body;
};

// Goes through the ended sessions 50 at a time. A session without a page is passed over and
// doesn't count, so more sessions may be listed than are gathered.
std::vector<Told> gather(db::Connection& db, const Scope& scope, std::uint64_t most) {
  constexpr std::int64_t step = 50;
  std::vector<Told> told;
  for (std::int64_t offset = 0; told.size() < most; offset += step) {
    const auto entries = sessions::list(db, scope, Reader::everything().sessions,
                                        {.state = sessions::State::ended}, step, offset);
    for (const sessions::Entry& entry : entries) {
      const Uuid id = *Uuid::parse(entry.session_id);
      const auto page = pages::latest(db, scope, page_path::of_session(id));
      // The loop outside looks at the size only between steps, so the limit has to hold within a
      // step too.
      if (!page || told.size() == most) continue;
      told.push_back({*sessions::find(db, id),
                      fmt::format("### Session started {} — {}\n\n", entry.started_at, page->title),
                      without_observation_index(page->body)});
    }
    // A step that isn't full was the last one.
    if (std::ssize(entries) < step) break;
  }
  return told;
}

// Each gets its share of the room that those before it have left.
std::string summaries(const std::vector<Told>& told, std::size_t room,
                      std::vector<std::string>& warnings) {
  constexpr std::string_view marker = "\n[truncated]";
  std::string text;
  bool is_cut = false;
  for (std::size_t i = 0; i < told.size(); ++i) {
    // With a room of 900 and three sessions the first may take 300. If it needs only 100, the
    // second may take 800 / 2 = 400. The last may take all that is left.
    const std::size_t share = room / (told.size() - i);
    // The marker has 12 bytes. A share no larger than that would leave no room for text beside it,
    // so the section ends here.
    if (told[i].body.size() > share && share <= marker.size()) break;
    const std::string body = cut_with_marker(told[i].body, share, marker);
    is_cut |= body.size() < told[i].body.size();
    text += fmt::format("{}{}\n\n", told[i].header, body);
    // Headers and blank lines aren't taken off, as review_experience has already set them aside in
    // fixed.
    room = left_of(room, body.size());
  }
  if (is_cut) warnings.push_back("session summary truncated by input budget");
  return text;
}

// Besides returning the text, stores in the question which paths may be patched. Of a room of 8000
// the recent pages are given 1000, the patchable ones 2000 and the rejections 1000. The global
// pages have no limit here, but their size counts against the summaries.
std::string prompt(const std::vector<Told>& told, std::size_t room,
                   const AutoImproveSettings& settings, ReviewQuestion& question,
                   std::vector<std::string>& warnings) {
  const ReviewMaterial& material = question.material;
  const std::string recent = recent_pages_section(material.pages, room / 8, warnings);
  const std::string global =
      material.global_pages.empty()
          ? ""
          : fmt::format("\n## Standing _global pages (read-only, never restate)\n\n{}",
                        page_list(material.global_pages));
  PatchableSection patchable =
      patchable_section(material.patchable, settings.max_patchable_body_chars, room / 4, warnings);
  const std::string rejections = rejections_section(material.rejections, room / 8);
  question.patchable_paths = std::move(patchable.paths);
  room = left_of(room, recent.size() + global.size() + patchable.text.size() + rejections.size());
  return fmt::format(
      "You are reviewing MULTIPLE session summaries of one project side by side. Propose only "
      "knowledge that is visible ACROSS sessions.\n\n"
      "## Recent wiki pages (existing knowledge)\n\n{}{}\n"
      "## Patchable pages (may be edited in place)\n\n{}\n"
      "## Previously rejected proposals (do not repeat)\n\n{}\n"
      "## Session summaries, newest first\n\n{}",
      recent, global, patchable.text, rejections, summaries(told, room, warnings));
}

void leave_out_empty(std::vector<Told>& told, const EntropyFilterConfig& filter,
                     std::vector<std::string>& warnings) {
  // The body is judged without its observation index, which gather has taken out.
  const auto left_out = std::erase_if(told, [&](const Told& session) {
    const auto reason = low_information(session.body, filter);
    if (reason)
      log_review.debug("experience pass: skipping low-information session page from consolidation",
                       {{"session", session.session.id.text()}, {"reason", *reason}});
    return reason.has_value();
  });
  if (left_out > 0)
    warnings.push_back(fmt::format(
        "entropy filter skipped {} low-information session page(s) from consolidation", left_out));
}

}  // namespace

ReviewReport review_experience(const Reviewing& reviewing, const Scope& scope) {
  const AutoImproveSettings& settings = reviewing.settings;
  const AutoImproveSchedulerSettings& schedule = settings.scheduler;
  ReviewReport report;
  ReviewQuestion question{
      .workload = llm::Workload::experience,
      .scope = scope,
      .system = in_language(embedded::text("knowledge/prompts/experience.txt"),
                            reviewing.config.consolidation.output_language)};
  std::vector<Told> told = reviewing.store.read([&](db::Connection& db) {
    question.material = ReviewMaterial::load(db, scope, settings);
    return gather(db, scope, schedule.experience_sessions);
  });
  // Has to come before the count below: pages that say too little don't help to reach the required
  // number.
  leave_out_empty(told, schedule.experience_entropy_filter, report.warnings);
  report.label = fmt::format("experience:{}-sessions", told.size());
  // There are never more than are gathered. One alone has its own review.
  const std::uint64_t required = std::max<std::uint64_t>(
      std::min(schedule.experience_every_sessions, schedule.experience_sessions), 2);
  // With experience_every_sessions at 5 and experience_sessions at 3, three pages are enough. With
  // either of them at 1, two are still required.
  if (told.size() < required) {
    report.summary = fmt::format("experience pass skipped: {} session page(s) found, {} required",
                                 told.size(), required);
    return report;
  }

  std::size_t fixed = 0;
  for (const Told& session : told) {
    // The 2 stands for the two line breaks that summaries puts after a body.
    fixed += session.header.size() + 2;
    question.told.push_back(session.session);
    report.compared.push_back(session.session.id);
  }
  const std::size_t room =
      left_of(room_for_prompt(settings.max_input_tokens, question.system), fixed + reserve);
  question.prompt = prompt(told, room, settings, question, report.warnings);
  report.estimated_input_tokens = estimate_tokens(question.system, question.prompt);
  // The estimate is checked as well as the room, since the global pages can take more than there
  // was. It is already in the report, so a skipped pass shows its size too.
  if (room == 0 || report.estimated_input_tokens > settings.max_input_tokens) {
    report.warnings.push_back(
        "experience pass skipped: input budget cannot fit the session context");
    report.summary = "experience pass skipped: input budget is too small";
    return report;
  }
  answer_question(reviewing, std::move(question), "experience pass", report);
  return report;
}

}  // namespace orvane::knowledge

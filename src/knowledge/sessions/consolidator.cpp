/*
 * Gets a session's page written by a model and stored without running over what others did
 * meanwhile. Both public calls go through `share`, which gives equal requests one answer. For a
 * single page, `write_page` asks for admission, lets `gather` collect the question in one read of
 * the store, asks the model with the store free, and hands the answer to `write`. `Material`
 * travels along that path: it holds the page as it was seen, which is the condition for replacing
 * it. If that has changed, `write` looks again and tries anew with the same answer.
 */
#include "knowledge/sessions/consolidator.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/log.h"
#include "base/text.h"
#include "core/clip.h"
#include "core/page_path.h"
#include "knowledge/ask.h"
#include "knowledge/error.h"
#include "knowledge/sessions/link_guard.h"
#include "knowledge/sessions/long_session.h"
#include "knowledge/sessions/page.h"
#include "knowledge/sessions/projection.h"
#include "knowledge/sessions/prompt_sections.h"
#include "store/search/project_snapshot.h"
#include "store/sessions/sources.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_consolidator{"orvane_consolidate::consolidator"};

using Kind = ConsolidateError::Kind;

// The property of a page that was made of a long session: to read it again costs a lot.
constexpr std::string_view marking = "consolidation_marker";

}  // namespace

// People may have edited the frontmatter, so a value that is no list gives no tags, and entries
// that are no strings are passed over.
std::vector<std::string> tags_of(const json::Value& frontmatter) {
  std::vector<std::string> tags;
  const json::Value* listed = json::find(frontmatter, "tags");
  if (listed && listed->is_array())
    for (const json::Value& tag : listed->get_array())
      if (tag.is_string()) tags.emplace_back(tag.get_string());
  return tags;
}

// The project's names are read first, in a read of their own, so that the store is not held while
// the admission chain is asked. The result is the call under which the model is then asked.
llm::Call Consolidator::admit(const ConsolidationRequest& request) const {
  const sessions::Session& session = request.session;
  const projects::Project project =
      store_.read([&](db::Connection& db) { return projects::require(db, session.scope); });
  admission_.admit({.workspace = project.workspace_name,
                    .project = project.name,
                    .actor = request.caller.actor,
                    .op = AdmissionOp::consolidate,
                    .skipped_webhooks = request.caller.skipped_webhooks},
                   page_path::of_session(session.id));
  return {.workload = llm::Workload::consolidation,
          .scope = {project.workspace_name, project.name, session.actor().user},
          .stop = request.stop,
          .is_awaited = request.is_awaited};
}

// --- What every request tells --------------------------------------------------------------------

std::size_t Consolidator::characters_of(std::uint64_t tokens) const {
  constexpr double characters_per_token = 3, most = 1e12;
  const double characters = static_cast<double>(tokens) * characters_per_token;
  // With 100,000 tokens and a margin of 0.8 this gives 240,000 characters. The clamp comes before
  // the cast, because casting a negative or far too large double to an unsigned integer is
  // undefined.
  return static_cast<std::size_t>(
      std::clamp(characters * config_.consolidation.input_token_safety_margin, 0.0, most));
}

Consolidator::Room Consolidator::room(std::size_t fixed) const {
  constexpr std::size_t most_beside = 20'000;
  const std::size_t all = characters_of(config_.consolidation.max_input_tokens);
  // Sizes are unsigned, so a plain minus would wrap to a huge number where the fixed text alone is
  // longer than the limit.
  const std::size_t left = left_of(all, fixed + reserve);
  // Other things get a twentieth of the whole at most: 15,000 of 300,000 characters. From 400,000
  // on the fixed limit of 20,000 decides, and in a tight request what is left after a second
  // reserve.
  return {left, std::min({all / 20, left_of(left, reserve), most_beside})};
}

std::vector<std::string> Consolidator::other_titles(db::Connection& db, const sessions::Session& session,
                                                    const Reader& reader) {
  constexpr std::uint64_t most = 16;
  const std::string own_path = page_path::of_session(session.id);
  std::vector<std::string> titles;
  // The session's own page is sorted out after the reading, so fifteen titles come back if it was
  // among the sixteen. Its text goes into the question separately.
  for (SnapshotPage& page : recent_pages(db, session.scope, reader, most))
    if (page.path != own_path) titles.push_back(std::move(page.title));
  return titles;
}

// --- The session's page --------------------------------------------------------------------------

struct Consolidator::Material {
  // Empty while nothing stands at the session's path. Its id is what `write` expects to find there
  // still.
  std::optional<pages::Page> page{};
  // Set only when there is a page: `write` then returns that page and stores nothing.
  bool stays = false;
  std::string note{};  // of a person, which stays too
  // The whole question for a session that fits into one. For one that is read in parts,
  // `write_page` replaces the message and keeps the rest.
  llm::Request request{};
  std::vector<Uuid> covered{};  // observations that it tells of
  // Where it leaves something out: what else to tell of a session that is read in parts, and the
  // room for it.
  bool is_complete = true;
  std::string beside{};
  std::size_t room = 0;
  // Output language and preferences. They go into the mark of a page made of parts, so that other
  // wishes can lead to another page.
  std::string wishes{};
  std::string mark{};  // see LongSession::mark
};

// Instructions in the request win over the project's page even when they are blank: the result is
// then empty and the project's page is not looked at.
std::optional<std::string> Consolidator::preferences(db::Connection& db,
                                                     const ConsolidationRequest& request) const {
  constexpr std::size_t most = 2000;
  constexpr std::string_view note = "\n[truncated]";
  std::string wanted;
  if (request.instructions) {
    wanted = *request.instructions;
  } else if (auto page = pages::latest(db, request.session.scope, "_prompts/consolidation.md")) {
    if (!page->is_expired()) wanted = std::move(page->body);
  }
  // Cleaned before it is measured, so that the limit holds for what the model gets to see.
  wanted = sanitizer_.clean(wanted);
  if (text::count_code_points(wanted) > most)
    wanted = fmt::format("{}{}", first_characters(wanted, most - note.size()), note);
  const std::string_view text = text::trim(wanted);
  return text.empty() ? std::nullopt : std::optional(std::string(text));
}

// Sets page, note and `stays` together, since the last two follow from the first. `write` calls it
// again on used material, so no value may be left over from the earlier look. A page with a
// person's note does not stay: it is written anew and the note goes below it.
void Consolidator::look_at_page(db::Connection& db, const sessions::Session& session,
                                Material& material) {
  material.page = pages::latest(db, session.scope, page_path::of_session(session.id));
  material.note = material.page ? person_note(db, session, *material.page).value_or("") : "";
  material.stays =
      material.page && material.note.empty() && is_own_work(db, session, *material.page);
}

Consolidator::Material Consolidator::gather(db::Connection& db,
                                            const ConsolidationRequest& request) const {
  const sessions::Session& session = request.session;
  Material material;
  look_at_page(db, session, material);
  // The question is still empty here, so callers have to test `stays` before they use it.
  if (material.stays) return material;

  const std::string header =
      fmt::format("Session id: {}\nObservations (in order):\n\n", session.id.text());
  // The schema takes room too, though it stands in none of the messages.
  auto [all, beside] =
      room(text::count_code_points(header) + text::count_code_points(page_prompt()) +
           schema_length(CompiledPage::table()));
  // Charges each section to both budgets, so the order decides who gets what. Of 20,000 characters
  // beside, the wishes may have 10,000; if they take 2,000, the titles may have 9,000; if those
  // take 1,000, 17,000 are left for the present page.
  const auto take = [&](std::string section) {
    const std::size_t length = text::count_code_points(section);
    all = left_of(all, length);
    beside = left_of(beside, length);
    return section;
  };
  const std::string wishes = take(preferences_section(preferences(db, request), beside / 2));
  const Reader owner = Reader::of({.actor = session.actor()}, {.is_unrestricted = true}, config_.slots);
  const std::string titles = take(titles_section(other_titles(db, session, owner), beside / 2));
  const std::string present =
      take(present_page_section(material.page ? material.page->body : "", beside));

  // Comes after the sections, because the observations get all the room that those have left.
  auto projection = project(db, {session.id, session.scope},
                            {.purpose = "single-page consolidation",
                             .budget = all,
                             .keeps_literals = config_.consolidation.verbatim_residue});
  if (!projection) throw ConsolidateError(Kind::empty_session, session.id.text());
  material.covered = std::move(projection->covered);
  material.is_complete = projection->is_complete();
  material.beside = present + titles + wishes;
  material.wishes =
      fmt::format("{}\n{}", config_.consolidation.output_language.value_or(""), wishes);
  // Read only now that every section has been taken off: the evidence from the parts goes where
  // the observations would have gone.
  material.room = all;
  material.request = {
      .system = in_language(page_prompt(), config_.consolidation.output_language),
      .messages = {{llm::Role::user, wishes + present + titles + header + projection->text}},
      .max_tokens = config_.consolidation.max_output_tokens,
      .temperature = 0.2f};
  return material;
}

// The number of observations is part of it, so a session that has gone on is another question:
// "<id> 12 " becomes "<id> 13 ". Whether somebody waits makes no difference.
std::string Consolidator::question_of(const ConsolidationRequest& request) const {
  const std::int64_t events = store_.read(
      [&](db::Connection& db) { return sessions::count_observations(db, request.session.id); });
  return fmt::format("{} {} {}", request.session.id.text(), events,
                     request.instructions.value_or(""));
}

template <class Outcome>
Outcome Consolidator::share(SharedAnswers<Outcome>& answers, const ConsolidationRequest& request,
                            Outcome (Consolidator::*write)(const ConsolidationRequest&)) {
  // A preview stays outside the shared answers, so that nobody who wants the page is handed its
  // result.
  if (request.is_preview) return (this->*write)(request);
  ConsolidationRequest lasting = request;
  // With somebody waiting there are two stops: theirs ends only the waiting, and the work listens
  // to `stopping_`. With nobody waiting the request's own stop reaches the work.
  if (request.is_awaited) lasting.stop = stopping_.get_token();
  return answers.get(question_of(request), request.is_awaited ? request.stop : std::stop_token(),
                     [&] { return (this->*write)(lasting); });
}

PageOutcome Consolidator::consolidate(const ConsolidationRequest& request) {
  return share(pages_, request, &Consolidator::write_page);
}

TopicOutcomes Consolidator::consolidate_by_topic(const ConsolidationRequest& request) {
  return share(topics_, request, &Consolidator::write_topics);
}

PageOutcome Consolidator::write_page(const ConsolidationRequest& request) {
  const sessions::Session& session = request.session;
  const llm::Call call = admit(request);  // before anything is paid for
  // Stands after `admit`, so a preview also shows when the page would be refused.
  if (request.is_preview) return {PageOutcome::What::previewed, page_path::of_session(session.id)};

  Material material = store_.read([&](db::Connection& db) { return gather(db, request); });
  if (material.stays) return write(request, {}, std::move(material));
  log_consolidator.debug(
      "consolidating session",
      {{"session", session.id.text()}, {"provider", model_.name()}, {"model", model_.model()}});
  const observations::Part part{session.id, session.scope};
  std::optional<LongSession> in_parts;
  // Parts are used only if a size for them is set and the projection had to leave something out. A
  // session that fits is asked about once.
  if (config_.consolidation.chunk_input_tokens > 0 && !material.is_complete)
    in_parts.emplace(store_, model_, call, part,
                     LongSession::Limits{characters_of(config_.consolidation.max_input_tokens),
                                         characters_of(config_.consolidation.chunk_input_tokens)});
  // A session that goes on is read again, and its first parts are still the same then.
  const auto forget = [&] {
    if (in_parts && session.ended_at) in_parts->forget();
  };
  const std::string mark = in_parts ? in_parts->mark(material.wishes) : "";
  // The page carries the mark that would be written now, so another reading would bring nothing
  // new, and no model is asked.
  if (in_parts && material.page && json::text_of(material.page->frontmatter, marking) == mark) {
    forget();  // whoever wrote the page may have been stopped before
    material.stays = true;
    return write(request, {}, std::move(material));
  }
  // Without evidence the shortened projection from `gather` is asked about instead, with its own
  // list of observations.
  const auto evidence = in_parts ? in_parts->evidence(material.room) : std::nullopt;
  if (evidence) {
    material.mark = mark;
    material.request.messages.front().text =
        fmt::format("Session id: {}\n{}{}", session.id.text(), *evidence, material.beside);
    // The page now rests on what the parts cite and no longer on the projection.
    material.covered = in_parts->cited();
  }
  CompiledPage page = evidence ? in_parts->compile(material.request)
                               : ask<CompiledPage>(model_, material.request, call);
  page.title = sanitizer_.clean(page.title);  // nothing may be left of it
  // Tested after the cleaning, because a title of nothing but control characters is blank only
  // then.
  if (text::is_blank(page.title) || text::is_blank(page.body_markdown)) {
    // Otherwise the next request could be given the same useless page again instead of a new one.
    if (evidence) in_parts->refuse_page();
    throw ConsolidateError(Kind::serde, "the page has no title or no text");
  }
  PageOutcome outcome = write(request, std::move(page), std::move(material));
  // Only after the page is stored: if `write` throws, what was read in parts is still there for
  // the next try.
  forget();
  return outcome;
}

// Each round that is lost to another writer renews only what is known of the present page. The
// model's answer is used again, which is why `compiled` is copied into `page_write` and not moved.
PageOutcome Consolidator::write(const ConsolidationRequest& request, CompiledPage compiled,
                                Material material) {
  const sessions::Session& session = request.session;
  const std::string path = page_path::of_session(session.id);
  for (int tries_left = 3; tries_left > 0; --tries_left) {
    if (material.stays) {
      pages::Page& page = *material.page;
      // Whoever waits is told by an error that a pin is in the way; without anybody waiting the
      // page is just reported as kept.
      if (page.pinned && request.is_awaited)
        throw ConsolidateError(Kind::session_page_pinned, session.id.text());
      return {PageOutcome::What::kept,   path,   std::move(page.title), std::move(page.body),
              tags_of(page.frontmatter), page.id};
    }
    // Done anew in each round, because free titles and live links depend on what the store holds
    // at that moment.
    PageWrite page = store_.read([&](db::Connection& db) {
      PageWrite write = page_write(db, session, compiled);
      remove_dead_links(db, write.scope, write.path, write.body, write.frontmatter);
      return write;
    });
    if (!material.note.empty()) {
      // A rule sets the note apart from the model's text, unless the note brings a heading of its
      // own.
      page.body +=
          fmt::format("\n\n{}{}\n", material.note.starts_with('#') ? "" : "---\n\n", material.note);
      page.frontmatter.get_object().erase("consolidated");  // it is the person's from now on
    }
    if (!material.mark.empty()) page.frontmatter.get_object()[marking] = material.mark;
    page.evidence = {{PageEvidenceKind::session, session.id.text(), material.covered}};
    // Filled before the page is moved into the wiki call below. The title is the stored one, which
    // may have got an addition.
    PageOutcome outcome{PageOutcome::What::written, path, *page.title, page.body, compiled.tags};
    // No id says that nothing was there; a page that has appeared since is then a conflict too.
    const pages::Seen seen{material.page ? std::optional(material.page->id) : std::nullopt};
    // The check at the end belongs to the same write: a session that was forgotten or moved while
    // the model was answering makes it throw, and no page is left behind.
    const Wiki::Outcome written = wiki_.write_all(
        {{std::move(page), seen}}, request.caller,
        [&](db::Connection& db, const std::vector<Uuid>&) { sources::require(db, session.scope, {&session.id, 1}); });
    if (const auto* versions = std::get_if<std::vector<Uuid>>(&written)) {
      outcome.version = versions->front();
      written_at_ = now_micros();
      leave_checkpoint(fmt::format("consolidate(session {}): {}", session.id.text().substr(0, 8),
                                   first_characters(outcome.title, 60)));
      log_consolidator.info("session consolidated via LLM",
                            {{"session", session.id.text()}, {"page", outcome.version->text()}});
      return outcome;
    }
    // Somebody has written the page meanwhile. Rules may have, because the session went on.
    const bool was_there = material.page.has_value();
    store_.read([&](db::Connection& db) { look_at_page(db, session, material); });
    // What somebody has just removed comes back only for those who ask for it.
    if (was_there && !material.page && !request.is_awaited) return {PageOutcome::What::kept, path};
  }
  throw ConsolidateError(Kind::session_page_contended, session.id.text());
}

}  // namespace orvane::knowledge

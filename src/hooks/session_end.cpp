/*
 * Ends a session, or checkpoints it while it stays open: writes its page, leaves a handoff for
 * whoever goes on, and queues work for a model. Pages are written and admission is asked before
 * the database write that closes the session; notices go out after it, so they tell only of what
 * was stored. Work in other projects gets handoffs of its own there. Two sweeps deal with sessions
 * that fell silent, and log the failure of one before they go on to the next. Requested ends and
 * checkpoints share a queued commit, while the idle sweep makes its own.
 */
#include "hooks/session_end.h"

#include <fmt/format.h>
#include <ranges>

#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "core/page_path.h"
#include "core/prompt_parts.h"
#include "store/people/audit_log.h"
#include "store/projects/lookup.h"
#include "store/projects/successor.h"
#include "store/sessions/consolidation_queue.h"
#include "store/sessions/handoffs.h"
#include "store/sessions/ingest_keys.h"
#include "store/sessions/latest_work.h"
#include "store/sessions/listing.h"
#include "store/sessions/managed_runs.h"

namespace orvane::hooks {

using knowledge::SessionPage;
using knowledge::SessionStory;

namespace {

constexpr log::Target log_hooks{"orvane_hooks::router"};
constexpr log::Target log_idle{"orvane_hooks::idle_end"};

// A session that is ending at this moment is left to the request that ends it.
constexpr Micros longest_end = 60 * micros_per_second;

constexpr std::size_t longest_request = 500;

// What to go on with.
std::string next_step(const SessionStory& story) {
  // For a request "Add a cache" and a last prompt "yes" this gives "Continue from: Add a cache",
  // and `outcome` tells how the "yes" ended. If both are the same, the beginning itself tells
  // whether it was done.
  const std::string_view beginning = story.request != story.last_prompt ? "Continue from"
                                     : story.is_last_done               ? "Continue from last request"
                                                                        : "Continue from (mid-task exit)";
  return fmt::format("{}: {}", beginning, in_short(story.request, longest_request));
}

// Whether there is anything left to do of it.
std::string outcome(const SessionStory& story) {
  const std::string which = story.request == story.last_prompt
                                ? "The last request"
                                : fmt::format("The last prompt, \"{}\",", in_short(story.last_prompt, longest_request));
  return fmt::format("{} was {}.", which, story.is_last_done ? "answered" : "not finished");
}

// The project may have moved, or joined another, since somebody has read the session.
handoffs::NewHandoff handoff_of(db::Connection& db, const sessions::Session& session, const SessionStory& story) {
  handoffs::NewHandoff handoff{.scope = projects::present_place(db, session.scope),
                               .from_agent = session.agent,
                               .from_session = session.id,
                               .directory = session.directory,
                               .owner = session.owner.value_or(""),
                               .summary = story.title,
                               .files_touched = story.files};
  std::string facts = knowledge::summary_sentence(story);
  if (!story.last_prompt.empty()) {
    handoff.next_steps = {next_step(story)};
    facts.append(facts.empty() ? "" : " ").append(outcome(story));
  }
  // Makes up to three paragraphs: the title, the facts with the outcome, and the last answer.
  // Empty ones leave no gap.
  for (const std::string& more : {facts, story.last_answer})
    if (!more.empty()) handoff.summary.append("\n\n").append(more);
  return handoff;
}

// What the session did in another project than its own. Nothing if it only had a look there: that is no work
// to go on with, and must not take the place of some that is.
std::optional<SessionStory> story_of_visit(db::Connection& db, const sessions::Session& session,
                                           const Scope& project) {
  SessionStory story = knowledge::session_story(db, {session.id, project});
  // A visit counts if something was asked in that project, or if it is the session's main one
  // although nothing was asked there.
  if (!story.is_asked_here && sessions::main_project(db, session.id) != project) return std::nullopt;
  if (!story.last_prompt.empty()) return story;
  // Asked for at home, done there.
  SessionStory asked = knowledge::session_story(db, {session.id, session.scope});
  // Only what was said comes from home. The other fields, such as the files, stay those of the
  // visited project.
  story.title = std::move(asked.title);
  story.last_prompt = std::move(asked.last_prompt);
  story.request = std::move(asked.request);
  story.is_last_done = asked.is_last_done;
  story.last_answer = std::move(asked.last_answer);
  return story;
}

}  // namespace

// --- Pages ---------------------------------------------------------------------------------------

SessionPage SessionEnds::write_page(const sessions::Session& session) {
  SessionPage page = knowledge::write_session_page(wiki_, session);
  if (page.is_new) commit_soon();
  return page;
}

void SessionEnds::commit_soon() {
  // The old value decides: of three pages written before the committer runs, the first queues the
  // commit and the others only raise the count to 3.
  if (uncommitted_++ > 0) return;  // a commit is queued that takes this page along
  committer_.run([this] {
    // Reset before the checkpoint, so that a page written while it runs finds 0 and queues a
    // commit of its own. Reset afterwards, that page would be counted but not committed.
    const int pages = uncommitted_.exchange(0);
    if (const auto commit =
            wiki_.history().checkpoint(fmt::format("session end: {} session(s)", pages)))
      log_hooks.debug("wiki auto-commit", {{"commit", *commit}});
  });
}

// --- Ends ----------------------------------------------------------------------------------------

std::variant<AdmissionContext, SessionEnds::NoHandoff> SessionEnds::admit_handoff(
    const sessions::Session& session, bool is_wanted) {
  // The cheap refusals come first, and admission is asked only when nothing else speaks against
  // the handoff. The text returned is the reason that `end` logs.
  if (!config_.handoff.create_on_session_end) return NoHandoff("create_on_session_end disabled");
  if (!is_wanted) return NoHandoff("auto_handoff=0 for this execution");
  bool has_successor = false;
  projects::Project project = store_.read([&](db::Connection& db) {
    has_successor = sessions::has_successor(db, session, now_micros());
    return projects::require(db, projects::present_place(db, session.scope));
  });
  if (has_successor) return NoHandoff("others have gone on since");
  // Names the place where the project is now, since the handoff will be stored there.
  AdmissionContext context{.workspace = std::move(project.workspace_name),
                           .project = std::move(project.name),
                           .actor = session.actor(),
                           .op = AdmissionOp::handoff_begin};
  try {
    admission_.admit(context);
    return context;
  } catch (const AdmissionError& refusal) {
    log_hooks.debug("handoff refused", {{"session", session.id.text()}, {"error", refusal.what()}});
    return NoHandoff("admission refused");
  }
}

void SessionEnds::leave_handoff(const sessions::Session& session, const SessionStory& story,
                                bool is_wanted) {
  const auto admitted = admit_handoff(session, is_wanted);
  const auto* context = std::get_if<AdmissionContext>(&admitted);
  if (!context) return;
  // `handoff_of` looks up the project's place once more within this write, as it may have moved
  // since admission.
  const auto handoff = store_.write("checkpoint_session_handoff", [&](db::Connection& db) {
    return handoffs::leave(db, handoff_of(db, session, story), now_micros());
  });
  if (handoff) admission_.notify(*context);
}

void SessionEnds::hand_on_elsewhere(const sessions::Session& session, bool is_wanted) {
  const auto projects =
      store_.read([&](db::Connection& db) { return sessions::projects_of(db, session.id); });
  for (const Scope& project : projects) {
    // The home project is left to the callers, which have its story from the page.
    if (project == session.scope) continue;
    const auto story =
        store_.read([&](db::Connection& db) { return story_of_visit(db, session, project); });
    if (!story) continue;
    // A copy with the other scope under the same id: place and successors are then looked up for
    // that project, while the handoff still names this session.
    sessions::Session visit = session;
    visit.scope = project;
    visit.directory.reset();  // only where the session began is known
    leave_handoff(visit, *story, is_wanted);
  }
}

void SessionEnds::close(db::Connection& db, const sessions::Session& session, const SessionPage& page,
                        Micros at) const {
  // Ties the end to the page's version and the observations it covers; the work for a model is
  // queued in the same write.
  sessions::end(db, session.id, page.version, at, page.observations);
  if (is_for_model(page)) consolidation_queue::add(db, session.id, now_micros());
}

void SessionEnds::end(const sessions::Session& session, const End& end) {
  hand_on_elsewhere(session, end.leaves_handoff);
  const auto admitted = admit_handoff(session, end.leaves_handoff);
  const auto* handoff = std::get_if<AdmissionContext>(&admitted);
  enum class Result { went_on, ended, handed_on };
  Result result = Result::went_on;
  // What the session's last tools did may be told beside its end, while the page is written.
  for (int tries_left = 3; result == Result::went_on; --tries_left) {
    // The page is written outside the database write, so work can arrive between the two. Such
    // work sends the loop round for a new page.
    const SessionPage page = write_page(session);
    result = store_.write("end_session", [&](db::Connection& db) {
      // The third page is taken as it is: with `tries_left` at 1 this test is skipped, so a
      // session that keeps working cannot put off its end for ever.
      if (tries_left > 1 && sessions::has_work(db, session.id, page.observations))
        return Result::went_on;
      const Micros now = now_micros();
      // The key is completed before the test for a second end, so a repeated request is marked as
      // done too.
      if (end.key) ingest_keys::complete(db, session.scope.project, *end.key, now);
      if (sessions::has_rested(db, session.id)) return Result::ended;  // its end was sent twice
      const bool is_handed_on =
          handoff && handoffs::leave(db, handoff_of(db, session, page.story), now);
      close(db, session, page, end.at);
      return is_handed_on ? Result::handed_on : Result::ended;
    });
  }
  // Called after the write, when a job that was added can be found. It is not asked whether there
  // was one.
  if (has_queued_) has_queued_();
  if (result == Result::handed_on) admission_.notify(*handoff);
  if (const auto* reason = std::get_if<NoHandoff>(&admitted)) {
    log_hooks.info(
        fmt::format("session ended; summary page written without a handoff ({})", *reason),
        {{"session", session.id.text()}, {"page", page_path::of_session(session.id)}});
  }
}

void SessionEnds::save(const sessions::Session& session, bool leaves_handoff) {
  // The session goes on, so a failed checkpoint is logged and not passed to the caller; `end` lets
  // its errors out.
  try {
    const SessionPage page = write_page(session);
    leave_handoff(session, page.story, leaves_handoff);
    hand_on_elsewhere(session, leaves_handoff);
  } catch (const std::exception& error) {
    log_hooks.warn("session checkpoint failed; continuing",
                   {{"session", session.id.text()}, {"error", describe(error)}});
  }
}

void SessionEnds::queue(const sessions::Session& session) {
  // The setting is for ends alone. What an agent forgets in the middle would be lost to it.
  if (!has_model_ && !config_.consolidate_on_session_end) return;
  store_.write("enqueue_session_checkpoint",
               [&](db::Connection& db) { consolidation_queue::add_open(db, session.id, now_micros()); });
  if (has_queued_) has_queued_();
}

// --- Sessions that fell silent -------------------------------------------------------------------

void SessionEnds::write_pages(const std::stop_token& stop) {
  constexpr Micros rest = 900 * micros_per_second;
  constexpr std::size_t most_at_once = 200;  // after an upgrade there are years of them
  constexpr Micros news = 7 * micros_per_day;  // what is older costs a model's work only if somebody asks for it
  const auto resting = store_.read(
      [&](db::Connection& db) { return sessions::without_page(db, now_micros() - rest, most_at_once); });
  for (const sessions::Silent& silent : std::views::reverse(resting)) {  // the latest page tells of the latest work
    if (stop.stop_requested()) return;
    try {
      const SessionPage page = write_page(silent.session);
      store_.write("note_session_page", [&](db::Connection& db) {
        // Comes after the page was written. A failure before this leaves the session without the
        // note, so a later sweep can take it again.
        sessions::note_page(db, silent);
        // A session silent for 8 days gets its page but no model's work.
        if (silent.since > now_micros() - news && is_for_model(page))
          consolidation_queue::add_open(db, silent.session.id, now_micros());
      });
    } catch (const std::exception& error) {
      log_idle.warn("the page of a session that rests could not be written; trying again later",
                    {{"session", silent.session.id.text()}, {"error", describe(error)}});
    }
  }
  if (!resting.empty() && has_queued_) has_queued_();
}

void SessionEnds::end_silent(const std::stop_token& stop) {
  constexpr int most_at_once = 25;  // of which each is a page to write
  const Micros now = now_micros();
  // With 0 hours the bound passed below is 0 and not `now`, so the setting does not make every
  // session count as silent at once.
  const Micros idle = config_.sessions.idle_end_after_hours * micros_per_hour;
  Silenced done;
  // Silence does not mean the end of a session whose managed run is at work; these are passed over
  // below.
  const std::set<Uuid> at_work =
      store_.read([&](db::Connection& db) { return managed_runs::sessions_at_work(db, now); });
  for (const sessions::Silent& silent : store_.read([&](db::Connection& db) {
         return sessions::silent(db, idle > 0 ? now - idle : 0, now - longest_end);
       })) {
    // Skipped sessions do not count towards the 25, so some whose pages keep failing cannot use up
    // the tick for the others.
    if (stop.stop_requested() || done.ended + done.lifecycle_only == most_at_once) break;
    if (at_work.contains(silent.session.id)) continue;
    try {
      end_if_silent(silent, done);
    } catch (const std::exception& error) {
      ++done.skipped;
      log_idle.warn("idle end: summary page failed; session stays open for the next tick",
                    {{"session", silent.session.id.text()}, {"error", describe(error)}});
    }
  }
  // One commit for the whole tick. That is why `end_if_silent` writes its pages itself and not
  // through `write_page`, which would queue commits too.
  if (done.pages_written > 0)
    wiki_.history().checkpoint(
        fmt::format("idle session end: {} session(s)", done.pages_written));
  if (done.ended + done.lifecycle_only > 0) {
    log_idle.info("idle session auto-end tick", {{"ended", done.ended},
                                                 {"lifecycle_only", done.lifecycle_only},
                                                 {"skipped", done.skipped},
                                                 {"pages_written", done.pages_written}});
  }
}

void SessionEnds::end_if_silent(const sessions::Silent& silent, Silenced& done) {
  const sessions::Session& session = silent.session;
  const bool has_work =
      store_.read([&](db::Connection& db) { return sessions::has_work(db, session.id); });
  // A session without work gets no page and no handoff, and is closed by `end_without_work` below.
  const SessionPage page =
      has_work ? knowledge::write_session_page(wiki_, session) : SessionPage();
  done.pages_written += page.is_new;
  const bool leaves_handoff = has_work && !session.is_automated;
  hand_on_elsewhere(session, leaves_handoff);
  const auto admitted = admit_handoff(session, leaves_handoff);
  const auto* handoff = std::get_if<AdmissionContext>(&admitted);
  bool is_handed_on = false;
  const auto end = [&](db::Connection& db) {
    // It may have gone on meanwhile, or ended by itself.
    if (!sessions::is_still(db, silent)) return false;
    const Micros now = now_micros();
    if (has_work) {
      if (handoff)
        is_handed_on = handoffs::leave(db, handoff_of(db, session, page.story), now).has_value();
      close(db, session, page, now);
    } else {
      sessions::end_without_work(db, session.id, now);
    }
    audit::record(db,
                  {.op = "idle_session_end",
                   .workspace = session.scope.workspace,
                   .project = session.scope.project,
                   .page = page.version,
                   .detail = json::write({{"session_id", session.id.text()},
                                          {"action", has_work ? "substantive" : "lifecycle_only"},
                                          {"last_activity_us", silent.since}})},
                  now);
    return true;
  };
  // Work whose page has no version is not closed: `end` is not even run, and the session counts as
  // skipped and stays open for a later tick.
  const bool can_end = !has_work || page.version;
  const bool has_ended = can_end && store_.write("idle_session_end", end);
  if (is_handed_on) admission_.notify(*handoff);
  // The conditional picks the one counter to raise; `pages_written` is apart, so a skipped session
  // may still have added to it.
  ++(!has_ended ? done.skipped : has_work ? done.ended : done.lifecycle_only);
}

}  // namespace orvane::hooks

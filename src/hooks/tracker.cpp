/*
 * Takes events of agents' sessions into the database and does what follows from them. An event
 * first becomes an arrival, with its report and tokens cleaned outside the transaction; then it is
 * stored, which settles its session, project and admission in that order; and at last it is
 * finished, after the commit, where the ledger, the active projects and the session's page are
 * seen to. The arrival carries results and failures from one step to the next, so finishing must
 * follow storing. Many events share transactions, but a failure undoes just the writes of its own
 * event.
 */
#include "hooks/tracker.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/log.h"
#include "core/conversation.h"
#include "core/directory_path.h"
#include "hooks/observation.h"
#include "hooks/session_name.h"
#include "hooks/token_report.h"
#include "store/projects/settings.h"
#include "store/projects/tombstones.h"
#include "store/sessions/attached_runs.h"
#include "store/sessions/events.h"
#include "store/sessions/handoffs.h"
#include "store/sessions/ingest_keys.h"
#include "store/sessions/managed_runs.h"
#include "wiki/event_ledger.h"

namespace orvane::hooks {
namespace {

constexpr log::Target log_hooks{"orvane_hooks::router"};

// Events that are older come from an import, and say nothing of where people work now.
constexpr Micros current_for = micros_per_hour;

// Whether the event belongs where its session began, and not where its directory leads.
bool stays_with(const sessions::Session& session, const Event& event, MidSessionRouting routing,
                const std::optional<std::string>& home) {
  if (event.place.directory.empty()) return true;
  // A session that began in the home directory holds nothing, since unrelated checkouts lie within
  // it. With a root of /a/b, an event in /a/b/src stays, and one in /a/c leaves unless routing is
  // sticky or the session ends.
  const std::string root = session.directory.value_or("");
  if (!is_plain_directory(root) || (home && directory_key(*home) == directory_key(root)))
    return false;
  return is_within(event.place.directory, root) || routing == MidSessionRouting::sticky ||
         event.kind == HookEvent::session_end;
}

std::optional<std::string> moved_from(const Event& event) {
  const json::Value* has_moved = json::find(event.payload, "session_moved");
  const std::string_view from = json::text_of(event.payload, "session_moved_from_cwd");
  // Both the flag and the old directory are needed, and other agents' payloads are not believed in
  // this.
  const bool says_so = event.agent == AgentKind::open_code && has_moved && *has_moved == true;
  return says_so && !from.empty() ? std::optional<std::string>(from) : std::nullopt;
}

// What the event says of its session. The project is found in the database.
sessions::Event report_of(const Event& event, const std::optional<std::string>& owner,
                          const Services& services, Micros now) {
  // An event without a session id gets a random one, so that unrelated events don't gather in one
  // session.
  const Uuid session =
      event.session.empty() ? Uuid::generate() : session_uuid_from_native(event.session);
  // Clocks differ, and what lies in the future would hide all that is done until then.
  const auto occurred_at =
      event.occurred_at ? std::optional(std::min(*event.occurred_at, now)) : std::nullopt;
  const std::string& directory = event.place.directory;
  sessions::Event report{
      .session = {.id = session,
                  .agent = event.agent,
                  .directory = directory.empty() ? std::nullopt : std::optional(directory),
                  .repository_id = event.place.repository_id,
                  .owner = owner,
                  .is_automated = event.is_automated,
                  .started_at = occurred_at.value_or(now)},
      .observation = observation_of(event, services.config, services.sanitizer),
      .visibility = {event.reaches_all_owners, owner},
      .key = event.key,
      .name = session_name(event.payload, services.sanitizer),
      .moved_from = moved_from(event)};
  // The time stays empty here when the event names none, while the session's start falls back to
  // now. arrival_of makes the same fallback for its own use.
  report.observation.session = session;
  report.observation.created_at = occurred_at;
  return report;
}

// Whether the session's page has to tell all that happened until now.
bool asks_for_page(const Event& event) {
  // A true answer also closes the batch in process(), so that the page is written before later
  // events of the session are stored.
  switch (event.kind) {
    case HookEvent::session_end:
    case HookEvent::pre_compact:
    case HookEvent::post_compaction: return true;
    case HookEvent::stop: return event.agent == AgentKind::antigravity_cli;  // reports no ends
    default: return false;
  }
}

// Adds the event to the project's ledger, which people read and nothing depends on.
void note_in_ledger(wiki::Files& files, const Scope& project,
                    const observations::NewObservation& event, Micros at) {
  // The event is committed by now. An exception that left this function would make its sender
  // bring it again, for the sake of a file that can do without the line.
  try {
    wiki::note_event(files, project, {at, std::string(observations::stored_kind(event.kind)), event.title});
  } catch (const std::exception& error) {
    log_hooks.warn("event ledger could not be written", {{"error", error.what()}});
  }
}

// Of an event that will never be stored. Nothing for other failures.
std::optional<Outcome> refusal(const StoreError& error) {
  // Decides between final and temporary failures: with an outcome, the batch goes on and the
  // sender is told; with nothing, store() stops and finish() throws.
  switch (error.kind()) {
    case StoreError::Kind::forbidden: return Outcome::dropped_unauthorized;
    case StoreError::Kind::session_agent_mismatch:
    case StoreError::Kind::session_collision: return Outcome::dropped_collision;
    case StoreError::Kind::session_purged: return Outcome::dropped_invalid;
    default: return std::nullopt;
  }
}

struct Result {
  Outcome outcome;
  std::string_view remark{};  // for the log, where it is worth one
};

Result result_of(sessions::Admission admission) {
  using enum sessions::Admission;
  switch (admission) {
    case stored: return {Outcome::stored};
    case resumed: return {Outcome::resumed, "resuming incomplete keyed hook event"};
    case replayed: return {Outcome::replayed};
    case unknown_end: return {Outcome::ignored_end, "ignoring missing SessionEnd"};
    case foreign_end:
      return {Outcome::ignored_end, "ignoring SessionEnd naming a different scope than its session"};
    // Among others a repeated end, which finish_end treats on its own.
    default: return {Outcome::ignored_end};
  }
}

}  // namespace

const record::Names& names_of(Outcome) {
  using enum Outcome;
  // Built once, at the first call. The parameter is there to choose the overload and its value is
  // not used.
  static const record::Names names("HookIngestOutcome",
                                   {{stored, "stored"},
                                    {replayed, "replayed"},
                                    {resumed, "resumed"},
                                    {ignored_end, "ignored_end"},
                                    {dropped_policy, "dropped_policy"},
                                    {dropped_subagent, "dropped_subagent"},
                                    {dropped_unauthorized, "dropped_unauthorized"},
                                    {dropped_collision, "dropped_collision"},
                                    {dropped_invalid, "dropped_invalid"}});
  return names;
}

std::string_view text_of(Outcome outcome) {
  switch (outcome) {
    case Outcome::dropped_unauthorized: return "capture dropped: author may not write this project";
    case Outcome::dropped_collision: return "hook session collision dropped";
    case Outcome::dropped_invalid: return "hook event of a purged session dropped";
    // Ignored and replayed events read as queued as well, because for their sender there is
    // nothing left to do.
    default: return "queued";
  }
}

// Refers to the event and doesn't copy it, so the event must outlive it. What stands before the
// outcome members is filled by arrival_of, though store() may still change the report's ids and
// scope; the rest is filled within the transaction and read by finish().
struct Tracker::Arrival {
  const Event& event;
  Viewer viewer;
  CallerKey caller;
  Micros now, occurred_at;
  sessions::Event report;
  TokenReport tokens;
  // What became of it.
  sessions::Admitted admitted{};
  std::optional<sessions::Session> needs_page{};  // the session, if it has to be written down now
  std::optional<Uuid> reopened_handoff{};         // that it got and did nothing with
  // Kept instead of thrown, so that the transaction can commit what came before. finish() throws
  // it later; null means that storing went through.
  std::exception_ptr failure{};
};

Outcome Tracker::process(const Event& event, const Caller& caller) {
  Arrival arrival = arrival_of(event, caller);
  store({&arrival, 1});
  return finish(arrival);
}

void Tracker::process(std::span<const Event> events, const Caller& caller,
                      const std::stop_token& stop, std::vector<Outcome>& outcomes) {
  // Others wait for the writer meanwhile.
  constexpr std::size_t most_in_transaction = 64;
  std::vector<Arrival> arrivals;
  for (const Event& event : events) arrivals.push_back(arrival_of(event, caller));
  // What one of them tells to be a secret may stand in those before it.
  const std::string who = caller.actor.identity_key().value_or("");
  const auto may_show_secret = [&](const Event& event) { return Conversation(who, event.session).knows_secrets(); };
  // The first pass has read every event by now, so a second one can clean early events of secrets
  // that later ones revealed. Nothing is stored yet, and the first results can be thrown away.
  if (std::ranges::any_of(events, may_show_secret)) {
    arrivals.clear();
    for (const Event& event : events) arrivals.push_back(arrival_of(event, caller));
  }
  // A stop is heeded between batches. One that has begun is stored and finished, and `outcomes`
  // may then be shorter than `events`.
  for (std::span<Arrival> left = arrivals; !left.empty() && !stop.stop_requested();) {
    // A page has to be written before its session goes on.
    std::size_t count = 1;
    while (count < left.size() && count < most_in_transaction && !asks_for_page(left[count - 1].event)) ++count;
    // A hundred plain events go as 64 and 36. If the third asks for a page, the first batch ends
    // with it and has three.
    const std::span<Arrival> next = left.first(count);
    left = left.subspan(count);
    store(next);
    // A failure that is to be retried makes finish() throw here, so arrivals behind it, which
    // store() did not reach, get no outcome.
    for (const Arrival& arrival : next) {
      try {
        outcomes.push_back(finish(arrival));
      } catch (const sessions::OtherAgent&) {
        outcomes.push_back(Outcome::dropped_collision);
      }
    }
  }
}

Tracker::Arrival Tracker::arrival_of(const Event& event, const Caller& caller) const {
  const bool has_operators = services_.auth.distinguishes_operators();
  const auto identity = caller.actor.identity_key();
  const Micros now = now_micros();
  // Nothing below names it, but it has to exist before the report is made and live until the
  // tokens are read, as both are cleaned for this conversation.
  const Conversation conversation(identity.value_or(""), event.session);
  // Sessions have an owner where operators are told apart. Elsewhere the identity still names the
  // caller, but owns nothing.
  sessions::Event report = report_of(event, has_operators ? identity : std::nullopt, services_, now);
  const Micros occurred_at = report.observation.created_at.value_or(now);
  return {.event = event,
          .viewer = services_.auth.viewer_of(caller),
          .caller = {identity.value_or(""), event.session},
          .now = now,
          .occurred_at = occurred_at,
          .report = std::move(report),
          .tokens = token_report(event.payload, services_.sanitizer)};
}

void Tracker::store(std::span<Arrival> arrivals) const {
  services_.store.write("store_hook_events", [&](db::Connection& db) {
    for (Arrival& arrival : arrivals) {
      try {
        // Nested, and caught inside the transaction: an exception that got out of here would take
        // the whole batch with it, while this way the arrivals before it are committed.
        db.nested([&] { store(db, arrival); });
      } catch (const StoreError& error) {
        arrival.failure = std::current_exception();
        // A refused event is final and the next one goes ahead. After other failures the rest must
        // wait, or events of a session could be stored out of order.
        if (!refusal(error)) return;
      } catch (const std::exception&) {
        arrival.failure = std::current_exception();
        return;
      }
    }
  });
}

void Tracker::store(db::Connection& db, Arrival& arrival) const {
  const Event& event = arrival.event;
  sessions::Event& report = arrival.report;
  // Such an event tells that an answer did not arrive. What the answer had handed out goes back,
  // and no session or observation is stored.
  if (!event.unread_answer.empty()) {
    const Delivered lost = services_.deliveries.take_back(event.unread_answer);
    if (lost.handoff) handoffs::give_back(db, *lost.handoff, arrival.now);
    if (lost.work) managed_runs::take_back(db, lost.work->run, lost.work->session, lost.work->read_before);
    return;
  }
  // Checked before the first write. An event that is visible to all owners is accepted from an
  // unrestricted viewer alone.
  if (event.reaches_all_owners && !arrival.viewer.is_unrestricted)
    throw StoreError(StoreError::Kind::session_collision);
  // The stored id may differ from the one derived in report_of. Session and observation must get
  // the same one, and before project_of, which looks the session up by it.
  if (!event.session.empty())
    report.session.id = report.observation.session = sessions::id_for(db, event.session, report.visibility);
  if (event.place.run && event.kind == HookEvent::session_start && !event.session.empty())
    managed_runs::join(db, *event.place.run, {.owner = report.session.owner}, event.agent, event.session, arrival.now);
  report.session.scope = report.observation.scope =
      project_of(db, event, report.session.id, {arrival.viewer, report.session.owner});
  arrival.admitted = sessions::admit(db, report, arrival.now);
  // finish() still reads `admitted`, which lies outside the database and outlasts the rollback.
  if (!arrival.admitted.has_effects()) return db.roll_back_at_end();  // perhaps the project was made for it

  const Uuid& session = report.session.id;
  const bool is_end = event.kind == HookEvent::session_end;
  if (event.silence && !event.session.empty()) {
    const attached_runs::Session attached{event.agent, event.session, report.session.owner};
    if (is_end) attached_runs::expect_last_words(db, attached, arrival.now);
    else attached_runs::poll(db, attached, *event.silence, arrival.occurred_at);  // it may have waited for hours
  }
  // Entries that are no strings or no readable times are skipped, and the others still count.
  if (const json::Value* times = json::find(event.payload, taken_back_member); times && times->is_array())
    for (const json::Value& time : times->get_array())
      if (const auto at = time.is_string() ? parse_rfc3339(time.get_string()) : std::nullopt)
        observations::take_back(db, session, *at);
  const TokenReport& tokens = arrival.tokens;
  if (!tokens.calls.empty()) usage::add_calls(db, session, tokens.calls, arrival.now);
  if (tokens.total) usage::set_total(db, session, *tokens.total, tokens.model, arrival.now);
  // A session without work gets no page, and this stays empty even for an event that asks for one.
  if (asks_for_page(event) && sessions::has_work(db, session))
    arrival.needs_page = sessions::find(db, session);
  // With no page to write, the end is complete within this transaction. Otherwise finish_end
  // carries it out after the commit.
  if (is_end && !arrival.needs_page)
    arrival.reopened_handoff = sessions::end_without_work(db, session, arrival.occurred_at);
  // The end of a session with work leaves its key open here and hands it to finish_end. If the
  // server dies before the page is written, the event comes again and is resumed instead of being
  // taken for a replay.
  if (event.key && !(is_end && arrival.needs_page))
    ingest_keys::complete(db, arrival.admitted.scope.project, *event.key, arrival.now);
}

Outcome Tracker::finish(const Arrival& arrival) const {
  const Event& event = arrival.event;
  try {
    // Thrown again so that the clauses below can sort it by type. The one for another agent's
    // session stands first, because its callers decide: a batch counts a collision, a single event
    // passes it on.
    if (arrival.failure) std::rethrow_exception(arrival.failure);
  } catch (const sessions::OtherAgent&) {
    throw;
  } catch (const StoreError& error) {
    const auto outcome = refusal(error);
    if (!outcome) throw;
    log_hooks.warn(text_of(*outcome), {{"session", event.session},
                                       {"agent", record::name(event.agent)},
                                       {"event", record::name(event.kind)}});
    return *outcome;
  }
  // Such an event was not admitted, so `admitted` holds nothing that the steps below could use.
  if (!event.unread_answer.empty()) return Outcome::stored;

  const sessions::Admitted& admitted = arrival.admitted;
  const Result result = result_of(admitted.how);
  if (!result.remark.empty()) log_hooks.debug(result.remark, {{"session", arrival.report.session.id.text()}});
  // An event 59 minutes old still shows where its caller works, and one of 60 minutes doesn't. The
  // difference can't be negative, since the event's time was capped at now.
  if (event.kind == HookEvent::session_end)
    services_.active_projects.has_ended(arrival.caller);
  else if (arrival.now - arrival.occurred_at < current_for)
    services_.active_projects.works_in(arrival.caller, admitted.scope, event.searches_everywhere);
  // A resumed or replayed event had its line when it was first stored, and would get a second one.
  if (admitted.how == sessions::Admission::stored)
    note_in_ledger(services_.wiki.files(), admitted.scope, arrival.report.observation,
                   arrival.occurred_at);
  if (event.kind == HookEvent::session_end) {
    finish_end(arrival);
  } else if (arrival.needs_page) {
    // Of the events that come here, a stop is saved with its wish for a handoff but not queued;
    // compactions are saved without one and then queued.
    services_.ends.save(*arrival.needs_page, event.kind == HookEvent::stop && event.leaves_handoff);
    if (event.kind != HookEvent::stop) services_.ends.queue(*arrival.needs_page);
  }
  return result.outcome;
}

void Tracker::finish_end(const Arrival& arrival) const {
  const Uuid& session = arrival.report.session.id;
  // Three cases: a session with work gets its page and its end; one without work was ended in
  // store(), which leaves a log line; a repeated end was rolled back there and is done in a
  // transaction of its own. Other ends that had no effect are left alone.
  if (arrival.needs_page) {
    services_.ends.end(*arrival.needs_page,
                       {arrival.occurred_at, arrival.event.leaves_handoff, arrival.event.key});
  } else if (arrival.admitted.has_effects()) {
    const auto& handoff = arrival.reopened_handoff;
    log_hooks.info("lifecycle-only session ended without summary, handoff, or consolidation",
                   {{"session", session.text()},
                    {"reopened_handoff", handoff ? handoff->text() : "none"}});
  } else if (arrival.admitted.how == sessions::Admission::repeated_end) {
    services_.store.write("end_idle_visit", [&](db::Connection& db) {
      sessions::end_without_work(db, session, arrival.occurred_at);
    });
  }
}

void Tracker::keep_out(const Event& event, const Caller& caller) const {
  const work::Worker worker = services_.auth.worker_of(caller);
  services_.store.write("keep_out_session", [&](db::Connection& db) {
    const auto project = work::find(db, event.place, worker, services_.ground());
    // Where no project is found, or the caller may not write to it, nothing is recorded and no
    // error is raised.
    if (project && !access::denial(db, worker.viewer, project->scope.project, Access::write))
      tombstones::keep_out(db, sessions::id_for(db, event.session, {.owner = caller.actor.identity_key()}),
                           project->scope.project);
  });
}

Scope Tracker::project_of(db::Connection& db, const Event& event, const Uuid& session,
                          const work::Worker& worker) const {
  const bool is_marked = event.place.is_marked;  // its file may send an agent on to another project
  // For a marked place without a run, the session's earlier project is not even looked up, so the
  // mark decides anew with every event.
  const auto known = is_marked && !event.place.run ? std::nullopt : sessions::find(db, session);
  const auto kept = work::kept_project(db, event.place, known ? std::optional(known->scope) : std::nullopt);
  const bool stays =
      kept || (known && !is_marked && stays_with(*known, event, services_.config.routing.mid_session, services_.home));
  // A kept project goes first, then the session's own, and last the one that the place leads to,
  // which may be created by this.
  const Scope scope = kept    ? *kept
                      : stays ? known->scope
                              : work::carry_out(db, event.place, worker, services_.ground());
  // Thrown inside the nested transaction, so a project that was just made for the event goes away
  // with it. finish() reports it as unauthorized.
  if (const auto denial = access::denial(db, worker.viewer, scope.project, Access::write))
    throw StoreError(StoreError::Kind::forbidden, denial->reason);
  // Applies when the project was chosen by the place, not when the session stays in its own. The
  // settings are read first so that changing one flag keeps the others.
  if (event.stays_out_of_profile && !stays) {
    auto profile = project_settings::profile_participation(db, scope.project, worker.owner);
    profile.contributes = false;
    project_settings::set_profile_participation(db, scope.project, profile, worker.owner);
  }
  return scope;
}

}  // namespace orvane::hooks

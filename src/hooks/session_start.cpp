/*
 * Puts together what an agent is told when its session starts. `text` first joins the session to a
 * workstream if that is asked for, then gathers what there is in one read, and after that writes:
 * settings from the marker file, the claim of a handoff, and how far the run's news has been told.
 * The texts are then fitted into what the agent reads. Most failures on this way cost only the
 * part they concern and are logged. A handoff or news counts as told only if its delivery could be
 * recorded, so what nobody receives can wait for the next session.
 */
#include "hooks/session_start.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>
#include <future>
#include <initializer_list>
#include <limits>
#include <set>

#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "base/url.h"
#include "core/clean_text.h"
#include "core/clip.h"
#include "core/prompts.h"
#include "core/untrusted_history.h"
#include "hooks/brief.h"
#include "hooks/continuation.h"
#include "hooks/earlier_work.h"
#include "hooks/notices.h"
#include "knowledge/sessions/page.h"
#include "store/learning/profile.h"
#include "store/projects/settings.h"
#include "store/search/project_snapshot.h"
#include "store/sessions/attached_runs.h"
#include "store/sessions/listing.h"
#include "store/sessions/sessions.h"

namespace orvane::hooks {
namespace {

using namespace std::chrono_literals;

constexpr log::Target log_hooks{"orvane_hooks::router"};

// Codex leaves out the middle of a longer text, where fences begin and end.
constexpr std::size_t most_for_codex = 10000;  // bytes
// Of what these two take.
constexpr std::size_t most_for_handoff = 4800;
constexpr std::size_t most_for_profile = 2400;  // bytes

// Of what others did in the workstream: beside it there must be room for what the project has to say.
constexpr std::size_t most_of_run_where_short = 7000;

// A session that did nothing for so long is over, whether it said so or not.
constexpr Micros idle = 900 * micros_per_second;
// Older work is no longer worth a notice to somebody who did not ask for it.
constexpr Micros week = 7 * micros_per_day;

// The agent waits for its hook, so a slow admission costs it the handoff and not the start.
constexpr auto longest_admission = 750ms;

// What is there, with a line feed between.
std::string joined(std::initializer_list<std::string_view> texts) {
  // Empty texts leave no blank line: "a", "" and "b" become "a" and "b" on two lines.
  std::string result;
  for (const std::string_view text : texts) {
    if (!result.empty() && !text.empty()) result += '\n';
    result += text;
  }
  return result;
}

// A blank text removes the value, and one that makes no sense leaves it as it was.
template <class T>
void change(std::optional<T>& value, const std::optional<std::string>& said, T least, T most) {
  // With a range from 1 to 100, "20" is taken, "500" leaves the old value, and "" removes it. A
  // missing text changes nothing here; `changed_by` clears such values itself beforehand.
  if (!said) return;
  const auto number = read_number<T>(*said);
  if (text::is_blank(*said)) value.reset();
  else if (number && *number >= least && *number <= most) value = number;
}

// What the marker file of a checkout says of its project. The project keeps it, for calls that know
// nothing of the file.
struct MarkedSettings {
  project_settings::ProfileParticipation profile;
  project_settings::RetrievalDefaults retrieval;

  // Lets `look_around` see whether the marker says anything new; if not, nothing is written.
  bool operator==(const MarkedSettings&) const = default;

  static MarkedSettings read(db::Connection& db, const Uuid& project, const project_settings::Owner& owner) {
    return {project_settings::profile_participation(db, project, owner),
            project_settings::retrieval_defaults(db, project, owner)};
  }
  void write(db::Connection& db, const Uuid& project, const project_settings::Owner& owner) const {
    project_settings::set_profile_participation(db, project, profile, owner);
    project_settings::set_retrieval_defaults(db, project, retrieval, owner);
  }
  // Searches are limited only as long as the file says so. Whoever wants no profile has to be believed for
  // longer: another checkout of the project may lack the file.
  MarkedSettings changed_by(const ContextQuery& query) const {
    // If the project keeps a limit of 20 and the file no longer names one, the limit goes. If it
    // names "500", the 20 stays, since that is out of range. The two switches for the profile
    // change only when the file has a readable value for them.
    MarkedSettings changed = *this;
    if (!query.default_result_limit) changed.retrieval.result_limit.reset();
    if (!query.min_relevance) changed.retrieval.min_relevance.reset();
    if (const auto said = text::read_switch(query.profile_contribute))
      changed.profile.contributes = *said;
    if (const auto said = text::read_switch(query.profile_consume)) changed.profile.consumes = *said;
    change<std::uint32_t>(changed.retrieval.result_limit, query.default_result_limit, 1, 100);
    change<float>(changed.retrieval.min_relevance, query.min_relevance, 0, 1);
    return changed;
  }
};

// Made of the session's id, so the same session gets the same name again.
// "86835bd7-fe2c-4874-95de-0369e2a46d54" becomes "attach-86835bd7fe2c4874": letters and digits
// only, and sixteen of them at most.
std::string workstream_of_its_own(std::string_view session) {
  constexpr std::size_t longest = 16;
  std::string name;
  std::ranges::copy_if(session, std::back_inserter(name), [](unsigned char c) { return c < 128 && std::isalnum(c); });
  return "attach-" + name.substr(0, longest);
}

}  // namespace

// True if a marker or a declaration names the project, no other project was chosen for this place,
// and neither the checkout nor the session is known to the project. The comparison of strings
// comes first and spares the queries in all other cases. Where the checkout is not given, the
// working directory stands in for it.
bool is_first_visit(db::Connection& db, const Scope& project, const ContextQuery& query,
                    const Reader& reader) {
  const bool is_named_by_marker =
      query.project_src == "marker" || query.identity_src == record::name(IdentitySource::declared);
  return is_named_by_marker && !work::kept_project(db, query.place()) &&
         sessions::is_strange_to(db, project, query.checkout.empty() ? query.cwd : query.checkout,
                                 query.session(db, reader.sessions));
}

Reader ContextServices::reader_of(const Caller& caller) const {
  return Reader::of(caller, auth.viewer_of(caller), config.slots);
}

// What stays the same while one start is answered, together with the run that is joined on the
// way. It holds references to the query, the caller and the configuration, so it must not outlive
// the call of `text` that makes it.
struct StartingSession {
  const ContextQuery& query;
  const Caller& caller;
  const bool has_operators;  // the server tells people apart
  const Reader reader;
  const std::optional<Uuid> id;
  const Config& config;
  const AgentKind agent = parse_agent_kind(query.agent);
  const bool from_conversation = text::is_truthy(query.from_conversation);
  // Taken once, so that every age is measured against the same moment.
  const Micros now = now_micros();
  // Of a managed run, and what it has not been told yet.
  std::optional<managed_runs::Run> run{};
  // Empty until `hear_of_run` has been called, which needs `run` to be set.
  std::vector<workstreams::Event> events{};

  // Where the server does not tell people apart, the work belongs to nobody in particular.
  work::Worker worker() const { return {reader.viewer, has_operators ? reader.sessions.owner : std::nullopt}; }

  void hear_of_run(db::Connection& db) {
    if (run) events = managed_runs::news_for(db, *run, query.session_id);
  }
  // Nobody hears of the same work twice: what the run's workstream holds is told there, or was.
  bool is_told_by_run(db::Connection& db, const Uuid& session, Micros until) const {
    constexpr Micros late = 30 * micros_per_second;  // hooks tell of an end when all else is there
    if (!run) return false;
    for (const std::string& name : workstreams::sessions_of(db, run->workstream)) {
      // The workstream knows its sessions by the names their agents gave them, the store by id. A
      // name that leads to no session, or to another one, is passed over.
      if (sessions::id_for(db, name, reader.sessions) != session) continue;
      const Micros kept_at = workstreams::last_kept(db, run->workstream, name).value_or(0);
      // If the workstream last kept something at 12:00:00, work up to 12:00:30 counts as told, and
      // work until 12:00:40 does not. A prompt after 12:00:00 rules it out in either case, because
      // that is a request which the workstream does not hold yet.
      return until <= kept_at + late && !observations::is_asked_since(db, session, kept_at);
    }
    return false;
  }
  // What an agent wrote down for others is more than its words.
  bool is_told_by_run(db::Connection& db, const handoffs::Handoff& handoff) const {
    // A handoff written on purpose is therefore told even if the run knows its session, and so is
    // one that comes from no session.
    return !handoff.is_manual && handoff.from_session && is_told_by_run(db, *handoff.from_session, handoff.created_at);
  }

  // How much the agent reads of what it is told now.
  bool has_short_limit() const { return agent == AgentKind::claude_code || agent == AgentKind::codex; }
  std::size_t most() const { return agent == AgentKind::codex ? most_for_codex : most_for_claude_code; }
  // The limit of Codex counts bytes, the other one code points: "é" has the length two for Codex
  // and one otherwise. Compare a length only with `most()` of the same session.
  std::size_t length(std::string_view text) const {
    return agent == AgentKind::codex ? text.size() : text::count_code_points(text);
  }

  // `accept` and the searches for handoffs get the same description of who asks, so what was found
  // for this agent is also what it may take. A blank directory counts as none.
  handoffs::Receiver receiver(const Scope& project) const {
    return {.scope = project,
            .agent = agent,
            .session = id,
            .directory = text::is_blank(query.cwd) ? std::nullopt : std::optional(query.cwd),
            .visibility = reader.sessions,
            .from_conversation = from_conversation};
  }
};

// Filled by `look_around` within one read, then completed by `hand_over` and `told_of_run`, which
// write. Apart from `project`, an empty member means that there is nothing to tell. Without a
// project nothing else is filled in.
struct SessionStart::Findings {
  std::optional<projects::Project> project{};
  std::optional<MarkedSettings> new_settings{};
  std::string profile{};
  std::string work_of_run{};
  bool is_first_visit = false;  // nothing else is told then
  std::optional<handoffs::Handoff> handoff{};
  std::optional<handoffs::Handoff> claimed{};  // the same, once it is the agent's
  std::optional<sessions::Sequel> sequel{};
  std::optional<std::string> session_page{};  // of the session that left it
  std::string recovery{};
  std::string unfinished{};
  std::string notices{};

  // What there is to say of the session that left the handoff.
  void add_source(db::Connection& db, const StartingSession& session);
  // Nobody hears of the same work twice: the handoff tells of it, or the snapshot, or a notice.
  void add_unfinished_work(db::Connection& db, sessions::Outlook outlook, const StartingSession& session,
                           bool wants_news);
};

namespace {

// A session that was cut off. Once it is surely over, the agent's hook is asked to end it: only there
// its tokens can be counted.
std::string recovery_of(db::Connection& db, const Scope& project, const sessions::Activity& cut_off,
                        const StartingSession& asking) {
  // Limited to what a snapshot holds, so a long session does not make the start slow. With no
  // kinds given, events are taken whatever their kind.
  const auto newest = [&](std::vector<HookEvent> kinds) {
    return observations::list(db, {cut_off.session, project},
                              {.kinds = std::move(kinds),
                               .order = observations::Order::newest_first,
                               .limit = most_in_snapshot}, {});
  };
  const std::vector<observations::Entry> prompts = newest({HookEvent::user_prompt}).entries;
  // Also true if there are no prompts at all. Then, as after a mere "continue", the snapshot says
  // what was asked for before this session, since its own words would not tell.
  const bool only_goes_on = std::ranges::all_of(prompts, [](const observations::Entry& prompt) {
    return is_few_words(prompt.body) || refers_to_earlier_prompt(prompt.body);
  });
  const auto session = only_goes_on ? sessions::find(db, cut_off.session) : std::nullopt;
  const std::string snapshot = recovery_snapshot(
      cut_off, newest({}), prompts, session ? sessions::request_before(db, *session) : std::nullopt);
  // Until fifteen minutes have passed the session may still be alive, so its snapshot comes
  // without the line that asks for its end.
  if (asking.now - cut_off.last_at < idle) return snapshot;
  // The fields are separated by spaces. Encoding the directory keeps a space or a line feed in its
  // name from breaking the line apart.
  return fmt::format("{}session_id={} agent_kind={} cwd={} last_at={} -->\n{}", backfill_prefix,
                     cut_off.session.text(), record::name(cut_off.agent),
                     percent_encode(cut_off.directory.value_or("")), rfc3339(cut_off.last_at), snapshot);
}

// What waits in other directories of the project. After a week only people who look for it care.
std::string left_elsewhere(db::Connection& db, const handoffs::Receiver& receiver,
                           const StartingSession& asking) {
  const auto handoff = handoffs::next_elsewhere(db, receiver, asking.now);
  // Nothing is claimed here. The notice names the directory, and the handoff stays open for
  // whoever starts there.
  if (!handoff || handoff->created_at < asking.now - week || asking.is_told_by_run(db, *handoff)) return {};
  return handoff_notice(*handoff, asking.now, handoff->directory.value_or(""));
}

std::string inbox(db::Connection& db, const projects::Project& project, AgentKind agent) {
  const std::uint64_t messages = pending_messages(db, project.scope, agent);
  return messages == 0 ? "" : inbox_notice(messages, project);
}

std::string lint(db::Connection& db, const projects::Project& project, const Reader& reader) {
  const auto report = lint_summary(db, project.scope, reader);
  return !report || report->warnings == 0 ? "" : lint_notice(report->warnings, project);
}

}  // namespace

// Needs `project` and `handoff` to be set. It has to run while the handoff is still only found,
// because `hand_over` passes on what is gathered here.
void SessionStart::Findings::add_source(db::Connection& db, const StartingSession& session) {
  sequel = sessions::sequel_of(db, handoff->id, session.reader.sessions);
  // People hand on more than their sessions.
  const auto from = handoff->from_session ? sessions::find(db, *handoff->from_session) : std::nullopt;
  // The page shows what somebody did, so it is named only if the reader may see sessions of that
  // owner. The handoff itself is told either way.
  if (from && is_visible(from->owner, session.reader.sessions))
    session_page = knowledge::find_session_page(db, {from->id, project->scope});
}

// Looks in the agent's own directory first. Work found there becomes a snapshot, unless a handoff
// is told or snapshots are switched off; what remains becomes one line among the unfinished work.
// The query's own switch goes before the configuration.
void SessionStart::Findings::add_unfinished_work(db::Connection& db, sessions::Outlook outlook,
                                                 const StartingSession& session, bool wants_news) {
  const bool wants_recovery = text::read_switch(session.query.recovery)
                                  .value_or(session.config.recovery.deliver_on_session_start);
  auto latest = sessions::unfinished_work(db, outlook, session.now);
  // Ends the whole search, so no older work from another directory is brought up in its place.
  if (latest && session.is_told_by_run(db, latest->session, latest->last_at)) return;
  if (latest && wants_recovery && !handoff) {
    recovery = recovery_of(db, project->scope, *latest, session);
    return;
  }
  outlook.directory.reset();  // in another one it is worth a line
  // Asks again only if the own directory had nothing. Work found there but not told as a snapshot
  // is kept for the notice.
  if (!latest) latest = sessions::unfinished_work(db, outlook, session.now);
  // A handoff from 12:00 covers work that ended at 11:50, whoever did it. Work that went on until
  // 12:10 is still worth a line, unless it belongs to the session that left the handoff.
  const bool is_told = latest && handoff && (latest->last_at <= handoff->created_at ||
                                             latest->session == handoff->from_session);
  if (latest && !is_told && wants_news && latest->last_at > session.now - week)
    unfinished = unfinished_notice(*latest, *project, session.now);
}

// Empty if there is no profile, if the viewer may not read it, or if it has no entries. Errors
// about its scope are logged and cost only the digest; other exceptions go on to the caller.
std::string SessionStart::digest_of_profile(db::Connection& db, const StartingSession& session,
                                            const projects::Project& project) const {
  const ProfileSettings& settings = services_.config.profile;
  const Viewer& viewer = session.reader.viewer;
  try {
    // First the name that the configuration gives for this viewer and workspace, then the scope
    // itself, which is looked up with the viewer's right to read.
    const auto name = profile_scope(db, services_.config, viewer, project.workspace_name);
    const auto profile = name ? scope::find(db, *name, viewer, Access::read) : std::nullopt;
    if (!profile) return {};
    auto entries = profile_entries(db, profile->ids, settings);
    if (entries.empty()) return {};
    ProfileDigest digest{
        .budget = std::clamp<std::size_t>(settings.digest_max_bytes, 1500, 12000),
        .is_of_team = session.has_operators &&
                      settings.shared_by(session.has_operators) != ProfileShare::user,
        .is_baseline = recent_pages(db, project.scope, session.reader, 1).empty()};
    // A project without recent pages has little to say for itself, so the profile may take more
    // room. A setting of 30000 becomes 20000 here, and one of 1000 becomes 2000. For agents with a
    // short limit both end at 2400 at most.
    if (digest.is_baseline)
      digest.budget = std::clamp<std::size_t>(settings.baseline_max_bytes, 2000, 20000);
    if (session.has_short_limit()) digest.budget = std::min(digest.budget, most_for_profile);
    return digest.text(std::move(entries), stack_of(db, project.scope));
  } catch (const ScopeError& error) {
    log_hooks.warn("could not resolve the profile scope; skipping the digest",
                   {{"error", error.what()}});
    return {};
  }
}

// Only reads. Whatever has to be written is left in the findings, so the answer can still be given
// up without a trace. The order matters: a first visit ends the search, then a request for the
// inbox alone, and the handoff is settled before unfinished work, which depends on it.
SessionStart::Findings SessionStart::look_around(db::Connection& db, const StartingSession& session) const {
  const ContextQuery& query = session.query;
  const Config& config = services_.config;
  Findings found{.project = work::find(db, query.place(), session.worker(), services_.ground())};
  if (!found.project) return found;
  const projects::Project& project = *found.project;
  found.is_first_visit = is_first_visit(db, project.scope, query, session.reader);
  if (found.is_first_visit) {
    // The notice of a first visit is no message, so somebody who asked for the inbox alone gets
    // nothing.
    if (!text::is_truthy(query.inbox_only)) found.notices = first_visit_notice(project);
    return found;
  }
  found.notices = inbox(db, project, session.agent);
  if (text::is_truthy(query.inbox_only)) return found;

  // `settings` is what the project keeps, `marked` what it would be according to this checkout.
  // Both are needed below, since a caller without the right to write must not gain anything
  // through a marker file.
  const MarkedSettings settings = MarkedSettings::read(db, project.scope.project, session.worker().owner);
  const MarkedSettings marked = settings.changed_by(query);
  const bool may_change =
      !access::denial(db, session.reader.viewer, project.scope.project, Access::write);
  // The checkout has nothing to say of a project that was chosen in its place.
  if (may_change && marked != settings && !work::kept_project(db, query.place())) found.new_settings = marked;
  // Whoever may change nothing can still do without the profile.
  const bool wants_profile = text::read_switch(query.profile_digest).value_or(true);
  // A reader without write access gets the profile only if the project already allows it; the
  // marker can take it away but not switch it on. With write access the marker's word is enough.
  if (marked.profile.consumes && (may_change || settings.profile.consumes) &&
      config.profile.inject_on_session_start && wants_profile)
    found.profile = digest_of_profile(db, session, project);

  // Whoever may only read, or leaves none, would take a handoff from those who can go on with it.
  const bool hears_of_handoffs =
      text::read_switch(query.handoff).value_or(config.handoff.deliver_on_session_start);
  const bool takes_one =
      hears_of_handoffs && may_change && text::read_switch(query.auto_handoff).value_or(true);
  // Who leaves out the profile has been told what there is to tell once.
  const bool wants_news = hears_of_handoffs && wants_profile && !session.from_conversation;
  const handoffs::Receiver receiver = session.receiver(project.scope);
  // Only finds it. Another session may take it before `claim` does, and then `accept` gives
  // nothing.
  if (takes_one) found.handoff = handoffs::next_for(db, receiver, session.now);
  // Has to come before `add_source`, which reads the handoff. Dropping it also lets unfinished
  // work be told below.
  if (found.handoff && session.is_told_by_run(db, *found.handoff)) found.handoff.reset();
  if (found.handoff) found.add_source(db, session);
  // A session that comes out of a conversation gets no recovery and no notice of unfinished work.
  if (!session.from_conversation) found.add_unfinished_work(db, receiver.outlook(), session, wants_news);
  // What waits elsewhere is mentioned only if nothing waits here.
  if (takes_one && wants_news && !found.handoff)
    found.notices = joined({found.notices, left_elsewhere(db, receiver, session)});
  found.notices = joined({found.notices, lint(db, project, session.reader)});
  return found;
}

// Either tells of the handoff and leaves it open, or takes it and gives its text. Both the
// configuration and the query can forbid the taking. If the claim fails, nothing is said of the
// handoff, since somebody else may have it by now.
std::string SessionStart::hand_over(Findings& found, const StartingSession& session,
                                    const std::stop_token& gone) {
  if (!found.handoff) return {};
  if (!services_.config.handoff.claim_on_session_start ||
      !text::read_switch(session.query.claim).value_or(true))
    return handoff_notice(*found.handoff, session.now);
  found.claimed = claim(*found.handoff, session, *found.project, gone);
  if (!found.claimed) return {};
  return deliver_handoff(
      *found.claimed, found.sequel, found.session_page,
      session.has_short_limit() ? std::optional(most_for_handoff) : std::nullopt);
}

// Runs the question on a worker and waits for a limited time. Running into the limit counts as a
// refusal, and so does an `AdmissionError`; the handoff then stays open.
bool SessionStart::is_admitted(const AdmissionContext& claim) {
  // The worker and this call share the task, and the task has its own copy of the context. So
  // after a timeout this call can return while the question is still being asked. The future of a
  // packaged task does not wait when it is destroyed, unlike one from `std::async`.
  const auto question = std::make_shared<std::packaged_task<void()>>(
      [this, claim] { services_.admission.admit(claim); });
  std::future<void> verdict = question->get_future();
  admissions_.run([question] { (*question)(); });
  if (verdict.wait_for(longest_admission) == std::future_status::timeout) {
    log_hooks.warn("handoff admission exceeded the session-start deadline; leaving it open",
                   {{"timeout_ms", longest_admission.count()}});
    return false;
  }
  try {
    // Throws here what `admit` threw on the worker.
    verdict.get();
    return true;
  } catch (const AdmissionError& refusal) {
    log_hooks.warn("handoff claim refused by admission chain; leaving it open",
                   {{"error", refusal.what()}});
    return false;
  }
}

std::optional<handoffs::Handoff> SessionStart::claim(const handoffs::Handoff& handoff,
                                                     const StartingSession& session,
                                                     const projects::Project& project,
                                                     const std::stop_token& gone) {
  const AdmissionContext context{.workspace = project.workspace_name,
                                 .project = project.name,
                                 .actor = session.caller.actor,
                                 .op = AdmissionOp::handoff_accept,
                                 .skipped_webhooks = session.caller.skipped_webhooks};
  // Asked before the transaction begins, so that no write is held up while a webhook answers.
  if (!is_admitted(context)) return std::nullopt;
  // A copy, because the session may be taken out of it below.
  handoffs::Receiver receiver = session.receiver(project.scope);
  try {
    auto claimed = services_.store.write("claim_session_start", [&](db::Connection& db)
                                             -> std::optional<handoffs::Handoff> {
      // Others may have held up this write for longer than the hook waits.
      if (gone.stop_requested()) return std::nullopt;
      // Its first event may still be on its way.
      const auto known = receiver.session ? sessions::find(db, *receiver.session) : std::nullopt;
      // A session belongs to one project. If it is known in another one, the handoff is accepted
      // without naming it.
      if (known && known->scope != project.scope) {
        receiver.session.reset();
      } else if (receiver.session && !known) {
        // The handoff is to name the session that took it, so the session has to exist first. It
        // begins in the same transaction and disappears with it if the claim fails.
        sessions::begin(db, {.id = *receiver.session,
                             .scope = project.scope,
                             .agent = session.agent,
                             .directory = receiver.directory,
                             .owner = session.worker().owner,
                             .started_at = session.now});
      }
      auto accepted = handoffs::accept(db, handoff.id, receiver, session.now);
      // `accept` gives nothing if somebody was faster. If the delivery cannot be recorded, nobody
      // would receive the text, so the acceptance must not stay either.
      if (accepted && services_.deliveries.add(session.query.request, handoff.id)) return accepted;
      db.roll_back_at_end();
      return std::nullopt;
    });
    // After the write, so that nobody is notified of a claim that was rolled back.
    if (claimed) services_.admission.notify(context);
    return claimed;
  } catch (const std::exception& error) {
    log_hooks.warn("startup claim refused; delivering the rest of the session-start context",
                   {{"error", describe(error)}});
    return std::nullopt;
  }
}

// For a claim that was already committed when the caller went away. It opens the handoff again in
// a transaction of its own.
void SessionStart::give_back(const handoffs::Handoff& claimed) {
  services_.store.write("give_back_handoff", [&](db::Connection& db) {
    handoffs::give_back(db, claimed.id, now_micros());
  });
}

// Takes the smaller of what the query allows and the room that is left. Without a budget in the
// query there is no brief. A failure is logged and gives an empty text, so that the rest still
// arrives.
std::string SessionStart::brief_within(std::size_t room, const StartingSession& session,
                                       const Scope& project) const {
  const auto budget = session.query.brief_budget();
  if (!budget) return {};
  try {
    return services_.store.read([&](db::Connection& db) {
      return brief(db, project, session.reader, std::min(*budget, room)).value_or("");
    });
  } catch (const std::exception& error) {
    // By now a handoff may have been taken that nobody would get.
    log_hooks.warn("could not render the project brief", {{"error", describe(error)}});
    return {};
  }
}

// Takes the findings by value, because texts that do not fit are cleared in place. The handoff is
// not weighed against the others: its room is taken off first.
std::string SessionStart::fitting(Findings found, std::string handoff,
                                  const StartingSession& session) const {
  const Scope& project = found.project->scope;
  std::string earlier = joined({found.recovery, found.unfinished});
  if (!session.has_short_limit()) {
    // Without a short limit nothing is left out, and only the query's own budget bounds the brief.
    constexpr std::size_t any = std::numeric_limits<std::size_t>::max();
    return joined({found.profile, found.work_of_run, handoff, earlier, brief_within(any, session, project), found.notices});
  }
  // Each text is shown whole or not at all, the most important first. The brief takes what is left.
  std::size_t room = left_of(session.most() + 1, session.length(handoff) + 1);  // with a line feed behind each
  // This is the order of importance, not the order in which the texts are shown. The profile is
  // shown first but is the first to yield.
  for (std::string* text : {&found.work_of_run, &earlier, &found.notices, &found.profile}) {
    // The line feed behind the last text is not written, which is why the room began one larger
    // than the limit. With a room of 5201, a text of 3000 takes 3001 and leaves 2200. One of 2300
    // is then dropped, but a shorter one after it can still get in.
    const std::size_t needed = text->empty() ? 0 : session.length(*text) + 1;
    if (needed > room) text->clear();
    else room -= needed;
  }
  // One of the remaining room is kept for the line feed before the brief.
  return joined({found.profile, found.work_of_run, handoff, earlier, found.notices,
                 room > 0 ? brief_within(room - 1, session, project) : ""});
}

// Two ways lead into a run: the query names one that exists, or it asks to attach to the
// workstream of its checkout. The first goes before the second. Without a session id neither is
// possible, as the run keeps account of what each session was told.
std::optional<managed_runs::Run> SessionStart::join_run(const ContextQuery& query, const Caller& caller) const {
  const auto id = Uuid::parse(query.managed_run);
  // Attaching claims something, so a query that wants no claims does not attach. Joining a run by
  // its id does not depend on that switch.
  const bool attaches = !id && text::is_truthy(query.ws_attach) && text::read_switch(query.claim).value_or(true);
  if ((!id && !attaches) || text::is_blank(query.session_id)) return std::nullopt;
  try {
    check_native_session_id(Sanitizer(), query.session_id);
    const work::Worker worker = services_.auth.worker_of(caller);
    return services_.store.write("join_managed_run", [&](db::Connection& db) {
      if (attaches) return std::optional(attach(db, query, worker));
      return managed_runs::join(db, *id, {.owner = worker.owner}, parse_agent_kind(query.agent), query.session_id, now_micros());
    });
  } catch (const std::exception& error) {
    const auto* refusal = dynamic_cast<const StoreError*>(&error);
    // Expected when two sessions work in one checkout, so it is no warning. Either way the session
    // starts without a run.
    if (refusal && refusal->kind() == StoreError::Kind::workstream_busy)
      log_hooks.info("a session works beside its checkout's workstream", {{"reason", refusal->what()}});
    else
      log_hooks.warn("could not join a managed run", {{"error", describe(error)}});
    return std::nullopt;
  }
}

// Runs within the write of `join_run`, which also catches what is thrown here. The right to write
// is checked before anything is attached.
managed_runs::Run SessionStart::attach(db::Connection& db, const ContextQuery& query, const work::Worker& worker) const {
  const auto& owner = worker.owner;
  const Scope project = work::carry_out(db, query.place(), worker, services_.ground());
  if (const auto denial = access::denial(db, worker.viewer, project.project, Access::write))
    throw StoreError(StoreError::Kind::forbidden, denial->reason);
  managed_runs::Start start{
      .checkout = {project, query.ws_repo_fp, query.ws_worktree_fp, owner},
      .directory = query.cwd,
      .agent = parse_agent_kind(query.agent),
      .lease_owner = {}};
  const std::string_view which = text::trim(query.ws_select);
  // "new" in any case gives the session a workstream of its own, and another name selects that
  // one. A blank text or "newest" leaves the choice open for `attach`.
  if (text::equal_ignoring_ascii_case(which, "new"))
    start.workstream = workstream_of_its_own(query.session_id);
  else if (!which.empty() && !text::equal_ignoring_ascii_case(which, "newest")) start.workstream = which;
  return attached_runs::attach(db, std::move(start), {parse_agent_kind(query.agent), query.session_id, owner},
                               longest_silence(query.ws_idle), now_micros());
}

// `beside` is the size of the handoff, which is shown with this text and goes first. Empty if
// there is no run or nothing new in it.
std::string SessionStart::told_of_run(const StartingSession& session, std::size_t beside,
                                      const std::stop_token& gone) const {
  if (!session.run) return {};
  // The handoff is measured in bytes even where the limit counts code points. There are at least
  // as many bytes as code points, so this can only make the text shorter than it might be.
  const std::size_t room = session.has_short_limit()
                               ? std::min(most_of_run_where_short, left_of(session.most(), beside + 1))
                               : most_of_run;
  const auto told = continuation(*session.run, session.events, room);
  if (!told) return {};
  const std::string& id = session.query.session_id;
  return services_.store.write("tell_of_workstream", [&](db::Connection& db) -> std::string {
    // Moves on how far this session has been told, and gives the earlier position, which is
    // recorded with the delivery. Both belong to one transaction: if the caller is gone or the
    // delivery cannot be recorded, the news stays untold and comes up at the next start.
    const std::int64_t before = managed_runs::tell(db, *session.run, id, told->through);
    if (!gone.stop_requested() && services_.deliveries.add(session.query.request, {session.run->id, id, before}))
      return told->text;
    db.roll_back_at_end();
    return {};
  });
}

// The order of the steps is part of the contract. The run is joined before anything is looked for,
// because what it tells is left out elsewhere. The handoff is claimed before the run's text is
// made, because that text gets what the handoff leaves.
std::string SessionStart::text(const ContextQuery& query, const Caller& caller,
                               const std::stop_token& gone) {
  const Reader reader = services_.reader_of(caller);
  const auto id = services_.store.read(
      [&](db::Connection& db) { return query.session(db, reader.sessions); });
  StartingSession session{query,  caller, services_.auth.distinguishes_operators(),
                          reader, id,     services_.config};
  session.run = join_run(query, caller);
  // Has to come before `look_around`, in a read of its own after the run was joined.
  if (session.run) services_.store.read([&](db::Connection& db) { session.hear_of_run(db); });
  Findings found =
      services_.store.read([&](db::Connection& db) { return look_around(db, session); });
  // Leaves before settings, handoff or news are touched, so a look at the inbox takes nothing from
  // anybody.
  if (!found.project || text::is_truthy(query.inbox_only)) return found.notices;
  const Scope& project = found.project->scope;
  // Stands before the return for a first visit, so the project counts as the session's own from
  // then on as well.
  services_.active_projects.works_in({caller.actor.identity_key().value_or(""), query.session_id},
                                     project, text::is_truthy(query.default_global));
  if (found.is_first_visit) return found.notices;
  if (found.new_settings) {
    // A transaction of its own: the settings stay even if the claim of the handoff is rolled back.
    services_.store.write("record_marked_settings", [&](db::Connection& db) {
      found.new_settings->write(db, project.project, session.worker().owner);
    });
  }

  std::string handoff = hand_over(found, session, gone);
  found.work_of_run = told_of_run(session, handoff.size(), gone);
  // Copied, because the findings are moved away in the next step.
  const auto claimed = found.claimed;
  std::string text = fitting(std::move(found), std::move(handoff), session);
  // The claim was committed earlier, and composing the text took time. If the caller went away
  // meanwhile, the handoff goes back to those who wait for it.
  if (claimed && gone.stop_requested()) give_back(*claimed);
  return text;
}

}  // namespace orvane::hooks

/*
 * Keeps the runs in which an agent is started on a workstream, and decides which of the agent's
 * own sessions goes on there. A run begins in start, which leaves an active row with a lease; join
 * then ties a session to it, news_for and tell hand over what happened before, and keep stores
 * what came of it and either finishes the run or renews its lease. State lives in the database,
 * mostly in managed_runs and workstream_native_sessions, and a Run is a copy of it as find read
 * it. Within one workstream each agent has its current session, and the newest updated_at among
 * these tells which agent worked last.
 */
#include "store/sessions/managed_runs.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/text.h"
#include "core/agents/traits.h"
#include "store/errors.h"
#include "store/projects/tombstones.h"
#include "store/sessions/sessions.h"

namespace orvane::managed_runs {
namespace {

// Creation, selection and update all get the same time here; start raises selected_at afterwards
// if another workstream has a later one.
workstreams::Named make_workstream(db::Connection& db, const Start& start, const std::string& name, Micros now) {
  const workstreams::Checkout& at = start.checkout;
  const workstreams::Named made{Uuid::generate(), name};
  db.run("INSERT INTO workstreams (id, workspace_id, project_id, repo_fingerprint, worktree_fingerprint, owner_user,"
         " name, cwd, created_at, selected_at, updated_at) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?9, ?9)",
         made.id, at.project.workspace, at.project.project, at.repository, at.tree, at.owner, name, start.directory,
         now);
  return made;
}

// The name is checked as given and trimmed afterwards. Lookups and inserts use the trimmed form,
// so both must go through here to agree on what is a duplicate.
std::string valid_name(const std::string& name) {
  if (!workstreams::is_name(name))
    throw StoreError(StoreError::Kind::invalid_state, fmt::format("invalid workstream name '{}'", name));
  return std::string(text::trim(name));
}

// A request for a new workstream wins over the name of an existing one. A name that isn't found is
// an error and creates nothing; only a start without any name may fall back to making "default".
workstreams::Named choose_workstream(db::Connection& db, const Start& start, Micros now) {
  if (start.new_workstream) {
    const std::string name = valid_name(*start.new_workstream);
    if (workstreams::find(db, start.checkout, name))
      throw StoreError(StoreError::Kind::duplicate,
                       fmt::format("workstream '{}' already exists; select it with --workstream", name));
    return make_workstream(db, start, name, now);
  }
  const auto name = start.workstream ? std::optional(valid_name(*start.workstream)) : std::nullopt;
  if (const auto found = workstreams::find(db, start.checkout, name)) return *found;
  if (name) throw StoreError(StoreError::Kind::not_found, fmt::format("managed workstream '{}'", *name));
  return make_workstream(db, start, "default", now);
}

// Ends what is over, and refuses to disturb what is not.
void make_room(db::Connection& db, const Uuid& workstream, const std::optional<std::string>& owner, bool takes_over,
               Micros now) {
  // IS instead of = makes two missing owners count as the same one, where = would yield null.
  static const std::string live = fmt::format(
      "SELECT r.lease_owner, r.lease_expires_at, r.owner_user IS ?3 FROM managed_runs r WHERE r.workstream_id = ?1 AND {}",
      is_live("r", 2));
  // Taking over needs both the caller's wish and the same owner. With either missing, a live run
  // stops the start with its holder and expiry time in the message.
  if (db::Rows rows = db.query(live, workstream, now, owner);
      rows.next() && !(takes_over && rows.row().get<bool>(2)))  // nobody ends what somebody else is doing
    throw StoreError(StoreError::Kind::workstream_busy, fmt::format("owned by {} until {}", rows.row().get<std::string>(0),
                                                                    rfc3339(rows.row().get<Micros>(1))));
  // Besides a run that is taken over, this catches rows still marked active whose lease has run
  // out, since nothing changes their state when that happens.
  db.run("UPDATE managed_runs SET state = 'expired', ended_at = ?2 WHERE workstream_id = ?1 AND state = 'active'",
         workstream, now);
}

// Goes through the current sessions, the last used first, and takes the first agent that is
// available. If cursor worked last and codex before it, but only codex is available, codex goes
// on. When none fits, the agent asked for is returned without a look at the available ones.
AgentKind agent_for(db::Connection& db, const Start& start, const Uuid& workstream) {
  for (const std::string& name : db.all<std::string>(
           "SELECT agent_kind FROM workstream_native_sessions WHERE workstream_id = ?1 AND is_current"
           " ORDER BY updated_at DESC",
           workstream))
    if (std::ranges::count(start.available, parse_agent_kind(name)) > 0) return parse_agent_kind(name);
  return start.agent;
}

// Who opens an agent and leaves without a word has said nothing in that session, and most agents don't even keep it.
bool is_empty(db::Connection& db, const Uuid& workstream, std::string_view session, const std::optional<std::string>& owner) {
  // Both sources must be silent: the session's own recorded work and the events imported into the
  // workstream. Checkpoints and annotations don't count as something said.
  return !sessions::has_work(db, sessions::id_for(db, session, {.owner = owner})) &&
         !db.value<bool>("SELECT EXISTS (SELECT 1 FROM workstream_events WHERE workstream_id = ?1 AND native_session_id = ?2"
                         " AND kind NOT IN ('checkpoint', 'annotation'))",
                         workstream, session);
}

// What the agent has at work in other workstreams is not to go on here as well.
std::vector<std::string> sessions_elsewhere(db::Connection& db, const Uuid& workstream, AgentKind agent,
                                            const OwnerVisibility& who) {
  // The visibility condition starts at ?3 and takes two values, so sees_all and owner must come
  // last and in this order. The limit keeps the 200 most recently updated.
  static const std::string sql = fmt::format(
      "SELECT n.native_session_id FROM workstream_native_sessions n JOIN workstreams w ON w.id = n.workstream_id"
      " WHERE w.id <> ?1 AND n.agent_kind = ?2 AND {} ORDER BY n.updated_at DESC LIMIT 200",
      workstreams::visible_workstream("w", 3));
  return db.all<std::string>(sql, workstream, record::name(agent), who.sees_all, who.owner);
}

// Which agent worked last is asked of their times, and clocks jump back.
void make_current(db::Connection& db, const Run& run, std::string_view session, Micros now) {
  // The new time is at least one above the largest stored in the workstream. With 500 stored and a
  // clock that says 300, it becomes 501, so the session still sorts as the latest.
  now = std::max(now, 1 + db.value<Micros>("SELECT COALESCE(MAX(updated_at), 0) FROM workstream_native_sessions"
                                           " WHERE workstream_id = ?1",
                                           run.workstream));
  // Only other sessions of the same agent step down. Those of other agents stay current, which
  // lets agent_for and start choose between agents by time.
  db.run("UPDATE workstream_native_sessions SET is_current = 0, updated_at = ?4"
         " WHERE workstream_id = ?1 AND agent_kind = ?2 AND native_session_id <> ?3 AND is_current",
         run.workstream, record::name(run.agent), session, now);
  // One that its user has begun inside the run was told nothing yet: it hears of the others in the next run, but not of
  // the conversation that was left behind for it.
  const bool begins_anew = run.is_linked && run.session && *run.session != session &&
                           is_empty(db, run.workstream, session, run.owner);
  // A session that is already known becomes current again but keeps its begun_after, as the
  // conflict branch doesn't touch it. The value is thus settled when the row is first inserted.
  db.run("INSERT INTO workstream_native_sessions (workstream_id, agent_kind, native_session_id, created_at, updated_at,"
         " begun_after) VALUES (?1, ?2, ?3, ?4, ?4, ?5)"
         " ON CONFLICT DO UPDATE SET is_current = 1, updated_at = excluded.updated_at",
         run.workstream, record::name(run.agent), session, now, begins_anew ? run.session : std::nullopt);
}

}  // namespace

// Gives an SQL condition, not an answer: run is the table alias to put before the column. The
// lease owner's prefix alone tells attached runs from those with a launcher.
std::string is_attached(std::string_view run) {
  return fmt::format("{}.lease_owner GLOB '{}*'", run, attached_owner);
}

// Here now is the number of the SQL parameter that holds the time, not the time itself. The upper
// bound rejects leases that reach further than one granted now could. If a lease L is given at
// 1000 and the clock then goes back to 400, it ends at 1000 + L, beyond 400 + L, and no longer
// blocks the workstream.
std::string is_live(std::string_view run, int now) {
  return fmt::format("({0}.state = 'active' AND {0}.lease_expires_at > ?{1}"
                     " AND {0}.lease_expires_at <= ?{1} + iif({2}, {3}, {4}))",
                     run, now, is_attached(run), longest_silence, lease);
}

// --- Beginning one -------------------------------------------------------------------------------

const record::Table& Session::table() {
  // The local static is built on the first call and outlives it, so the returned reference stays
  // valid.
  static const auto table = record::Table::of<Session>("ManagedNativeSessionReference", {
      record::required<&Session::agent>("agent"),
      record::required<&Session::native_session_id>("native_session_id"),
  });
  return table;
}

const record::Table& Project::table() {
  static const auto table = record::Table::of<Project>("ManagedProjectScope", {
      record::required<&Project::workspace_id>("workspace_id"),
      record::required<&Project::project_id>("project_id"),
      record::required<&Project::workspace>("workspace"),
      record::required<&Project::project>("project"),
  });
  return table;
}

// The quoted keys are what readers of the response see. A member can be renamed freely, a key
// cannot.
const record::Table& Started::table() {
  static const auto table = record::Table::of<Started>("PrepareManagedRunResponse", {
      record::required<&Started::run_id>("run_id"),
      record::required<&Started::workstream_id>("workstream_id"),
      record::required<&Started::workstream_name>("workstream_name"),
      record::required<&Started::resolved_agent>("resolved_agent"),
      record::optional<&Started::native_session_id>("native_session_id").left_out(),
      record::optional<&Started::source_cursor>("source_cursor").left_out(),
      record::optional<&Started::previous_native_session>("previous_native_session").left_out(),
      record::defaulted<&Started::is_session_empty>("is_session_empty"),
      record::defaulted<&Started::may_adopt_existing_session>("may_adopt_existing_session"),
      record::defaulted<&Started::sessions_elsewhere>("sessions_elsewhere"),
      record::optional<&Started::resolved_project>("resolved_project").left_out(),
  });
  return table;
}

Started start(db::Connection& db, const Start& start, Micros now) {
  const workstreams::Named workstream = choose_workstream(db, start, now);
  // This must come before the new run is inserted, or it would find that run live and refuse, or
  // expire it.
  make_room(db, workstream.id, start.checkout.owner, start.takes_over, now);
  Started started{.run_id = Uuid::generate(),
                  .workstream_id = workstream.id,
                  .workstream_name = workstream.name,
                  .resolved_agent = agent_for(db, start, workstream.id)};
  // With begins_afresh the stored session is passed over, and native_session_id, the cursor and
  // the empty flag keep their initial values.
  if (db::Rows rows = db.query("SELECT native_session_id, source_cursor FROM workstream_native_sessions"
                               " WHERE workstream_id = ?1 AND agent_kind = ?2 AND is_current",
                               workstream.id, record::name(started.resolved_agent));
      !start.begins_afresh && rows.next()) {
    started.native_session_id = rows.row().get<std::string>(0);
    started.source_cursor = rows.row().get<std::optional<std::string>>(1);
    // A source cursor means that something was already read from the session, so only without one
    // is it worth asking whether it is empty.
    started.is_session_empty =
        !started.source_cursor && is_empty(db, workstream.id, *started.native_session_id, start.checkout.owner);
  }
  // Looks at the current session used last, whichever agent it belongs to. It is reported when
  // another agent takes over or when the same one begins afresh; if the agent simply continues its
  // own session, there is nothing previous to name.
  if (db::Rows rows = db.query("SELECT agent_kind, native_session_id FROM workstream_native_sessions"
                               " WHERE workstream_id = ?1 AND is_current ORDER BY updated_at DESC, agent_kind LIMIT 1",
                               workstream.id);
      rows.next() && (start.begins_afresh || parse_agent_kind(rows.row().get<std::string_view>(0)) != started.resolved_agent))
    started.previous_native_session = {parse_agent_kind(rows.row().get<std::string_view>(0)),
                                       rows.row().get<std::string>(1)};
  // Only a workstream without any linked session, and without events beyond checkpoints and
  // annotations, may take in a session from before.
  started.may_adopt_existing_session = !db.value<bool>(
      "SELECT EXISTS (SELECT 1 FROM workstream_native_sessions WHERE workstream_id = ?1)"
      " OR EXISTS (SELECT 1 FROM workstream_events WHERE workstream_id = ?1 AND kind NOT IN ('checkpoint', 'annotation'))",
      workstream.id);
  started.sessions_elsewhere = sessions_elsewhere(db, workstream.id, started.resolved_agent, start.checkout.visibility());
  const auto& previous = started.previous_native_session;
  // sync_through records the last sequence at this moment. It comes back as through in find and
  // bounds what news_for asks for, so the run's own later events are not its news.
  db.run("INSERT INTO managed_runs (id, workstream_id, agent_kind, lease_owner, native_session_id, state, sync_through,"
         " lease_expires_at, started_at, owner_user, previous_agent_kind, previous_native_session_id,"
         " scope_by_id) VALUES (?1, ?2, ?3, ?4, ?5, 'active', ?6, ?7, ?8, ?9, ?10, ?11, ?12)",
         started.run_id, workstream.id, record::name(started.resolved_agent), start.lease_owner,
         started.native_session_id, workstreams::last_sequence(db, workstream.id), now + lease, now,
         start.checkout.owner, previous ? std::optional(record::name(previous->agent)) : std::nullopt,
         previous ? std::optional(previous->native_session_id) : std::nullopt, start.keeps_project);
  // The one chosen last is the current one, whatever the clock said before.
  db.run("UPDATE workstreams SET selected_at = MAX(?2, (SELECT MAX(selected_at) + 1 FROM workstreams)), updated_at = ?2,"
         " cwd = ?3 WHERE id = ?1",
         workstream.id, now, start.directory);
  return started;
}

// --- While it lasts ------------------------------------------------------------------------------

std::optional<Run> find(db::Connection& db, const Uuid& run, const OwnerVisibility& who) {
  // Both the workstream and the run must be visible, and both conditions share ?2 and ?3. The
  // columns are read by position below, so a new one belongs at the end or all later indexes
  // shift.
  static const std::string sql = fmt::format(
      "SELECT r.workstream_id, w.name, w.workspace_id, w.project_id, w.owner_user, r.agent_kind, r.native_session_id,"
      " r.native_session_linked_at IS NOT NULL, r.context_delivered, r.state, r.sync_through, r.previous_agent_kind,"
      " r.scope_by_id, NOT {}"
      " FROM managed_runs r JOIN workstreams w ON w.id = r.workstream_id WHERE r.id = ?1 AND {} AND {}",
      is_attached("r"), workstreams::visible_workstream("w", 2), visible_to_owner("r.owner_user", 2));
  db::Rows rows = db.query(sql, run, who.sees_all, who.owner);
  // A run that doesn't exist and one the viewer may not see give the same empty result.
  if (!rows.next()) return std::nullopt;
  const db::Row& row = rows.row();
  const auto previous = row.get<std::optional<std::string>>(11);
  // The owner is that of the workstream, not of the run. It matters beyond display, because
  // is_empty and keep derive session ids from it.
  return Run{.id = run,
             .workstream = row.get<Uuid>(0),
             .workstream_name = row.get<std::string>(1),
             .project = {row.get<Uuid>(2), row.get<Uuid>(3)},
             .owner = row.get<std::optional<std::string>>(4),
             .agent = parse_agent_kind(row.get<std::string_view>(5)),
             .session = row.get<std::optional<std::string>>(6),
             .is_linked = row.get<bool>(7),
             .is_told = row.get<bool>(8),
             .state = row.get<std::string>(9),
             .through = row.get<std::int64_t>(10),
             .previous_agent = previous ? std::optional(parse_agent_kind(*previous)) : std::nullopt,
             .keeps_project = row.get<bool>(12),
             .has_launcher = row.get<bool>(13)};
}

// An attached run keeps its expiry, yet its row still matches, so the result is true for it as
// well. False means the run is no longer active. A lease that has already run out is extended too,
// as long as no later start has expired the run.
bool renew(db::Connection& db, const Uuid& run, Micros now) {
  static const std::string sql = fmt::format(
      "UPDATE managed_runs AS r SET lease_expires_at = iif({}, lease_expires_at, ?2) WHERE id = ?1 AND state = 'active'",
      is_attached("r"));
  return db.run(sql, run, now + lease) > 0;
}

// A run that has finished or expired keeps its state and its end time. Setting the lease to now
// also makes is_live false at once.
void cancel(db::Connection& db, const Uuid& run, Micros now) {
  db.run("UPDATE managed_runs SET state = 'expired', ended_at = ?2, lease_expires_at = ?2"
         " WHERE id = ?1 AND state = 'active'",
         run, now);
}

std::set<Uuid> sessions_at_work(db::Connection& db, Micros now) {
  static const std::string sql = fmt::format(
      "SELECT r.native_session_id, r.owner_user FROM managed_runs r WHERE r.native_session_id IS NOT NULL AND {}",
      is_live("r", 1));
  // The names are read out in full first, so that id_for uses the connection only after this query
  // is done.
  std::vector<std::pair<std::string, std::optional<std::string>>> names;
  for (const db::Row& row : db.query(sql, now))
    names.emplace_back(row.get<std::string>(0), row.get<std::optional<std::string>>(1));
  std::set<Uuid> found;
  // The set merges runs that share a session. The owner goes into the lookup, so equal names under
  // different owners are not mixed up.
  for (const auto& [name, owner] : names) found.insert(sessions::id_for(db, name, {.owner = owner}));
  return found;
}

std::optional<Run> join(db::Connection& db, const Uuid& id, const OwnerVisibility& who, AgentKind agent,
                        std::string_view session, Micros now) {
  auto run = find(db, id, who);
  if (!run || !run->is_active() || run->agent != agent) return std::nullopt;
  // This needs the run as it was before the join: make_current compares its former session with
  // the new one to see whether the user began anew. If session were overwritten first, the two
  // would always be equal.
  make_current(db, *run, session, now);
  // The link time is what find later reports as is_linked, which sets a session that really joined
  // apart from one that start merely proposed.
  db.run("UPDATE managed_runs SET native_session_id = ?2, native_session_linked_at = ?3 WHERE id = ?1", id, session, now);
  run->session = session;
  run->is_linked = true;
  return run;
}

std::vector<workstreams::Event> news_for(db::Connection& db, const Run& run, const std::optional<std::string>& session) {
  constexpr std::uint64_t most_events = 1024;
  // A run is told once. After tell has set the mark nothing more comes, until take_back clears it.
  if (run.is_told) return {};
  return workstreams::untold(db, run.workstream, run.agent, session.value_or(""), run.through, most_events);
}

// Returns the cursor as it was before, or 0 if the session has no row, for the caller to pass to
// take_back should the delivery fail.
std::int64_t tell(db::Connection& db, const Run& run, const std::optional<std::string>& session, std::int64_t sequence) {
  const auto read_before = db.one<std::int64_t>(
      "SELECT delivery_cursor FROM workstream_native_sessions WHERE workstream_id = ?1 AND agent_kind = ?2"
      " AND native_session_id = ?3",
      run.workstream, record::name(run.agent), session);
  // The cursor only moves forward: at 7, a sequence of 5 leaves it at 7. For agents that forget
  // answers it isn't moved at all, so a later run can tell them the same events again.
  if (!traits_of(run.agent).forgets_answers)
    db.run("UPDATE workstream_native_sessions SET delivery_cursor = MAX(delivery_cursor, ?4)"
           " WHERE workstream_id = ?1 AND agent_kind = ?2 AND native_session_id = ?3",
           run.workstream, record::name(run.agent), session, sequence);
  db.run("UPDATE managed_runs SET context_delivered = 1 WHERE id = ?1", run.id);
  return read_before.value_or(0);
}

// Undoes tell. If the cursor went from 7 to 12, read_before is 7 and is written back as it is,
// without the MAX that would keep 12. Workstream and agent are taken from the run's row.
void take_back(db::Connection& db, const Uuid& run, std::string_view session, std::int64_t read_before) {
  db.run("UPDATE workstream_native_sessions AS n SET delivery_cursor = ?3 FROM managed_runs r WHERE r.id = ?1"
         " AND n.workstream_id = r.workstream_id AND n.agent_kind = r.agent_kind AND n.native_session_id = ?2",
         run, session, read_before);
  db.run("UPDATE managed_runs SET context_delivered = 0 WHERE id = ?1", run);
}

// --- What comes of it ----------------------------------------------------------------------------

const record::Table& Kept::table() {
  static const auto table = record::Table::of<Kept>("FinishManagedRunResponse", {
      record::required<&Kept::imported_events>("imported_events"),
      record::required<&Kept::latest_sequence>("latest_sequence"),
  });
  return table;
}

Kept keep(db::Connection& db, const Run& run, const Yield& yield, Micros now) {
  // The session reported with the yield wins over the one the run knew, as the agent may have
  // moved to another meanwhile.
  const auto session = yield.session ? yield.session : run.session;
  // What somebody has deleted for good must not come back this way.
  const bool is_wanted = !session || !tombstones::refuses(db, run.project.project,
                                                          sessions::id_for(db, *session, {.owner = run.owner}));
  Kept kept;
  // For a deleted session no events are added and no link is written, but the run itself is still
  // finished or renewed below.
  if (is_wanted) kept.imported_events = workstreams::add(db, run.workstream, yield.events, now);
  kept.latest_sequence = workstreams::last_sequence(db, run.workstream);
  // Later runs are recognised by rowid, the order of insertion, so a clock that jumped back
  // doesn't matter. Without this check, a late result from an old run could make its session
  // current over that of a newer run.
  const bool is_latest = !db.value<bool>(
      "SELECT EXISTS (SELECT 1 FROM managed_runs other JOIN managed_runs own ON own.id = ?2"
      " WHERE other.workstream_id = ?1 AND other.rowid > own.rowid)",
      run.workstream, run.id);
  if (session && is_wanted) {
    const auto is_known = db.one<bool>("SELECT 1 FROM workstream_native_sessions WHERE workstream_id = ?1"
                                       " AND agent_kind = ?2 AND native_session_id = ?3",
                                       run.workstream, record::name(run.agent), *session);
    // Only the complete result of the latest run changes what is current. Otherwise an unknown
    // session is recorded as not current, and a known one stays as it is.
    if (is_latest && yield.is_complete) make_current(db, run, *session, now);
    else if (!is_known)
      db.run("INSERT INTO workstream_native_sessions (workstream_id, agent_kind, native_session_id, is_current,"
             " created_at, updated_at) VALUES (?1, ?2, ?3, 0, ?4, ?4)",
             run.workstream, record::name(run.agent), *session, now);
    // By now the session has a row in each case, which this update relies on: it inserts nothing
    // itself.
    if (yield.source_cursor)
      db.run("UPDATE workstream_native_sessions SET source_cursor = ?4 WHERE workstream_id = ?1 AND agent_kind = ?2"
             " AND native_session_id = ?3",
             run.workstream, record::name(run.agent), *session, *yield.source_cursor);
  }
  // An expired run can still become finished when its complete result arrives late. For one
  // already finished, renew changes nothing, so its end time and exit code stay. An unwanted
  // session is passed as null, and COALESCE then keeps the id stored before.
  if (yield.is_complete && run.state != "finished")
    db.run("UPDATE managed_runs SET state = 'finished', ended_at = ?2, lease_expires_at = ?2, exit_code = ?3,"
           " native_session_id = COALESCE(?4, native_session_id) WHERE id = ?1",
           run.id, now, yield.exit_code, is_wanted ? session : std::nullopt);
  else
    renew(db, run.id, now);
  db.run("UPDATE workstreams SET updated_at = ?2 WHERE id = ?1", run.workstream, now);
  return kept;
}

}  // namespace orvane::managed_runs

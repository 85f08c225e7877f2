/*
 * Stores agent sessions and works out, from their rows and the rows of `observations`, which are
 * at work, which fell silent and which still lack a page. `end` keeps the number of observations
 * that it covered; `has_rested` and `projects_of` skip that many in rowid order and look at what
 * came later. `silent` and `without_page` yield snapshots, which `is_still` compares with the
 * database again and `note_page` marks as told. No transaction is opened here, so the several
 * statements of `end` and `end_without_work` hold together only within one of the caller's.
 */
#include "store/sessions/sessions.h"

#include <fmt/format.h>

#include "store/errors.h"
#include "store/projects/tombstones.h"
#include "store/sessions/handoffs.h"
#include "store/sessions/observations.h"

namespace orvane::sessions {
namespace {

// Written to `origin`. Reading asks only whether `origin` is set, so another value there would
// count as automated, too.
constexpr std::string_view automated = "automation";

// With these words a session is kept from reviews because it was given up without an end.
constexpr std::string_view abandoned =
    "parked by the abandoned-session sweep; no scheduled review was run";

// `from_row` reads these by position, 0 to 8: a new column goes to the end, and then `since`,
// which two queries append and read as 9, moves on by one. The table must be called `s` in the
// query.
constexpr std::string_view columns =
    "s.id, s.workspace_id, s.project_id, s.agent_kind, s.cwd, s.actor_user, s.origin IS NOT NULL,"
    " s.started_at, s.ended_at";

// Without observations MAX is NULL, and the start counts instead: a session that has just begun is
// not silent.
constexpr std::string_view last_activity =
    "COALESCE((SELECT MAX(created_at) FROM observations WHERE session_id = s.id), s.started_at)";

// `repository_id` is not among the columns and stays empty, so a session that was read can't tell
// its repository.
Session from_row(const db::Row& row) {
  return {
      .id = row.get<Uuid>(0),
      .scope = {row.get<Uuid>(1), row.get<Uuid>(2)},
      .agent = record::parse<AgentKind>(row.get<std::string_view>(3)),
      .directory = row.get<std::optional<std::string>>(4),
      .owner = row.get<std::optional<std::string>>(5),
      .is_automated = row.get<bool>(6),
      .started_at = row.get<Micros>(7),
      .ended_at = row.get<std::optional<Micros>>(8),
  };
}

}  // namespace

std::optional<Session> find(db::Connection& db, const Uuid& session) {
  static const std::string sql = fmt::format("SELECT {} FROM sessions s WHERE s.id = ?1", columns);
  db::Rows rows = db.query(sql, session);
  return rows.next() ? std::optional(from_row(rows.row())) : std::nullopt;
}

// A caller without an owner gets the plain id without a lookup. Otherwise the plain id is left
// only where its session exists and the caller may not see it; the other id is made from owner and
// plain id together, so two owners don't meet in one.
Uuid id_for(db::Connection& db, std::string_view native_id, const OwnerVisibility& who) {
  const Uuid id = session_uuid_from_native(native_id);
  const auto known = who.owner ? find(db, id) : std::nullopt;
  return known && !is_visible(known->owner, who) ? Uuid::from_name(*who.owner, id) : id;
}

void begin(db::Connection& db, const Session& session) {
  // Asked before the insert, which would pass silently over a session that is there: a purged one
  // is refused in either case.
  if (tombstones::refuses(db, session.scope.project, session.id))
    throw StoreError(StoreError::Kind::session_purged, session.id.text());
  // An agent may report its start repeatedly; the first row keeps its start, owner and project. An
  // empty repository id is stored as NULL.
  db.run(
      "INSERT INTO sessions (id, workspace_id, project_id, agent_kind, cwd, started_at, actor_user,"
      " origin, repository_id) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, NULLIF(?9, '')) ON CONFLICT (id) DO NOTHING",
      session.id, session.scope.workspace, session.scope.project, record::name(session.agent),
      session.directory, session.started_at, session.owner,
      session.is_automated ? std::optional(automated) : std::nullopt, session.repository_id);
}

void end(db::Connection& db, const Uuid& session, const std::optional<Uuid>& summary_page,
         Micros ended_at, std::optional<std::int64_t> covered) {
  // With 12 observations stored and `covered` 10, the last two still count as done after this end.
  // Ending again replaces time, page and count, and an empty `summary_page` clears the page.
  db.run(
      "UPDATE sessions SET ended_at = ?1, summary_page_id = ?2, ended_observation_count = ?3"
      " WHERE id = ?4",
      ended_at, summary_page, covered ? *covered : count_observations(db, session), session);
  // Whatever it got, it got before it ended. Clocks may say otherwise: one is set back, or another machine's
  // is late.
  db.run("UPDATE handoffs SET accepted_at = ?1 WHERE accepted_by_session = ?2 AND accepted_at > ?1",
         ended_at, session);
  // Now it can be reviewed.
  db.run("DELETE FROM auto_improve_scheduler_claims WHERE session_id = ?1 AND last_error = ?2",
         session, abandoned);
}

std::int64_t count_observations(db::Connection& db, const Uuid& session) {
  return db.value<std::int64_t>("SELECT COUNT(*) FROM observations WHERE session_id = ?1", session);
}

// The kind is tested outside the inner query because the stored count includes observations of
// every kind. If 10 were covered and 4 of them were work, filtering first would skip 10 pieces of
// work instead of 4. SQLite takes OFFSET only after a LIMIT; -1 means no limit.
std::vector<Scope> projects_of(db::Connection& db, const Uuid& session) {
  static const std::string sql = fmt::format(
      "SELECT DISTINCT workspace_id, project_id FROM"
      " (SELECT workspace_id, project_id, kind FROM observations WHERE session_id = ?1 ORDER BY rowid"
      "  LIMIT -1 OFFSET (SELECT ended_observation_count FROM sessions WHERE id = ?1))"
      " WHERE {} ORDER BY workspace_id, project_id",
      observations::is_work);
  std::vector<Scope> projects;
  for (const db::Row& row : db.query(sql, session))
    projects.push_back({row.get<Uuid>(0), row.get<Uuid>(1)});
  return projects;
}

// Activity exactly at `since` doesn't count.
std::uint64_t count_at_work(db::Connection& db, const Uuid& project, Micros since) {
  static const std::string sql = fmt::format(
      "SELECT COUNT(*) FROM sessions s WHERE s.project_id = ?1 AND s.ended_at IS NULL AND {} > ?2", last_activity);
  return db.value<std::uint64_t>(sql, project, since);
}

bool is_at_work(db::Connection& db, const Uuid& session, Micros since) {
  static const std::string sql = fmt::format(
      "SELECT EXISTS (SELECT 1 FROM sessions s WHERE s.id = ?1 AND s.ended_at IS NULL AND {} > ?2)", last_activity);
  return db.value<bool>(sql, session, since);
}

// The second half leaves out the session's own project: with rank 1 it would differ from the row
// with rank 0, and UNION would keep both.
std::vector<Scope> places_of(db::Connection& db, const Uuid& session) {
  std::vector<Scope> places;
  for (const db::Row& row :
       db.query("SELECT workspace_id, project_id, 0 AS rank FROM sessions WHERE id = ?1 UNION"
                " SELECT workspace_id, project_id, 1 FROM observations WHERE session_id = ?1"
                " AND project_id <> (SELECT project_id FROM sessions WHERE id = ?1) ORDER BY rank, project_id",
                session))
    places.push_back({row.get<Uuid>(0), row.get<Uuid>(1)});
  return places;
}

// `after` counts observations of every kind in the order they were stored, as `end` does, and not
// by their times, which may come from differing clocks.
bool has_work(db::Connection& db, const Uuid& session, std::int64_t after) {
  static const std::string sql = fmt::format(
      "SELECT EXISTS (SELECT 1 FROM"
      " (SELECT kind FROM observations WHERE session_id = ?1 ORDER BY rowid LIMIT -1 OFFSET ?2)"
      " WHERE {})",
      observations::is_work);
  return db.value<bool>(sql, session, after);
}

// False for an open or unknown session. Observations after the end that are no work don't disturb
// the rest.
bool has_rested(db::Connection& db, const Uuid& session) {
  const auto seen = db.one<std::int64_t>(
      "SELECT ended_observation_count FROM sessions WHERE id = ?1 AND ended_at IS NOT NULL",
      session);
  return seen && !has_work(db, session, *seen);
}

std::optional<Uuid> end_without_work(db::Connection& db, const Uuid& session, Micros ended_at) {
  // Read before `end` fills it in: it decides whether the session is ended at all, and from when
  // on a handoff counts as unused.
  const auto earlier_end =
      db.value<std::optional<Micros>>("SELECT ended_at FROM sessions WHERE id = ?1", session);
  // A session that has ended before keeps its end, page and count.
  if (!earlier_end) end(db, session, {}, ended_at);
  // At a first end the bound is 0, so whatever handoff it accepted counts. After an earlier end at
  // 500, one accepted at 400 was there for the work before and stays; one accepted at 700 goes
  // back. This relies on `end` having moved later times of acceptance to the end itself. Only the
  // latest is returned.
  const auto unused = db.one<Uuid>(
      "SELECT id FROM handoffs WHERE state = 'accepted' AND accepted_by_session = ?1"
      " AND accepted_at > ?2 ORDER BY accepted_at DESC, created_at DESC LIMIT 1",
      session, earlier_end.value_or(0));
  if (unused) handoffs::give_back(db, *unused, now_micros());
  return unused;
}

// AND binds closer than OR: with `before` 1000 and `before_end` 1900, a session last active at
// 1500 is listed only if its newest observation is a 'session-end'. SQLite lets WHERE use the
// alias `since`.
std::vector<Silent> silent(db::Connection& db, Micros before, Micros before_end) {
  static const std::string sql = fmt::format(
      "SELECT {}, {} AS since"
      " FROM sessions s WHERE (s.ended_at IS NULL OR s.ended_at < since)"
      " AND (since < ?1 OR since < ?2 AND 'session-end' ="
      "   (SELECT kind FROM observations WHERE session_id = s.id"
      "    ORDER BY created_at DESC, rowid DESC LIMIT 1))"
      " ORDER BY since, s.id",
      columns, last_activity);
  std::vector<Silent> sessions;
  for (const db::Row& row : db.query(sql, before, before_end)) {
    Silent silent{from_row(row), row.get<Micros>(9)};
    // The query also finds ended sessions with later observations that are no work; they have
    // nothing left to end.
    if (!has_rested(db, silent.session.id)) sessions.push_back(std::move(silent));
  }
  return sessions;
}

// A session whose `page_until` equals its last activity is passed over until something newer
// arrives; without a page, 0 stands in for it.
std::vector<Silent> without_page(db::Connection& db, Micros before, std::size_t most) {
  static const std::string sql = fmt::format(
      "SELECT {}, {} AS since FROM sessions s"
      " WHERE (s.ended_at IS NULL OR s.ended_at < since) AND since < ?1 AND since > COALESCE(s.page_until, 0)"
      " ORDER BY since DESC, s.id",
      columns, last_activity);
  std::vector<Silent> sessions;
  db::Rows rows = db.query(sql, before);
  // `most` is applied here and not as a LIMIT, since sessions without work are dropped only after
  // the query and would use up places. The count is checked first, so no further row is fetched
  // once the list is full.
  while (sessions.size() < most && rows.next()) {
    Silent silent{from_row(rows.row()), rows.row().get<Micros>(9)};
    if (has_work(db, silent.session.id) && !has_rested(db, silent.session.id)) sessions.push_back(std::move(silent));
  }
  return sessions;
}

// Stores the activity that the snapshot saw, not the present time: what came in while the page was
// written is later than that and makes the session due again.
void note_page(db::Connection& db, const Silent& silent) {
  db.run("UPDATE sessions SET page_until = ?2 WHERE id = ?1", silent.session.id, silent.since);
}

// IS and not = for the end: an open session has NULL there, which = would never match.
bool is_still(db::Connection& db, const Silent& silent) {
  static const std::string sql = fmt::format(
      "SELECT EXISTS (SELECT 1 FROM sessions s WHERE s.id = ?1 AND s.ended_at IS ?2 AND {} = ?3)",
      last_activity);
  return db.value<bool>(sql, silent.session.id, silent.session.ended_at, silent.since);
}

}  // namespace orvane::sessions

/*
 * Answers which sessions a project has and how they stand, with counts, token usage and job state,
 * plus small lookups such as the project where a session did most. `entry` and `list` hand a
 * condition to `entries`, which builds the statement, adds what the viewer may see and turns the
 * rows into `Entry`. On that path ?1 to ?4 are the project and the viewer. A session has one home
 * project, but is also listed where it left observations as a visitor.
 */
#include "store/sessions/listing.h"

#include <algorithm>
#include <fmt/format.h>

#include "core/directory_path.h"
#include "store/sessions/observations.h"
#include "store/sessions/sessions.h"

namespace orvane::sessions {
namespace {

// Of the statements below each looks at the observations of one session. Without the plus in them SQLite
// walks through all that happened in the project.

// When session `s` ended, unless it went on in this project.
std::string ended_at() {
  // A session that ended at 7 and was active here at 8 yields NULL and so counts as open; activity
  // in other projects changes nothing. A session without an end yields NULL as well.
  return fmt::format(
      "CASE WHEN NOT EXISTS (SELECT 1 FROM observations WHERE session_id = s.id"
      " AND +workspace_id = ?1 AND +project_id = ?2 AND created_at > s.ended_at AND {})"
      " THEN s.ended_at END",
      observations::is_activity);
}

// `which` is a condition for sessions `s`, and their order. Its own parameters begin with ?5.
template <class... Values>
std::vector<Entry> entries(db::Connection& db, const Scope& project, const OwnerVisibility& viewer,
                           std::string_view which, const Values&... values) {
  // Of a session's jobs here the one with the highest generation is joined; otherwise a session
  // with three generations would come out three times. `which` stands last, so that it can bring
  // its own ORDER BY. It becomes part of the SQL text, so data belongs in `values`.
  const std::string statement = fmt::format(
      "SELECT s.id, s.cwd, s.agent_kind, s.started_at, {}, s.actor_user,"
      " (SELECT COUNT(*) FROM observations WHERE session_id = s.id AND +workspace_id = ?1"
      "   AND +project_id = ?2),"
      " j.state, j.attempts, u.input_tokens, u.output_tokens, u.cache_write_tokens,"
      " u.cache_read_tokens, u.model, s.display_name FROM sessions s"
      " LEFT JOIN session_usage u ON u.session_id = s.id"
      " LEFT JOIN session_consolidation_jobs j ON j.session_id = s.id AND j.workspace_id = ?1"
      "   AND j.project_id = ?2 AND j.generation = (SELECT MAX(generation)"
      "   FROM session_consolidation_jobs WHERE session_id = s.id AND project_id = ?2)"
      " WHERE {} AND {}",
      ended_at(), visible_to_owner("s.actor_user", 3), which);
  std::vector<Entry> entries;
  for (const db::Row& row : db.query(statement, project.workspace, project.project,
                                     viewer.sees_all, viewer.owner, values...)) {
    Entry entry{.session_id = row.get<Uuid>(0).text(),
                .cwd = row.get<std::optional<std::string>>(1),
                .agent_kind = record::parse<AgentKind>(row.get<std::string_view>(2)),
                .started_at = rfc3339(row.get<Micros>(3)),
                .observation_count = row.get<std::uint64_t>(6),
                .actor_user = row.get<std::optional<std::string>>(5),
                .display_name = row.get<std::optional<std::string>>(14)};
    if (const auto end = row.get<std::optional<Micros>>(4)) entry.ended_at = rfc3339(*end);
    // NULL means that there is no job for this project; `attempts` is NULL then too, so it is read
    // after this check.
    if (auto state = row.get<std::optional<std::string>>(7))
      entry.consolidation = {*std::move(state), row.get<std::uint32_t>(8)};
    // `input_tokens` stands for the whole usage row in the same way.
    if (const auto input = row.get<std::optional<std::uint64_t>>(9)) {
      entry.usage = {*input, row.get<std::uint64_t>(10), row.get<std::uint64_t>(11),
                     row.get<std::uint64_t>(12), row.get<std::optional<std::string>>(13)};
    }
    entries.push_back(std::move(entry));
  }
  return entries;
}

}  // namespace

bool is_strange_to(db::Connection& db, const Scope& project, std::string_view directory,
                   const std::optional<Uuid>& session) {
  // `IS NOT` keeps the rows when `session` is empty; with `<>` a NULL would leave none.
  const auto known = db.all<std::optional<std::string>>(
      "SELECT DISTINCT cwd FROM sessions WHERE workspace_id = ?1 AND project_id = ?2 AND id IS NOT ?3",
      project.workspace, project.project, session);
  // A project without other sessions finds no directory strange. Otherwise a known directory must
  // lie in the given one: /srv/app/src makes /srv/app familiar. Sessions without a directory count
  // as known but match nothing.
  return !known.empty() && std::ranges::none_of(known, [&](const std::optional<std::string>& cwd) {
    return cwd && is_within(*cwd, directory);
  });
}

std::vector<AtWork> at_work(db::Connection& db, Micros since, std::uint64_t limit) {
  std::vector<AtWork> sessions;
  // The project is that of the session's latest observation, which need not be its home; the rowid
  // settles equal times. The join drops sessions that have no observation yet.
  for (const db::Row& row : db.query(
           "SELECT s.id, s.actor_user, o.workspace_id, o.project_id, o.created_at FROM sessions s"
           " JOIN observations o ON o.rowid = (SELECT rowid FROM observations WHERE session_id = s.id"
           "   ORDER BY created_at DESC, rowid DESC LIMIT 1)"
           " WHERE s.started_at >= ?1 AND s.ended_at IS NULL ORDER BY s.started_at DESC LIMIT ?2",
           since, limit))
    sessions.push_back({row.get<Uuid>(0), row.get<std::optional<std::string>>(1),
                        {row.get<Uuid>(2), row.get<Uuid>(3)}, row.get<Micros>(4)});
  return sessions;
}

std::optional<Uuid> latest_ended(db::Connection& db, const Scope& project,
                                 const OwnerVisibility& viewer) {
  // Goes by the home project and by the end as stored, whatever was observed later. Of two that
  // ended together, the one that started later wins.
  static const std::string statement = fmt::format(
      "SELECT id FROM sessions WHERE workspace_id = ?1 AND project_id = ?2"
      " AND ended_at IS NOT NULL AND {} ORDER BY ended_at DESC, started_at DESC LIMIT 1",
      visible_to_owner("actor_user", 3));
  return db.one<Uuid>(statement, project.workspace, project.project, viewer.sees_all, viewer.owner);
}

std::optional<Scope> main_project(db::Connection& db, const Uuid& session) {
  // With five observations in one project and three in another, the first is chosen; at five each,
  // the one with the later activity. A session without observations falls back on its home
  // project.
  db::Rows rows = db.query(
      "SELECT workspace_id, project_id FROM observations WHERE session_id = ?1"
      " GROUP BY workspace_id, project_id ORDER BY COUNT(*) DESC, MAX(created_at) DESC LIMIT 1",
      session);
  if (rows.next()) return Scope{rows.row().get<Uuid>(0), rows.row().get<Uuid>(1)};
  const auto found = find(db, session);
  return found ? std::optional(found->scope) : std::nullopt;
}

// --- Lists ---------------------------------------------------------------------------------------

std::optional<Entry> entry(db::Connection& db, const Scope& project, const OwnerVisibility& viewer,
                           const Uuid& session) {
  // A home session counts even without observations; a visitor needs at least one here. A session
  // that fits neither, or is hidden from the viewer, gives the same as an unknown id: nothing.
  auto found = entries(db, project, viewer,
                       "s.id = ?5 AND ((s.workspace_id = ?1 AND s.project_id = ?2)"
                       " OR EXISTS (SELECT 1 FROM observations WHERE session_id = s.id"
                       "   AND +workspace_id = ?1 AND +project_id = ?2))",
                       session);
  return found.empty() ? std::nullopt : std::optional(std::move(found.front()));
}

std::vector<Entry> list(db::Connection& db, const Scope& project, const OwnerVisibility& viewer,
                        const Filter& filter, std::int64_t limit, std::int64_t offset) {
  // NULL in ?5 or ?6 switches that filter off. ?6 is compared with whether the end is NULL, so
  // true keeps open sessions and false the ended ones.
  static const std::string is_wanted = fmt::format(
      "{} AND (?5 IS NULL OR s.agent_kind = ?5) AND (?6 IS NULL OR ?6 = (({}) IS NULL))",
      visible_to_owner("s.actor_user", 3), ended_at());
  // `rank` is what comes before the time.
  const auto ordered = [](std::string_view rank, std::string_view by_rank) {
    // The inner query chooses the ids of one page, and the outer ORDER BY sorts them again,
    // because IN keeps no order. Both must sort alike: rank, start, id. The second half of the
    // UNION adds visitors and leaves out home sessions, since one that was also noted as a visit
    // would take two places on the page.
    return fmt::format(
        "s.id IN (SELECT id FROM (SELECT s.id AS id, s.started_at AS began, {1} AS rank FROM sessions s"
        "   WHERE s.workspace_id = ?1 AND s.project_id = ?2 AND {0}"
        "   UNION ALL SELECT s.id, s.started_at, {1} FROM session_visits v JOIN sessions s ON s.id = v.session_id"
        "   WHERE v.project_id = ?2 AND s.project_id <> ?2 AND EXISTS (SELECT 1 FROM observations"
        "     WHERE session_id = s.id AND +project_id = ?2) AND {0}"
        "   ORDER BY {2} began DESC, id DESC LIMIT ?7 OFFSET ?8))"
        " ORDER BY {1} DESC, s.started_at DESC, s.id DESC",
        is_wanted, rank, by_rank);
  };
  // A rank of NULL is the same for all rows, so the start time decides.
  static const std::string newest = ordered("NULL", "");
  // This counts as `entries` does, so the order agrees with the `observation_count` in the result.
  static const std::string busiest = ordered(
      "(SELECT COUNT(*) FROM observations WHERE session_id = s.id AND +workspace_id = ?1 AND +project_id = ?2)",
      "rank DESC,");
  const auto agent = filter.agent ? std::optional(record::name(*filter.agent)) : std::nullopt;
  const auto is_open =
      filter.state == State::any ? std::nullopt : std::optional(filter.state == State::open);
  return entries(db, project, viewer, filter.is_busiest_first ? busiest : newest, agent, is_open, limit, offset);
}

const record::Table& Entry::table() {
  using E = Entry;
  static const auto table = record::Table::of<E>("SessionEntry", {
      record::required<&E::session_id>("session_id"),
      record::optional<&E::cwd>("cwd"),
      record::required<&E::agent_kind>("agent_kind"),
      record::required<&E::started_at>("started_at"),
      record::optional<&E::ended_at>("ended_at"),
      record::required<&E::observation_count>("observation_count"),
      record::optional<&E::actor_user>("actor_user"),
      record::optional<&E::display_name>("display_name").left_out(),
      record::optional<&E::consolidation>("consolidation"),
      record::optional<&E::usage>("usage"),
  });
  return table;
}

const record::Table& Entry::Consolidation::table() {
  using C = Consolidation;
  static const auto table = record::Table::of<C>("SessionConsolidation", {
      record::required<&C::state>("state"),
      record::required<&C::attempts>("attempts"),
  });
  return table;
}

const record::Table& Entry::Usage::table() {
  using U = Usage;
  static const auto table = record::Table::of<U>("SessionUsage", {
      record::required<&U::input_tokens>("input_tokens"),
      record::required<&U::output_tokens>("output_tokens"),
      record::required<&U::cache_write_tokens>("cache_write_tokens"),
      record::required<&U::cache_read_tokens>("cache_read_tokens"),
      record::optional<&U::model>("model"),
  });
  return table;
}

const record::Table& AgentCount::table() {
  static const auto table = record::Table::of<AgentCount>("AgentCount", {
      record::required<&AgentCount::agent>("agent"),
      record::required<&AgentCount::sessions>("sessions"),
      record::optional<&AgentCount::mixed_capture_sessions>("mixed_capture_sessions"),
  });
  return table;
}

// Sessions that merely visited from another project do not count.
bool is_used(db::Connection& db, const Scope& project) {
  return db.value<bool>("SELECT EXISTS (SELECT 1 FROM sessions WHERE workspace_id = ?1 AND project_id = ?2)",
                        project.workspace, project.project);
}

std::vector<AgentCount> count_by_agent(db::Connection& db, const Scope& project) {
  // A session is mixed if its observations here come from two or more extensions, or from one and
  // also from none; `from_transcript` does not count as an extension. The subquery yields at most
  // one row per session, so the join does not raise n. COUNT(mixed.session_id) skips NULL: five
  // sessions of an agent, one of them mixed, give 5 and 1.
  std::vector<AgentCount> counts;
  // Begins with what extensions told: there is little of that, and an index of its own.
  for (const db::Row& row : db.query(
           "SELECT agent_kind, COUNT(*) AS n, COUNT(mixed.session_id) FROM sessions LEFT JOIN"
           " (SELECT o.session_id FROM observations o"
           "  WHERE o.workspace_id = ?1 AND o.project_id = ?2"
           "   AND o.extension <> ?3 AND o.source_event IS NOT NULL GROUP BY o.session_id"
           "  HAVING COUNT(DISTINCT o.extension) > 1 OR EXISTS (SELECT 1 FROM observations own"
           "   WHERE own.session_id = o.session_id AND +own.workspace_id = ?1"
           "    AND +own.project_id = ?2 AND own.extension IS NULL)) mixed ON mixed.session_id = id"
           " WHERE workspace_id = ?1 AND project_id = ?2 GROUP BY agent_kind"
           " ORDER BY n DESC, agent_kind",
           project.workspace, project.project, observations::from_transcript))
    counts.push_back({record::parse<AgentKind>(row.get<std::string_view>(0)),
                      row.get<std::uint64_t>(1), row.get<std::uint64_t>(2)});
  return counts;
}

}  // namespace orvane::sessions

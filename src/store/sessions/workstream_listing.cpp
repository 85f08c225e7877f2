/*
 * Ranks workstreams by how their latest run stands and reads one page of them. A single query does
 * the ranking, the cut and the names; the linked agents are then fetched for the workstreams of
 * that page alone.
 */
#include "store/sessions/workstream_listing.h"

#include <fmt/format.h>

#include "store/sessions/managed_runs.h"

namespace orvane::workstreams {

const record::Names& names_of(Attention) {
  using enum Attention;
  static const record::Names names(
      "WorkstreamAttention",
      {{active, "active"}, {interrupted, "interrupted"}, {completed, "completed"}, {empty, "empty"}});
  return names;
}

// The numbers of the CASE are cast to Attention, so they must follow the order of its values. The
// latest run is the one inserted last, by rowid. IS NOT 0 also holds for a missing exit code. A
// run that finished with 0 but left no events falls through to empty. The page is cut in the inner
// query, so events are counted for its rows only; the order is repeated outside because a join
// does not promise to keep it.
std::vector<Overview> by_attention(db::Connection& db, Micros now, std::uint64_t limit, std::uint64_t offset) {
  // A run that says nothing of its end was cut off.
  static const std::string sql = fmt::format(
      "WITH runs AS (SELECT *, ROW_NUMBER() OVER (PARTITION BY workstream_id ORDER BY rowid DESC) AS place"
      "   FROM managed_runs),"
      " listed AS (SELECT w.id, w.name, w.project_id, w.updated_at, r.id AS run, r.agent_kind, r.started_at, r.ended_at,"
      "   CASE WHEN {} THEN 0 WHEN r.id IS NOT NULL AND (r.state <> 'finished' OR r.exit_code IS NOT 0) THEN 1"
      "   WHEN EXISTS (SELECT 1 FROM workstream_events WHERE workstream_id = w.id) THEN 2 ELSE 3 END AS attention"
      "   FROM workstreams w LEFT JOIN runs r ON r.workstream_id = w.id AND r.place = 1"
      "   ORDER BY attention, w.updated_at DESC, w.id DESC LIMIT ?2 OFFSET ?3)"
      " SELECT l.id, s.name, p.name, l.name, l.updated_at, l.attention, l.run, l.agent_kind, l.started_at, l.ended_at,"
      " (SELECT COUNT(*) FROM workstream_events WHERE workstream_id = l.id)"
      " FROM listed l JOIN projects p ON p.id = l.project_id JOIN workspaces s ON s.id = p.workspace_id"
      " ORDER BY l.attention, l.updated_at DESC, l.id DESC",
      managed_runs::is_live("r", 1));
  std::vector<Overview> found;
  for (const db::Row& row : db.query(sql, now, static_cast<std::int64_t>(limit), static_cast<std::int64_t>(offset))) {
    Overview& one = found.emplace_back(Overview{.id = row.get<Uuid>(0),
                                                .workspace = row.get<std::string>(1),
                                                .project = row.get<std::string>(2),
                                                .name = row.get<std::string>(3),
                                                .updated_at = row.get<Micros>(4),
                                                .attention = static_cast<Attention>(row.get<std::int64_t>(5)),
                                                .events = row.get<std::uint64_t>(10),
                                                .run = {},
                                                .agents = {}});
    // Without a run the LEFT JOIN leaves all its columns NULL, so the others may be read only when
    // the id is there.
    if (const auto run = row.get<std::optional<Uuid>>(6))
      one.run = {*run, parse_agent_kind(row.get<std::string_view>(7)), row.get<Micros>(8),
                 row.get<std::optional<Micros>>(9)};
  }
  for (Overview& one : found) one.agents = agents_of(db, one.id);
  return found;
}

}  // namespace orvane::workstreams

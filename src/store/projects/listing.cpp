/*
 * Builds the lists of projects that people choose from, with the limits on what they may read put
 * into the SQL itself. list returns counts and times: one query gathers them per project, then the
 * rows are sorted by latest activity and turned into summaries. labels returns bare
 * "workspace/project" strings and stops at a given number. Both depend on parameter numbers in the
 * SQL fragments agreeing with the order in which the values are bound.
 */
#include "store/projects/listing.h"

#include <algorithm>

#include "core/project_names.h"
#include "store/people/page_owner.h"

namespace orvane::projects {

// Ties the fields to their names in the record; the two times are optional because a project may
// have no pages, or nothing at all.
const record::Table& Summary::table() {
  using record::required, record::optional;
  using S = Summary;
  static const auto table = record::Table::of<S>(
      "ProjectSummary", {
                            required<&S::workspace_id>("workspace_id"),
                            required<&S::workspace_name>("workspace_name"),
                            required<&S::project_id>("project_id"),
                            required<&S::project_name>("project_name"),
                            required<&S::page_count>("page_count"),
                            required<&S::session_count>("session_count"),
                            required<&S::observation_count>("observation_count"),
                            required<&S::open_session_count>("open_session_count"),
                            optional<&S::last_updated>("last_updated"),
                            optional<&S::last_activity>("last_activity"),
                        });
  return table;
}

std::vector<Summary> list(db::Connection& db, const Reader& reader, Micros now,
                          const std::optional<std::string>& workspace,
                          const std::optional<std::string>& project) {
  // The 7 stands for the place of sees_all among the bound values, with the owner right after it.
  // Whoever adds a parameter has to shift the numbers here, in visible_page and in readable.
  static const std::string own_session = visible_to_owner("actor_user", 7);
  // Pages are joined, while sessions and observations are counted in subqueries: joining them as
  // well would multiply the counts, 2 pages and 3 sessions giving 6 rows. The conditions on pages
  // belong to the LEFT JOIN and not to WHERE, so that a project without visible pages still
  // appears, with a page_count of 0. A page that expires exactly at `now` no longer counts.
  static const std::string sql =
      "SELECT w.id, w.name, p.id, p.name, COUNT(pg.path),"  // an index has it, and not the id
      " (SELECT COUNT(*) FROM sessions WHERE workspace_id = w.id AND project_id = p.id AND " + own_session + "),"
      " (SELECT COUNT(*) FROM observations WHERE project_id = p.id"
      "   AND (?7 OR EXISTS (SELECT 1 FROM sessions WHERE id = session_id AND " + own_session + "))),"
      " (SELECT COUNT(*) FROM sessions"
      "   WHERE workspace_id = w.id AND project_id = p.id AND ended_at IS NULL AND " + own_session + "),"
      " MAX(pg.updated_at),"
      " (SELECT created_at FROM observations WHERE workspace_id = w.id AND project_id = p.id"
      "   AND (?7 OR EXISTS (SELECT 1 FROM sessions WHERE id = session_id AND " + own_session + "))"
      "   ORDER BY created_at DESC LIMIT 1),"
      " (SELECT MAX(started_at) FROM sessions WHERE workspace_id = w.id AND project_id = p.id AND " + own_session + ")"
      " FROM projects p JOIN workspaces w ON w.id = p.workspace_id"
      " LEFT JOIN pages pg ON pg.workspace_id = w.id AND pg.project_id = p.id AND pg.is_latest = 1"
      "   AND (pg.expires_at IS NULL OR pg.expires_at > ?1) AND " + visible_page("pg", 6) +
      " WHERE (?2 IS NULL OR w.name = ?2) AND (?3 IS NULL OR p.name = ?3) AND " +
      access::readable("p.id", 4) + " GROUP BY p.id ORDER BY w.name, p.name";

  using Instant = std::optional<Micros>;
  // No instant stays no text, so that "nothing happened" does not turn into the start of 1970.
  const auto text = [](const Instant& instant) {
    return instant ? std::optional(rfc3339(*instant)) : std::nullopt;
  };
  // The instants are kept beside the summaries, which hold text, to sort by them. The sort is
  // stable, so projects with equal activity stay in the order of the query, by workspace and then
  // by name.
  std::vector<std::pair<Instant, Summary>> found;
  for (const db::Row& row :
       db.query(sql, now, workspace, project, reader.viewer.is_unrestricted, reader.viewer.person(),
                reader.own_slots, reader.sessions.sees_all, reader.sessions.owner)) {
    const auto updated = row.get<Instant>(8);
    // Takes the latest of page update, observation and session start. An empty one is less than an
    // instant, so it matters when all three are empty: pages at 5, no observation and a session at
    // 0 give 5.
    const Instant active = std::max({updated, row.get<Instant>(9), row.get<Instant>(10)});
    found.push_back({active,
                     {.workspace_id = row.get<Uuid>(0).text(),
                      .workspace_name = row.get<std::string>(1),
                      .project_id = row.get<Uuid>(2).text(),
                      .project_name = row.get<std::string>(3),
                      .page_count = row.get<std::uint64_t>(4),
                      .session_count = row.get<std::uint64_t>(5),
                      .observation_count = row.get<std::uint64_t>(6),
                      .open_session_count = row.get<std::uint64_t>(7),
                      .last_updated = text(updated),
                      .last_activity = text(active)}});
  }
  // Those without any activity come last: nothing is less than every instant.
  std::ranges::stable_sort(found, std::greater(), [](const auto& entry) { return entry.first; });
  std::vector<Summary> summaries;
  for (auto& [active, summary] : found) summaries.push_back(std::move(summary));
  return summaries;
}

std::vector<std::string> labels(db::Connection& db, const Viewer& viewer, std::int64_t most) {
  // MAX gives NULL for a project without observations, and SQLite puts NULL last in descending
  // order, so such projects follow the used ones, sorted by name.
  static const std::string sql =
      "SELECT w.name, p.name FROM projects p JOIN workspaces w ON w.id = p.workspace_id WHERE " +
      access::readable("p.id", 1) +
      " ORDER BY (SELECT MAX(created_at) FROM observations"
      "   WHERE workspace_id = w.id AND project_id = p.id) DESC, w.name, p.name";
  std::vector<std::string> labels;
  for (const db::Row& row : db.query(sql, viewer.is_unrestricted, viewer.person())) {
    // The limit is applied here and not in the SQL, because reserved names are dropped below and
    // must not use up places. With a `most` of 0 the list is empty.
    if (std::ssize(labels) == most) break;
    const auto name = row.get<std::string>(1);
    if (!project_names::is_reserved(name)) labels.push_back(row.get<std::string>(0) + "/" + name);
  }
  return labels;
}

}  // namespace orvane::projects

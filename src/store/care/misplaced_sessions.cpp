/*
 * Looks for sessions filed under another project than their directory points to, and for projects
 * whose names are nearly the same. Both searches only read and return a list. The first asks
 * work::decide where work in a session's directory would go today and compares that with where the
 * session lies; the second groups the projects of a workspace by a key that ignores case and
 * accents.
 */
#include "store/care/misplaced_sessions.h"

#include <algorithm>
#include <map>

#include "core/directory_path.h"
#include "core/project_names.h"
#include "store/sessions/project_of_work.h"

namespace orvane::misplaced {
namespace {

// To which work in the session's directory belongs, whoever does it.
std::optional<projects::Project> project_around(db::Connection& db, const Session& session,
                                                const std::optional<std::string>& home) {
  // Asked as an unrestricted viewer, so that closed projects are considered as well and the answer
  // doesn't depend on who runs the search.
  work::Decision decision =
      work::decide(db, {.directory = session.directory, .workspace = session.project.workspace_name},
                   {.viewer = {.is_unrestricted = true}}, {.home = home});
  const auto& project = decision.project;
  // The project is looked into only after the reason is known to be the folder. The directory must
  // also lie within the repository's path; otherwise there is no owner.
  const bool is_around = decision.why == work::Reason::folder && project->repo_path && is_within(session.directory, *project->repo_path);
  return is_around ? std::move(decision.project) : std::nullopt;
}

}  // namespace

std::vector<Session> sessions(db::Connection& db, const std::optional<std::string>& home,
                              const std::optional<Scope>& only) {
  std::map<Uuid, projects::Project> known;
  for (projects::Project& project : projects::all(db)) known.emplace(project.scope.project, std::move(project));
  std::vector<Session> candidates;
  // Sessions without a directory can't be judged. A null ?1 lets in all projects.
  for (const db::Row& row : db.query("SELECT id, cwd, project_id FROM sessions WHERE cwd IS NOT NULL"
                                     " AND (?1 IS NULL OR project_id = ?1) ORDER BY started_at, id",
                                     only ? std::optional(only->project) : std::nullopt)) {
    const projects::Project& project = known.at(row.get<Uuid>(2));
    if (!project.identity)
      candidates.push_back({.id = row.get<Uuid>(0), .directory = row.get<std::string>(1), .project = project});
  }
  // Most sessions began in a few directories.
  std::map<std::pair<Uuid, std::string>, std::optional<projects::Project>> owners;
  std::vector<Session> found;
  for (Session& session : candidates) {
    // The answer depends on workspace and directory alone, so these are the key. Finding no owner
    // is remembered too: a hundred sessions in one directory ask once either way.
    const auto [owner, is_new] = owners.try_emplace({session.project.scope.workspace, session.directory});
    if (is_new) owner->second = project_around(db, session, home);
    if (!owner->second || owner->second->scope == session.project.scope) continue;
    // Sessions are left out where the access modes forbid a join, such as from a restricted
    // project into an open one, as obstacle does for whole projects.
    if (!access::may_join(session.project.access_mode, owner->second->access_mode)) continue;
    session.expected = *owner->second;
    found.push_back(std::move(session));
  }
  return found;
}

std::vector<Namesake> namesakes(db::Connection& db, const std::optional<Scope>& only) {
  std::map<std::pair<Uuid, std::string>, std::vector<projects::Project>> groups;
  for (projects::Project& project : projects::all(db))
    groups[{project.scope.workspace, project_names::accent_key(project.name)}].push_back(std::move(project));
  std::vector<Namesake> found;
  for (const auto& [key, group] : groups) {
    for (const projects::Project& project : group) {
      // `only` limits what is reported, not what is compared, so the others of the group are still
      // named.
      if (group.size() < 2 || (only && project.scope != *only)) continue;
      Namesake namesake{.project = project};
      std::size_t same_but_for_case = 0;
      for (const projects::Project& other : group) {
        if (other.scope == project.scope) continue;
        namesake.others.push_back(other.name);
        same_but_for_case += project_names::case_key(other.name) == project_names::case_key(project.name);
      }
      // With "Cafe", "cafe" and "Café", the first has two others, one of them equal but for case,
      // hence "case_and_accent". For "Café" none is, hence "accent".
      namesake.difference = same_but_for_case == namesake.others.size() ? "case"
                            : same_but_for_case > 0                     ? "case_and_accent"
                                                                        : "accent";
      // In SQLite MAX with several arguments is null as soon as one of them is, so each subquery
      // falls back to 0. A project without pages, sessions or observations thus shows its time of
      // creation.
      db::Rows counts = db.query(
          "SELECT (SELECT COUNT(*) FROM pages WHERE project_id = p.id AND is_latest = 1),"
          " (SELECT COUNT(*) FROM sessions WHERE project_id = p.id),"
          " MAX(p.created_at, COALESCE((SELECT MAX(updated_at) FROM pages WHERE project_id = p.id), 0),"
          "  COALESCE((SELECT MAX(COALESCE(ended_at, started_at)) FROM sessions WHERE project_id = p.id), 0),"
          "  COALESCE((SELECT MAX(created_at) FROM observations WHERE project_id = p.id), 0))"
          " FROM projects p WHERE p.id = ?1",
          project.scope.project);
      counts.next();
      namesake.pages = counts.row().get<std::uint64_t>(0);
      namesake.sessions = counts.row().get<std::uint64_t>(1);
      namesake.last_activity = counts.row().get<Micros>(2);
      found.push_back(std::move(namesake));
    }
  }
  return found;
}

}  // namespace orvane::misplaced

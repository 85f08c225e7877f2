/*
 * Tells from the sessions of a worker which projects belong to a place. A Spot is turned into
 * single folders by folders_around and into a range of texts by contents_of, and the queries
 * compare the `cwd` of sessions with these. is_in and is_here answer for one given project, while
 * of_repository and of_folder look for projects. closed_here finds a restricted one that the
 * viewer may not write to, and falls back on of_repository when the folders yield none.
 */
#include "store/sessions/former_work.h"

#include "core/directory_path.h"

namespace orvane::former_work {
namespace {

using projects::Project;

// As sessions have noted them: what lies in the folder is between these two texts.
struct Contents {
  std::string first, end;
};
Contents contents_of(std::string folder) {
  // A backslash separates only where the path has no slash at all.
  const char separator = folder.find('/') == folder.npos && folder.find('\\') != folder.npos ? '\\' : '/';
  while (folder.ends_with(separator)) folder.pop_back();
  // The end is the separator's next character: /srv/api gives "/srv/api/" and "/srv/api0".
  // /srv/api/src lies between them, /srv/api-old does not, and neither does /srv/api itself.
  return {folder + separator, folder + static_cast<char>(separator + 1)};
}

// The directory and those around it, as far as they are one place of work. All working trees of a repository are.
std::vector<std::string> folders_around(const Spot& spot) {
  std::vector<std::string> folders;
  // A working tree can lie outside the repository's folder, and climbing from it would not lead
  // there.
  if (!spot.repository.empty() && !is_within(spot.directory, spot.repository)) folders.push_back(spot.repository);
  if (!is_plain_directory(spot.directory)) return folders;
  std::string folder = spot.directory;
  while (true) {
    const bool is_outside = !spot.repository.empty() && !is_within(folder, spot.repository);
    // The directory itself is exempt from the test for homes and for lying outside; the folders
    // above it end the climb.
    if (folder != spot.directory && (is_outside || is_home(folder) || !is_plain_directory(folder))) return folders;
    folders.push_back(folder);
    const std::size_t slash = folder.find_last_of("/\\");
    // A slash at the very start ends the climb, so it does not go up to the root: /srv/api, then
    // /srv, then no more.
    if (slash == folder.npos || slash == 0) return folders;
    folder.resize(slash);
  }
}

}  // namespace

bool is_in(db::Connection& db, const Worker& worker, const Project& project) {
  return db.value<bool>(
      "SELECT EXISTS (SELECT 1 FROM sessions WHERE workspace_id = ?1 AND project_id = ?2 AND actor_user = ?3)",
      project.scope.workspace, project.scope.project, worker.owner);
}

bool is_here(db::Connection& db, const Worker& worker, const Spot& spot, const Project& project) {
  for (const std::string& folder : folders_around(spot))
    if (db.value<bool>("SELECT EXISTS (SELECT 1 FROM sessions WHERE actor_user = ?1 AND cwd = ?2 AND project_id = ?3)",
                       worker.owner, folder, project.scope.project))
      return true;
  // Without a repository only the folders themselves count, not what lies below them.
  if (spot.repository.empty()) return false;
  const auto [first, end] = contents_of(spot.repository);
  return db.value<bool>("SELECT EXISTS (SELECT 1 FROM sessions WHERE actor_user = ?1 AND cwd >= ?2 AND cwd < ?3"
                        " AND project_id = ?4)",
                        worker.owner, first, end, project.scope.project);
}

std::vector<Project> of_repository(db::Connection& db, const Worker& worker, const Spot& spot) {
  std::vector<Project> found;
  if (spot.repository_id.empty()) return found;
  // `IS` also matches a missing owner with sessions that have none, where `=` would find nothing.
  for (const Uuid& project : db.all<Uuid>("SELECT project_id FROM sessions WHERE repository_id = ?1 AND actor_user IS ?2"
                                          " GROUP BY project_id ORDER BY MAX(started_at) DESC",
                                          spot.repository_id, worker.owner))
    found.push_back(*projects::get(db, project));
  return found;
}

std::vector<Project> of_folder(db::Connection& db, const Worker& worker, const Spot& spot) {
  std::vector<Project> found;
  if (!worker.is_one_of_many() || !spot.repository.empty()) return found;
  // The nearest folder comes first, and within a folder the project with the latest session. A
  // project with sessions in several of these folders is listed once for each.
  for (const std::string& folder : folders_around(spot))
    for (const Uuid& id : db.all<Uuid>("SELECT project_id FROM sessions WHERE actor_user = ?1 AND cwd = ?2"
                                       " GROUP BY project_id ORDER BY MAX(started_at) DESC",
                                       worker.owner, folder))
      if (Project project = *projects::get(db, id); !project.identity) found.push_back(std::move(project));
  return found;
}

std::optional<Project> closed_here(db::Connection& db, const Worker& worker, const Spot& spot) {
  std::optional<std::pair<Micros, Uuid>> latest;
  const auto look = [&](const std::string& first, const std::string& end) {
    for (const db::Row& row :
         db.query("SELECT MAX(s.started_at), p.id FROM sessions s JOIN projects p ON p.id = s.project_id"
                  " WHERE s.actor_user = ?1 AND s.cwd >= ?2 AND s.cwd < ?3 AND p.access_mode = 'restricted' GROUP BY p.id",
                  worker.owner, first, end)) {
      const std::pair found(row.get<Micros>(0), row.get<Uuid>(1));
      // Access is asked last, for those projects alone that would replace the latest. Pairs
      // compare by time first and by id when the times are equal.
      if ((!latest || *latest < found) && !access::denial(db, worker.viewer, found.second, Access::write)) latest = found;
    }
  };
  // With this end the range holds the folder itself but not what is below it, since a separator
  // sorts after \x01. So one query serves both single folders and the contents of a repository.
  for (const std::string& folder : folders_around(spot)) look(folder, folder + '\x01');
  if (!spot.repository.empty()) {
    const auto [first, end] = contents_of(spot.repository);
    look(first, end);
  }
  if (latest) return projects::get(db, latest->second);
  // Reached when no folder gave a project. The list has the latest session first, so the first
  // that fits is the latest.
  for (Project& project : of_repository(db, worker, spot))
    if (project.access_mode == AccessMode::restricted &&
        !access::denial(db, worker.viewer, project.scope.project, Access::write))
      return std::move(project);
  return std::nullopt;
}

}  // namespace orvane::former_work

/*
 * Keeps rows in project_traces that lead from a workspace name, a kind and a value to a project
 * id. note_successor writes them; the successor functions build the key that fits their question,
 * and find turns it into the project as it is now. known_by, former_names and former_places read
 * the same rows from other sides, so values must be written and taken apart alike.
 */
#include "store/projects/successor.h"

#include <fmt/format.h>

#include "core/directory_path.h"

namespace orvane::projects {
namespace {

// These words are stored in the rows, and some queries below spell them out: changing one here
// alone would leave earlier traces unfound.
constexpr std::string_view name_kind = "name", folder_kind = "folder", repository_kind = "repository",
                           place_kind = "place";

// former_places splits this at the slash and known_by compares what follows it, so the order of
// the two ids matters.
std::string text_of(const Scope& place) {
  return fmt::format("{}/{}", place.workspace.text(), place.project.text());
}

std::optional<Project> find(db::Connection& db, std::string_view workspace, std::string_view kind,
                            std::string_view value) {
  const auto project = db.one<Uuid>(
      "SELECT project_id FROM project_traces WHERE workspace = ?1 AND kind = ?2 AND value = ?3", workspace, kind,
      value);
  return project ? get(db, *project) : std::nullopt;
}

}  // namespace

// A trace that clashes with a stored one replaces it, so the latest change wins.
void note_successor(db::Connection& db, const Project& former, const Uuid& heir) {
  const auto note = [&](std::string_view workspace, std::string_view kind, std::string_view value) {
    db.run("INSERT OR REPLACE INTO project_traces (workspace, kind, value, project_id) VALUES (?1, ?2, ?3, ?4)",
           workspace, kind, value, heir);
  };
  note(former.workspace_name, name_kind, former.name);
  // Read after the change was written, to compare with what was. A move from workspace a to b
  // differs here and goes on to the other traces; a new project name alone stops after the name's.
  const auto now = get(db, heir);
  if (now && now->scope == former.scope && now->workspace_name == former.workspace_name) return;  // only renamed
  if (former.repo_path) note(former.workspace_name, folder_kind, *former.repo_path);
  if (former.identity) note(former.workspace_name, repository_kind, former.identity->text);
  // The two ids are enough to tell the place, so it is noted under no workspace name, and
  // successor asks for it in the same way.
  note("", place_kind, text_of(former.scope));
}

std::optional<Project> successor(db::Connection& db, std::string_view workspace, std::string_view name) {
  return find(db, workspace, name_kind, name);
}

std::optional<Project> successor(db::Connection& db, std::string_view workspace,
                                 const RepositoryIdentity& identity) {
  return find(db, workspace, repository_kind, identity.text);
}

std::optional<Project> successor_at(db::Connection& db, std::string_view workspace, std::string_view directory) {
  if (!is_plain_directory(directory)) return std::nullopt;
  std::string innermost;
  for (const db::Row& row :
       db.query("SELECT value FROM project_traces WHERE workspace = ?1 AND kind = 'folder'", workspace)) {
    const auto folder = row.get<std::string_view>(0);
    // Folders that hold the same directory lie within one another, so the longest is the
    // innermost: for /w/app/src, /w/app wins over /w.
    if (folder.size() > innermost.size() && is_within(directory, folder)) innermost = folder;
  }
  return innermost.empty() ? std::nullopt : find(db, workspace, folder_kind, innermost);
}

std::optional<Project> successor(db::Connection& db, const Scope& place) {
  return find(db, "", place_kind, text_of(place));
}

Scope present_place(db::Connection& db, const Scope& place) {
  const auto heir = successor(db, place);
  return heir ? heir->scope : place;
}

std::optional<Project> known_by(db::Connection& db, const Uuid& id) {
  if (auto project = get(db, id)) return project;
  // The workspace that the id belonged to is not known here, so only the part after the slash is
  // compared.
  const auto heir = db.one<Uuid>(
      "SELECT project_id FROM project_traces WHERE workspace = '' AND kind = 'place' AND value LIKE '%/' || ?1", id.text());
  return heir ? get(db, *heir) : std::nullopt;
}

std::vector<FormerName> former_names(db::Connection& db, const Uuid& project) {
  std::vector<FormerName> names;
  for (const db::Row& row :
       db.query("SELECT workspace, value FROM project_traces WHERE project_id = ?1 AND kind = 'name'", project))
    names.push_back({row.get<std::string>(0), row.get<std::string>(1)});
  return names;
}

std::vector<Scope> former_places(db::Connection& db, const Uuid& project) {
  std::vector<Scope> places;
  for (const db::Row& row :
       db.query("SELECT value FROM project_traces WHERE project_id = ?1 AND kind = 'place'", project)) {
    const auto place = row.get<std::string_view>(0);
    const auto workspace = Uuid::parse(place.substr(0, place.find('/')));
    const auto former = Uuid::parse(place.substr(place.find('/') + 1));
    // A value that does not hold two readable ids is passed over.
    if (workspace && former) places.push_back({*workspace, *former});
  }
  return places;
}

}  // namespace orvane::projects

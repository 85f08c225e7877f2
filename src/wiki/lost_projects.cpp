#include "wiki/lost_projects.h"

#include <algorithm>

#include "base/log.h"
#include "store/projects/lookup.h"
#include "store/projects/successor.h"
#include "store/projects/tombstones.h"
#include "store/projects/workspaces.h"
#include "wiki/manifests.h"
#include "wiki/moved_folders.h"

namespace orvane::wiki {
namespace {

constexpr log::Target log_wiki{"orvane_wiki::wiki"};

std::vector<Uuid> ids_in(const std::filesystem::path& directory) {
  std::vector<Uuid> ids;
  for (const auto& entry : std::filesystem::directory_iterator(directory)) {
    const std::string name = entry.path().filename();
    const auto id = Uuid::parse(name);
    if (id && id->text() == name && entry.is_directory() && !entry.is_symlink()) ids.push_back(*id);
  }
  std::ranges::sort(ids);
  return ids;
}

bool is_lost(db::Connection& db, const Scope& scope) {
  return !projects::get(db, scope.project) && !tombstones::has_project(db, scope);
}

bool is_of_other_repository(const projects::Project& one, const projects::Project& other) {
  return one.identity && other.identity && one.identity->text != other.identity->text;
}

// Where the project is from now on.
Scope find_place(db::Connection& db, projects::Project lost, AccessMode mode) {
  if (const auto heir = projects::successor(db, lost.scope)) return heir->scope;
  Uuid& workspace = lost.scope.workspace;
  if (!workspaces::name_of(db, workspace)) {
    if (const auto namesake = workspaces::find(db, lost.workspace_name))
      workspace = *namesake;
    else
      workspaces::restore(db, {workspace, lost.workspace_name});
  }
  for (const projects::Project& other : projects::all(db)) {
    const bool is_same_repository = lost.identity && other.identity && !is_of_other_repository(lost, other);
    if (other.scope.workspace != workspace || !is_same_repository) continue;
    if (access::may_join(lost.access_mode, other.access_mode)) return other.scope;
    lost.identity.reset();
  }
  if (const auto namesake = projects::find_exactly(db, workspace, lost.name)) {
    if (!is_of_other_repository(lost, *namesake) && access::may_join(lost.access_mode, namesake->access_mode))
      return namesake->scope;
    lost.name += "-" + lost.scope.project.text().substr(0, 8);
  }
  projects::restore(db, lost, std::max(mode, lost.access_mode));
  return lost.scope;
}

}  // namespace

bool take_in_lost_project(Wiki& wiki, const Scope& scope, Namesakes namesakes) {
  if (settle_folder(wiki, scope)) return true;
  Store& store = wiki.store();
  Files& files = wiki.files();
  if (!store.read([&](db::Connection& db) { return is_lost(db, scope); })) return false;
  const auto project = Manifests::read(files, scope);
  if (!project) {
    log_wiki.warn("a directory of the wiki belongs to no known project, and has no _meta.md that names one",
                  {{"directory", page_file(scope.workspace, scope.project)}});
    return false;
  }
  const Scope place = store.write("take_in_lost_project", [&](db::Connection& db) {
    const Scope found = find_place(db, *project, store.new_projects());
    if (found != scope && namesakes == Namesakes::wait) db.roll_back_at_end();
    return found;
  });
  if (place != scope && namesakes == Namesakes::wait) return false;
  if (place != scope) {
    files.move_into(page_file(scope.workspace, scope.project), page_file(place.workspace, place.project));
  }
  log_wiki.info("took in a project that only its files knew",
                {{"workspace", project->workspace_name}, {"project", project->name}});
  return true;
}

int take_in_lost_projects(Wiki& wiki, Namesakes namesakes) {
  const Files& files = wiki.files();
  int taken = 0;
  for (const Uuid& workspace : ids_in(files.root())) {
    for (const Uuid& project : ids_in(files.root() / workspace.text())) {
      try {
        taken += take_in_lost_project(wiki, {workspace, project}, namesakes);
      } catch (const std::exception& error) {
        log_wiki.warn("a project that only its files know could not be taken in",
                      {{"directory", page_file(workspace, project)}, {"error", error.what()}});
      }
    }
  }
  return taken;
}

}  // namespace orvane::wiki

#include "wiki/moved_folders.h"

#include <algorithm>

#include "base/log.h"
#include "store/care/project_changes.h"
#include "store/errors.h"
#include "store/projects/file_moves.h"
#include "store/projects/successor.h"
#include "store/projects/workspaces.h"
#include "wiki/manifests.h"
#include "wiki/page_files.h"

namespace orvane::wiki {
namespace {

constexpr log::Target log_wiki{"orvane_wiki::wiki"};

std::string path_of(const Scope& folder) { return page_file(folder.workspace, folder.project); }

bool follow_name(Wiki& wiki, const projects::Project& project, const std::string& name) {
  const bool is_former = wiki.store().read([&](db::Connection& db) {
    return std::ranges::any_of(projects::former_names(db, project.scope.project),
                               [&](const projects::FormerName& former) { return former.name == name; });
  });
  if (is_former) return false;  // the file waits for the present one
  wiki.store().write("follow_renamed_project", [&](db::Connection& db) {
    projects::rename(db, project.scope, name, {}, "follow_renamed_project");
  });
  log_wiki.info("a project got the name that its files have", {{"from", project.name}, {"to", name}});
  return true;
}

// Each machine has made a workspace of this name, and nobody knows whether they are one.
[[noreturn]] void refuse_namesake(const projects::Project& project, const std::string& workspace) {
  throw StoreError(
      StoreError::Kind::invalid_state,
      fmt::format(
          "{0} has moved to the workspace {1} of another machine, and this one has a {1} of its own. "
          "It follows with the next start once `orvane move-project` has taken all projects out of "
          "that one",
          project.name, workspace));
}

bool follow_move(Wiki& wiki, const projects::Project& project, const projects::Project& moved) {
  const auto failure = wiki.relocate("follow_moved_project", [&](db::Connection& db) {
    const Uuid& workspace = moved.scope.workspace;
    if (const auto namesake = workspaces::find(db, moved.workspace_name);
        namesake && *namesake != workspace) {
      workspaces::remove_empty(db, *namesake);
      if (workspaces::name_of(db, *namesake)) refuse_namesake(project, moved.workspace_name);
    }
    if (!workspaces::name_of(db, workspace)) workspaces::restore(db, {workspace, moved.workspace_name});
    file_moves::add(db, {file_moves::Manner::place, path_of(project.scope), path_of(moved.scope)});
    project_changes::move(db, project, workspace, {});
  });
  log_wiki.info("a project went where its files are",
                {{"project", project.name}, {"from", project.workspace_name}, {"to", moved.workspace_name}});
  return !failure;
}

bool bring_home(Wiki& wiki, const Scope& folder, const Scope& home) {
  return !wiki.relocate("bring_files_home", [&](db::Connection& db) {
    file_moves::add(db, {file_moves::Manner::place, path_of(folder), path_of(home)});
  });
}

}  // namespace

bool settle_folder(Wiki& wiki, const Scope& folder) {
  const auto [project, heir, is_settled] = wiki.store().read([&](db::Connection& db) {
    return std::tuple(projects::get(db, folder.project), projects::successor(db, folder),
                      file_moves::all(db).empty());
  });
  if (!is_settled) return false;  // these files have yet to follow a move of ours
  const auto said = Manifests::read(wiki.files(), folder);
  if (project && said) {
    if (project->scope == folder) return said->name != project->name && follow_name(wiki, *project, said->name);
    // Else it is a copy.
    if (!Manifests::read(wiki.files(), project->scope)) {
      if (!follow_move(wiki, *project, *said)) return false;
      settle_folder(wiki, folder);  // it may have another name, too
      return true;
    }
  }
  return heir && heir->scope != folder && bring_home(wiki, folder, heir->scope);
}

}  // namespace orvane::wiki

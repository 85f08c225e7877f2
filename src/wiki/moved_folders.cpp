#include "wiki/moved_folders.h"

#include <algorithm>

#include "base/log.h"
#include "core/project_names.h"
#include "store/care/project_changes.h"
#include "store/people/ownership.h"
#include "store/projects/file_moves.h"
#include "store/projects/lookup.h"
#include "store/projects/settings.h"
#include "store/projects/successor.h"
#include "store/projects/workspaces.h"
#include "wiki/git.h"
#include "wiki/manifests.h"
#include "wiki/page_files.h"

namespace orvane::wiki {
namespace {

constexpr log::Target log_wiki{"orvane_wiki::wiki"};

std::string path_of(const Scope& folder) { return page_file(folder.workspace, folder.project); }

struct Renaming {
  projects::Project project;
  std::string name;
};

// Two projects may have swapped their names, or more of them: whoever has the name is renamed as well, if its files say so.
std::vector<Renaming> renamings_for(Wiki& wiki, const projects::Project& project, const std::string& name) {
  std::vector<Renaming> found = {{project, name}};
  while (true) {
    const auto holder = wiki.store().read([&](db::Connection& db) {
      return projects::find_exactly(db, project.scope.workspace, found.back().name);
    });
    if (!holder || std::ranges::any_of(found, [&](const Renaming& each) { return each.project.scope == holder->scope; }))
      return found;
    const auto said = Manifests::read(wiki.files(), holder->scope);
    if (!said || said->name == holder->name) return {{project, name}};  // it stays, and says that the name is taken
    found.push_back({*holder, said->name});
  }
}

// What its files say of it in other words than we do. A name that it had here once waits for the present one.
bool follow_names(Wiki& wiki, const projects::Project& project, const projects::Project& said) {
  const auto former =
      wiki.store().read([&](db::Connection& db) { return projects::former_names(db, project.scope.project); });
  const bool is_renamed = said.name != project.name &&
                          std::ranges::count(former, said.name, &projects::FormerName::name) == 0;
  // Agents that name no workspace report to the usual one: under another name it would get no more of their work.
  const bool is_workspace_renamed = said.workspace_name != project.workspace_name &&
                                    project.workspace_name != project_names::default_workspace &&
                                    std::ranges::count(former, said.workspace_name, &projects::FormerName::workspace) == 0;
  if (!is_renamed && !is_workspace_renamed) return false;
  const std::vector<Renaming> renamings = is_renamed ? renamings_for(wiki, project, said.name) : std::vector<Renaming>();
  wiki.store().write("follow_names", [&](db::Connection& db) {
    if (is_workspace_renamed) workspaces::rename(db, project.scope.workspace, said.workspace_name);
    // Until all have theirs, an id stands for the name.
    for (std::size_t i = 1; i < renamings.size(); ++i)
      db.run("UPDATE projects SET name = uuid_text(id) WHERE id = ?1", renamings[i].project.scope.project);
    for (const Renaming& each : renamings) {
      projects::rename(db, each.project.scope, each.name, {}, "follow_renamed_project");
      projects::note_successor(db, each.project, each.project.scope.project);
    }
  });
  log_wiki.info("a project got the names that its files have",
                {{"from", project.workspace_name + "/" + project.name}, {"to", said.workspace_name + "/" + said.name}});
  return true;
}

// What was closed on one machine must not be read by everybody on another. To open it again is up to the people of each,
// but for a server that lets everybody in: its own word means nothing, and would close the others' again.
bool follow_access(Wiki& wiki, const projects::Project& project, const projects::Project& said) {
  if (said.access_mode == project.access_mode || project_names::is_for_all(project.name) ||
      project_names::is_private_profile(project.name))
    return false;
  const bool has_people = wiki.store().read(owner_of_the_rest).has_value();
  if (said.access_mode == AccessMode::open && has_people) return false;
  wiki.store().write("follow_access", [&](db::Connection& db) {
    project_settings::set_access_mode(db, project.scope.project, said.access_mode, {});
  });
  log_wiki.warn("a project is open or closed now as on another machine",
                {{"project", project.name}, {"access", record::name(said.access_mode)}});
  return true;
}

// Where it has moved to a workspace that we call alike, it gets to ours.
bool follow_move(Wiki& wiki, const projects::Project& project, const projects::Project& moved) {
  git::check_is_free(wiki.files().root());
  const auto failure = wiki.relocate("follow_moved_project", [&](db::Connection& db) {
    const Scope place{workspaces::restore_or_join(db, {moved.scope.workspace, moved.workspace_name}), moved.scope.project};
    for (const Scope& from : {project.scope, moved.scope})
      if (from != place) file_moves::add(db, {file_moves::Manner::place, path_of(from), path_of(place)});
    if (project.scope != place) project_changes::move(db, project, place.workspace, {});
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

bool share_workspace(Wiki& wiki, const Scope& folder) {
  const auto said = Manifests::read(wiki.files(), folder);
  if (!said) return false;
  const Uuid& shared = folder.workspace;
  const auto ours = wiki.store().read([&](db::Connection& db) {
    return workspaces::name_of(db, shared) ? std::nullopt : workspaces::find(db, said->workspace_name);
  });
  if (!ours || *ours < shared) return false;
  git::check_is_free(wiki.files().root());
  wiki.relocate("share_workspace", [&](db::Connection& db) {
    for (const projects::Project& project : projects::all(db))
      if (project.scope.workspace == *ours)
        file_moves::add(db, {file_moves::Manner::place, path_of(project.scope),
                             path_of({shared, project.scope.project})});
    project_changes::take_workspace_id(db, *ours, shared);
  });
  log_wiki.info("a workspace is one with that of another machine", {{"workspace", said->workspace_name}});
  return true;
}

bool settle_folder(Wiki& wiki, const Scope& folder) {
  const auto [project, heir, is_settled] = wiki.store().read([&](db::Connection& db) {
    return std::tuple(projects::get(db, folder.project), projects::successor(db, folder),
                      file_moves::all(db).empty());
  });
  if (!is_settled) return false;  // these files have yet to follow a move of ours
  const auto said = Manifests::read(wiki.files(), folder);
  if (project && said) {
    if (project->scope == folder) {
      const bool is_closed = follow_access(wiki, *project, *said);
      return follow_names(wiki, *project, *said) || is_closed;
    }
    // Where it has two, two machines have moved it, or somebody has made a copy. What the one machine takes away, the
    // other must not keep alone: so each answers by the folders only.
    const bool has_two = Manifests::read(wiki.files(), project->scope).has_value();
    if (has_two && project->scope.workspace < folder.workspace) return bring_home(wiki, folder, project->scope);
    if (!follow_move(wiki, *project, *said)) return false;
    settle_folder(wiki, folder);  // it may have another name, too
    return true;
  }
  return heir && heir->scope != folder && bring_home(wiki, folder, heir->scope);
}

}  // namespace orvane::wiki

/*
 * Decides to which project a place belongs. Both entry points try, in order, an explicit id, the
 * project that a managed run keeps, what the place itself says, and where that has moved since;
 * then they weigh what the viewer may do. find_project() creates nothing and may come back empty,
 * while find_or_make_project() creates the workspace or project that is missing. The helpers in
 * between are shared, so that reading and capturing agree on the project.
 */
#include "hooks/project.h"

#include <filesystem>

#include "base/text.h"
#include "core/directory_path.h"
#include "core/project_names.h"
#include "store/projects/lookup.h"
#include "store/projects/scope.h"
#include "store/projects/successor.h"
#include "store/projects/workspaces.h"
#include "store/sessions/managed_runs.h"

namespace orvane::hooks {
namespace {

using projects::Project;

// "/home/a/app" gives "app". Without a slash the whole text is the name, since npos + 1 is 0.
std::string folder_name(std::string_view directory) {
  const std::string path = with_plain_slashes(directory);
  return path.substr(path.rfind('/') + 1);
}

// Where the project is looked for by its directory.
const std::string& directory_of(const Place& place) {
  // With the directory /tmp and the repository /src/app it is /src/app; with /src/app/lib it stays
  // the directory.
  const bool is_elsewhere =
      !place.repository.empty() && !is_within(place.directory, place.repository);
  return is_elsewhere ? place.repository : place.directory;
}

bool is_named(const Place& place) { return !text::is_blank(place.project); }

// A project named outright wins over a named folder, and that over the last part of the directory.
std::string name_for(const Place& place) {
  const std::string name = is_named(place)                ? place.project
                           : text::is_blank(place.folder) ? folder_name(directory_of(place))
                                                          : place.folder;
  return project_names::possible(name, project_names::scratch);
}

std::string workspace_for(const Place& place) {
  return project_names::possible(place.workspace, project_names::default_workspace);
}

// A marker file names the project itself, so the repository's identity counts beside one only when
// there are aliases.
bool is_known_by_repository(const Place& place) {
  return place.identity && (!place.is_marked || place.has_aliases);
}

std::optional<std::string> unless_empty(const std::string& directory) {
  return directory.empty() ? std::nullopt : std::optional(directory);
}

// Needs an identity, so call it only where is_known_by_repository() holds.
projects::Checkout checkout_at(const Place& place, const std::string& name) {
  return {.identity = *place.identity,
          .name = name,
          .name_is_chosen = !place.takes_repository_name,
          .repo_path = unless_empty(place.directory),
          .root = unless_empty(place.repository),
          .names_project = place.is_marked};
}

std::optional<Project> find_named(db::Connection& db, const Uuid& workspace, const Place& place,
                                  const std::string& name) {
  // An exact name comes first: the wider search also takes short names, and may find several for a
  // name that one project bears exactly.
  if (auto exact = projects::find_exactly(db, workspace, name)) return exact;
  try {
    return projects::find(db, workspace, name);
  } catch (const projects::AmbiguousName&) {
    // Only an unmarked place that can ask gets the question back. For others the name counts as
    // not found.
    if (place.can_ask && !place.is_marked) throw;
    return std::nullopt;  // several repositories are called so for short, and none of them is meant
  }
}

// Needs `place.id`. An id that is known and comes without a workspace is taken wherever its
// project lies; with a workspace it is looked up in that one. The end dereferences `known`, so
// by_id() has to throw for an id that nobody knows.
Project chosen(db::Connection& db, const Place& place, const Viewer& viewer, Access access) {
  const auto known = projects::known_by(db, *place.id);
  const bool is_anywhere = known && text::is_blank(place.workspace);
  const ResolvedScope found = scope::by_id(db, is_anywhere ? known->workspace_name : workspace_for(place),
                                           known ? known->scope.project : *place.id, viewer, access);
  if (project_names::is_reserved(found.project))
    throw StoreError(StoreError::Kind::forbidden, "nothing is captured into a reserved project");
  return *known;
}

// "acme/backend" and "umbrella/backend" stand side by side here. A folder that is gone was moved; and those
// of another machine are texts, which may name the same one.
bool is_another_folder(const Project& namesake, const Place& place) {
  if (!text::is_blank(place.folder) || !namesake.repo_path) return false;
  // Two folders are told apart only when both exist on this machine. Paths that lead to the same
  // directory, through a symbolic link for example, count as one.
  const std::filesystem::path first(*namesake.repo_path), second(directory_of(place));
  std::error_code unknown;
  return std::filesystem::is_directory(first, unknown) && std::filesystem::is_directory(second, unknown) &&
         !std::filesystem::equivalent(first, second, unknown);
}

// Folders of one name share a project, wherever they lie, unless they are seen to be two. That of a
// repository is for its checkouts.
std::optional<Project> find_by_folder(db::Connection& db, const Uuid& workspace, const Place& place,
                                      const std::string& name, const Ground& ground) {
  if (text::is_blank(place.folder))
    if (auto around = projects::containing(db, workspace, directory_of(place), ground.home);
        around && (place.repository.empty() || is_within(*around->repo_path, place.repository)))
      return around;
  // People tidy up in the wiki, where a project's folder is called by its id.
  if (const auto id = Uuid::parse(name))
    if (auto own = projects::get(db, *id); own && own->scope.workspace == workspace) return own;
  // A namesake with a repository identity is left to its checkouts, even if the folder is called
  // the same.
  auto namesake = projects::find_exactly(db, workspace, name);
  const bool is_it = namesake && !namesake->identity && !is_another_folder(*namesake, place);
  return is_it ? std::move(namesake) : std::nullopt;
}

// What the place says.
std::optional<Project> find_at(db::Connection& db, const Uuid& workspace, const Place& place,
                               const std::string& name, const Viewer& viewer, const Ground& ground) {
  // The identity goes before the name, so a renamed checkout still finds its project.
  if (is_known_by_repository(place)) return projects::find(db, workspace, checkout_at(place, name), viewer);
  return is_named(place) ? find_named(db, workspace, place, name)
                         : find_by_folder(db, workspace, place, name, ground);
}

// Where that was until it moved, was renamed or joined another one.
std::optional<Project> find_successor(db::Connection& db, const Place& place, const std::string& name) {
  // Asks for the heir of the identity, then of the directory, then of the name, from the surest
  // sign to the weakest. An heir by directory or name is turned down when both sides have an
  // identity and these differ.
  const std::string workspace = workspace_for(place);
  const auto is_its_own = [&](const std::optional<Project>& project) {
    return project && (!place.identity || !project->identity || project->identity == place.identity);
  };
  if (place.identity)
    if (auto heir = projects::successor(db, workspace, *place.identity)) return heir;
  if (!is_named(place))
    if (auto heir = projects::successor_at(db, workspace, directory_of(place)); is_its_own(heir)) return heir;
  // Other repositories are called so, too.
  if (place.identity && !is_named(place)) return std::nullopt;
  auto heir = projects::successor(db, workspace, name);
  // is_its_own() has to come first, as it also makes sure that there is an heir to dereference. A
  // place that names its project skips the comparison of folders.
  const bool is_it = is_its_own(heir) && (is_named(place) || !is_another_folder(*heir, place));
  return is_it ? std::move(heir) : std::nullopt;
}

// Where new projects are for their makers alone, whoever came first, or only claimed to work there, must
// not end the memory of all others. They get a project of their own, unless they ask for that one by name.
bool may_have_own(const Place& place, const Viewer& viewer, const Ground& ground) {
  return ground.new_projects == AccessMode::restricted && !is_named(place) &&
         !place.directory.empty() && viewer.person();
}

bool may(db::Connection& db, const Viewer& viewer, const Project& project, Access access) {
  return !access::denial(db, viewer, project.scope.project, access);
}

}  // namespace

// The run is looked up with a viewer who sees all, because it is the run that decides here and not
// the caller's rights. A run that is over still keeps a session that began in its project; without
// `begun` only an active run counts.
std::optional<Scope> kept_project(db::Connection& db, const Place& place, const std::optional<Scope>& begun) {
  const auto run = place.run ? managed_runs::find(db, *place.run, {.sees_all = true}) : std::nullopt;
  const bool is_kept = run && run->keeps_project && (run->is_active() || begun == run->project);
  return is_kept ? std::optional(run->project) : std::nullopt;
}

std::optional<Project> find_project(db::Connection& db, const Place& place, const Viewer& viewer,
                                    const Ground& ground) {
  if (place.id) return chosen(db, place, viewer, Access::read);
  // A missing workspace does not end the search: its projects may have moved, and find_successor()
  // goes by the workspace's name.
  const auto workspace = workspaces::find(db, workspace_for(place));
  const std::string name = name_for(place);
  // Nothing, where find_or_make_project() throws: looking is harmless, but capturing there is
  // forbidden.
  if (project_names::is_reserved(name)) return std::nullopt;
  const auto kept = kept_project(db, place);
  auto found = kept        ? projects::get(db, kept->project)
               : workspace ? find_at(db, *workspace, place, name, viewer, ground)
                           : std::nullopt;
  if (!found) found = find_successor(db, place, name);
  // Returns both when nothing was found and when the viewer may read what was. Past this line
  // there is a project that is closed to them.
  if (!found || may(db, viewer, *found, Access::read)) return found;
  // Before refusing, looks for a project that this person already has for the directory, as
  // find_or_make_project() may have made one.
  if (workspace && may_have_own(place, viewer, ground))
    if (auto own = projects::own_containing(db, *workspace, directory_of(place), ground.home, viewer))
      return own;
  // Safe to dereference, since may() has just found a denial for the same project and access.
  access::Denial denial = *access::denial(db, viewer, found->scope.project, Access::read);
  denial.project = name;  // what they call it: nobody learns names by trying out directories
  throw ScopeError(ScopeError::Kind::forbidden, denial.advice());
}

Scope find_or_make_project(db::Connection& db, const Place& place, const Viewer& viewer,
                           const Ground& ground) {
  if (place.id) return chosen(db, place, viewer, Access::write).scope;
  if (const auto kept = kept_project(db, place)) return *kept;
  const std::string name = name_for(place);
  if (project_names::is_reserved(name))
    throw StoreError(StoreError::Kind::forbidden, "nothing is captured into a reserved project");

  // Only looked up, not created yet: if its projects have moved on, the former workspace must not
  // come back empty just because somebody still works under its old name.
  const auto former_workspace = workspaces::find(db, workspace_for(place));
  const auto here = former_workspace ? find_at(db, *former_workspace, place, name, viewer, ground) : std::nullopt;
  const auto known = here ? here : find_successor(db, place, name);
  const bool is_closed = known && !may(db, viewer, *known, Access::read);
  // A successor that the viewer may read is the answer, before anything is created.
  if (known && !here && !is_closed) return known->scope;
  const Uuid workspace = workspaces::get_or_create(db, workspace_for(place));
  // Who may not have a project of their own gets the scope of the closed one, so a scope from here
  // is no proof of access.
  if (is_closed && !may_have_own(place, viewer, ground)) return known->scope;
  // A closed project leads to the person's own one for this directory. If there is none yet,
  // control falls through to create() below.
  if (is_closed) {
    if (const auto own =
            projects::own_containing(db, workspace, directory_of(place), ground.home, viewer))
      return own->scope;
  } else if (is_known_by_repository(place)) {
    // Goes through recognize() even when the project was found above, so that the checkout itself
    // is handed over with its directory, root and name.
    const projects::Checkout checkout = checkout_at(place, name);
    return {workspace,
            projects::recognize(db, workspace, checkout, viewer, ground.new_projects).project};
  } else if (known) {
    // It may have been made by its name alone, for a page.
    if (!is_named(place) && may(db, viewer, *known, Access::write))
      projects::settle(db, *known, directory_of(place));
    return known->scope;
  }
  // Reached when nothing was found, or when what was found is closed to the viewer. In the second
  // case the plain name is already taken, hence free_name(). A directory is recorded only if it
  // decided the matter, not when a project or folder was named.
  return {workspace,
          projects::create(db, workspace,
                           {.name = projects::free_name(db, workspace, name),
                            .repo_path = is_named(place) || !text::is_blank(place.folder)
                                             ? std::nullopt
                                             : unless_empty(directory_of(place)),
                            .creator = viewer.person()},
                           ground.new_projects)};
}

}  // namespace orvane::hooks

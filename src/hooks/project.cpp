#include "hooks/project.h"

#include "base/text.h"
#include "core/directory_path.h"
#include "core/project_names.h"
#include "store/projects/lookup.h"
#include "store/projects/scope.h"
#include "store/projects/workspaces.h"

namespace orvane::hooks {
namespace {

using projects::Project;

std::string folder_name(std::string_view directory) {
  const std::string path = with_plain_slashes(directory);
  return path.substr(path.rfind('/') + 1);
}

// Where the project is looked for by its directory.
const std::string& directory_of(const Place& place) {
  const bool is_elsewhere =
      !place.repository.empty() && !is_within(place.directory, place.repository);
  return is_elsewhere ? place.repository : place.directory;
}

bool is_named(const Place& place) { return !text::is_blank(place.project); }

std::string name_for(const Place& place) {
  const std::string name = is_named(place)                ? place.project
                           : text::is_blank(place.folder) ? folder_name(directory_of(place))
                                                          : place.folder;
  return project_names::possible(name, project_names::scratch);
}

std::string workspace_for(const Place& place) {
  return project_names::possible(place.workspace, project_names::default_workspace);
}

bool is_known_by_repository(const Place& place) {
  return place.identity && (!place.is_marked || place.has_aliases);
}

std::optional<std::string> unless_empty(const std::string& directory) {
  return directory.empty() ? std::nullopt : std::optional(directory);
}

projects::Checkout checkout_at(const Place& place, const std::string& name) {
  return {.identity = *place.identity,
          .name = name,
          .name_is_chosen = !place.takes_repository_name,
          .repo_path = unless_empty(place.directory),
          .names_project = place.is_marked};
}

std::optional<Project> find_named(db::Connection& db, const Uuid& workspace,
                                  const std::string& name) {
  if (auto exact = projects::find_exactly(db, workspace, name)) return exact;
  try {
    return projects::find(db, workspace, name);
  } catch (const projects::AmbiguousName&) {
    return std::nullopt;  // several repositories are called so for short, and none of them is meant
  }
}

// Folders of one name share a project, wherever they lie. That of a repository is for its checkouts.
std::optional<Project> find_by_folder(db::Connection& db, const Uuid& workspace, const Place& place,
                                      const std::string& name, const Ground& ground) {
  if (text::is_blank(place.folder))
    if (auto around = projects::containing(db, workspace, directory_of(place), ground.home);
        around && (place.repository.empty() || is_within(*around->repo_path, place.repository)))
      return around;
  // People tidy up in the wiki, where a project's folder is called by its id.
  if (const auto id = Uuid::parse(name))
    if (auto own = projects::get(db, *id); own && own->scope.workspace == workspace) return own;
  auto namesake = projects::find_exactly(db, workspace, name);
  return namesake && !namesake->identity ? std::move(namesake) : std::nullopt;
}

// What the place says.
std::optional<Project> find_at(db::Connection& db, const Uuid& workspace, const Place& place,
                               const std::string& name, const Viewer& viewer, const Ground& ground) {
  if (is_known_by_repository(place)) return projects::find(db, workspace, checkout_at(place, name), viewer);
  return is_named(place) ? find_named(db, workspace, name)
                         : find_by_folder(db, workspace, place, name, ground);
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

std::optional<Project> find_project(db::Connection& db, const Place& place, const Viewer& viewer,
                                    const Ground& ground) {
  const auto workspace = workspaces::find(db, workspace_for(place));
  const std::string name = name_for(place);
  if (!workspace || project_names::is_reserved(name)) return std::nullopt;
  auto found = find_at(db, *workspace, place, name, viewer, ground);
  if (!found || may(db, viewer, *found, Access::read)) return found;
  if (may_have_own(place, viewer, ground))
    if (auto own = projects::own_containing(db, *workspace, directory_of(place), ground.home, viewer))
      return own;
  access::Denial denial = *access::denial(db, viewer, found->scope.project, Access::read);
  denial.project = name;  // what they call it: nobody learns names by trying out directories
  throw ScopeError(ScopeError::Kind::forbidden, denial.advice());
}

Scope find_or_make_project(db::Connection& db, const Place& place, const Viewer& viewer,
                           const Ground& ground) {
  const Uuid workspace = workspaces::get_or_create(db, workspace_for(place));
  const std::string name = name_for(place);
  if (project_names::is_reserved(name))
    throw StoreError(StoreError::Kind::forbidden, "nothing is captured into a reserved project");

  const auto known = find_at(db, workspace, place, name, viewer, ground);
  const bool is_closed = known && !may(db, viewer, *known, Access::read);
  if (is_closed && !may_have_own(place, viewer, ground)) return known->scope;
  if (is_closed) {
    if (const auto own =
            projects::own_containing(db, workspace, directory_of(place), ground.home, viewer))
      return own->scope;
  } else if (is_known_by_repository(place)) {
    const projects::Checkout checkout = checkout_at(place, name);
    return {workspace,
            projects::recognize(db, workspace, checkout, viewer, ground.new_projects).project};
  } else if (known) {
    // It may have been made by its name alone, for a page.
    if (!is_named(place) && may(db, viewer, *known, Access::write))
      projects::settle(db, *known, directory_of(place));
    return known->scope;
  }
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

#include "hooks/project.h"

#include "base/text.h"
#include "core/directory_path.h"
#include "core/project_names.h"
#include "store/project_lookup.h"
#include "store/scope.h"
#include "store/workspaces.h"

namespace orvane::hooks {
namespace {

std::string folder_name(std::string_view directory) {
  const std::string path = with_plain_slashes(directory);
  return path.substr(path.rfind('/') + 1);
}

// An event is not lost because its project or workspace can't be called what it says.
std::string possible_name(std::string_view name, std::string_view otherwise) {
  if (text::is_blank(name)) return std::string(otherwise);
  return name.find('/') == name.npos ? std::string(name) : project_names::slug(name);
}

std::string name_for(const Place& place) {
  const bool is_named = !text::is_blank(place.project);
  return possible_name(is_named ? place.project : folder_name(place.directory), project_names::scratch);
}

std::string workspace_for(const Place& place) {
  return possible_name(place.workspace, project_names::default_workspace);
}

bool is_known_by_repository(const Place& place) {
  return place.identity && (!place.is_marked || place.has_aliases);
}

projects::Checkout checkout_at(const Place& place, const std::string& name) {
  return {.identity = *place.identity,
          .name = name,
          .name_is_chosen = !place.takes_repository_name,
          .repo_path = place.directory.empty() ? std::nullopt : std::optional(place.directory)};
}

std::optional<projects::Project> find_plain(db::Connection& db, const Uuid& workspace,
                                            const Place& place, const std::string& name,
                                            const std::optional<std::string>& home) {
  if (text::is_blank(place.project)) {
    if (auto around = projects::containing(db, workspace, place.directory, home)) return around;
  }
  if (auto exact = projects::find_exactly(db, workspace, name)) return exact;
  try {
    return projects::find(db, workspace, name);
  } catch (const projects::AmbiguousName&) {
    return std::nullopt;  // several repositories are called so for short, and none of them is meant
  }
}

}  // namespace

std::optional<projects::Project> find_project(db::Connection& db, const Place& place,
                                              const Viewer& viewer,
                                              const std::optional<std::string>& home) {
  const auto workspace = workspaces::find(db, workspace_for(place));
  const std::string name = name_for(place);
  if (!workspace || project_names::is_reserved(name)) return std::nullopt;
  auto found = is_known_by_repository(place)
                   ? projects::find(db, *workspace, checkout_at(place, name))
                   : find_plain(db, *workspace, place, name, home);
  if (!found) return std::nullopt;
  if (const auto denial = access::denial(db, viewer, found->scope.project, Access::read))
    throw ScopeError(ScopeError::Kind::forbidden, denial->advice());
  return found;
}

Scope find_or_make_project(db::Connection& db, const Place& place, const Viewer& viewer,
                           AccessMode new_projects, const std::optional<std::string>& home) {
  const Uuid workspace = workspaces::get_or_create(db, workspace_for(place));
  const std::string name = name_for(place);
  if (project_names::is_reserved(name))
    throw StoreError(StoreError::Kind::forbidden, "nothing is captured into a reserved project");

  if (is_known_by_repository(place)) {
    const projects::Checkout checkout = checkout_at(place, name);
    return {workspace, projects::recognize(db, workspace, checkout, viewer, new_projects).project};
  }
  if (const auto known = find_plain(db, workspace, place, name, home)) return known->scope;
  const bool is_named = !text::is_blank(place.project);
  return {workspace, projects::create(db, workspace,
                                      {.name = name,
                                       .repo_path = is_named || place.directory.empty()
                                                        ? std::nullopt
                                                        : std::optional(place.directory),
                                       .creator = viewer.user},
                                      new_projects)};
}

}  // namespace orvane::hooks

#include "hooks/project.h"

#include "base/text.h"
#include "core/directory_path.h"
#include "core/project_names.h"
#include "store/project_lookup.h"
#include "store/workspaces.h"

namespace orvane::hooks {
namespace {

std::string folder_name(std::string_view directory) {
  const std::string path = with_plain_slashes(directory);
  return path.substr(path.rfind('/') + 1);
}

// An event is not lost because its project can't be called what it says.
std::string usable_name(std::string name) {
  if (name.find('/') != name.npos) name = project_names::slug(name);
  return text::is_blank(name) ? std::string(project_names::scratch) : name;
}

Uuid by_name(db::Connection& db, const Uuid& workspace, const projects::NewProject& project,
             AccessMode mode) {
  try {
    return projects::get_or_create(db, workspace, project, mode);
  } catch (const projects::AmbiguousName&) {
    // Several repositories are called so for short. None of them is meant.
    return projects::create(db, workspace, project, mode);
  }
}

}  // namespace

Scope find_or_make_project(db::Connection& db, const Place& place, const Viewer& viewer,
                           AccessMode new_projects, const std::optional<std::string>& home) {
  const Uuid workspace = workspaces::get_or_create(db, text::is_blank(place.workspace)
                                                           ? project_names::default_workspace
                                                           : std::string_view(place.workspace));
  const bool is_named = !text::is_blank(place.project);
  const std::string name = usable_name(is_named ? place.project : folder_name(place.directory));
  if (project_names::is_reserved(name))
    throw StoreError(StoreError::Kind::forbidden, "nothing is captured into a reserved project");
  const auto directory = place.directory.empty() ? std::nullopt : std::optional(place.directory);

  if (place.identity && (!place.is_marked || place.has_aliases)) {
    const projects::Checkout checkout{.identity = *place.identity,
                                      .name = name,
                                      .name_is_chosen = !place.takes_repository_name,
                                      .repo_path = directory};
    return {workspace, projects::recognize(db, workspace, checkout, viewer, new_projects).project};
  }
  if (!is_named) {
    if (const auto around = projects::containing(db, workspace, place.directory, home))
      return around->scope;
  }
  return {workspace, by_name(db, workspace,
                             {.name = name,
                              .repo_path = is_named ? std::nullopt : directory,
                              .creator = viewer.user},
                             new_projects)};
}

}  // namespace orvane::hooks

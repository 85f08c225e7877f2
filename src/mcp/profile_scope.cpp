#include "mcp/profile_scope.h"

#include "core/project_names.h"
#include "store/users.h"

namespace orvane::mcp {

std::optional<scope::FullName> profile_scope(db::Connection& db, const ProfileSettings& settings,
                                             const Viewer& viewer, const std::string& workspace) {
  const bool has_users = users::any_exist(db);
  const bool is_off = settings.enabled == ProfileEnabled::off ||
                      (settings.enabled == ProfileEnabled::automatic && has_users);
  if (is_off) return std::nullopt;
  const auto of_all = scope::profile_of_workspace(std::string(project_names::default_workspace));
  switch (settings.share) {
    case ProfileShare::off:
      return std::nullopt;
    case ProfileShare::global:
      return of_all;
    case ProfileShare::workspace:
      return scope::profile_of_workspace(workspace);
    case ProfileShare::automatic:
    case ProfileShare::user:
      break;
  }
  if (!has_users) return of_all;
  return viewer.user ? std::optional(scope::own_profile(viewer)) : std::nullopt;
}

}  // namespace orvane::mcp

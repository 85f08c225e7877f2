/*
 * Asks the settings how profiles are shared, given whether any account exists, and turns the
 * answer into the scope for everybody, for the workspace or for the viewer alone.
 */
#include "mcp/profile_scope.h"

#include "store/users.h"

namespace orvane::mcp {

std::optional<scope::FullName> profile_scope(db::Connection& db, const ProfileSettings& settings,
                                             const Viewer& viewer, const std::string& workspace) {
  switch (settings.shared_by(users::any_exist(db))) {
    case ProfileShare::global:
      return scope::global();
    case ProfileShare::workspace:
      return scope::profile_of_workspace(workspace);
    case ProfileShare::user:
      return scope::own_profile(viewer);
    default:
      return std::nullopt;
  }
}

}  // namespace orvane::mcp

/*
 * Asks the API for the projects, and the admin address only where the API answers "not found";
 * other failures reach the caller.
 */
#include "cli/server/project_list.h"

#include "admin/projects.h"

namespace orvane::cli {

std::vector<projects::Summary> readable_projects(ServerClient& server) {
  try {
    return server.get_json<std::vector<projects::Summary>>("/api/v1/projects");
  } catch (const std::exception& error) {
    if (!is_not_found(error)) throw;
  }
  return server.get_json<admin::ProjectList>("/admin/projects").projects;
}

}  // namespace orvane::cli

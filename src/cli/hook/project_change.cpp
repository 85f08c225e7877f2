#include "cli/hook/project_change.h"

#include "cli/hook/cursor_file.h"

namespace orvane::cli {

bool changes_project(const AgentEvent& event, const EventProject& project,
                     const std::filesystem::path& data_dir) {
  if (event.session.empty()) return false;
  // Directories below one another may be two projects; only the server knows.
  const bool has_name = project.project || project.identity;
  const json::Value now = {project.workspace.value_or(""), project.project.value_or(""),
                           project.identity.value_or(""), has_name ? "" : event.directory.native()};
  const std::filesystem::path path = cursor_path(data_dir / "session-projects", event.session);
  if (read_cursor_file(path) == now) return false;
  write_cursor_file(path, now);
  return true;
}

}  // namespace orvane::cli

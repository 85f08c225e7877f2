/*
 * Reports the state of a project's memory: its counts and scope from the store, then trouble with
 * its wiki files and with the wiki's history. The store part runs in a read callback that also
 * hands out the project's ids, which the file check needs afterwards. The two trouble reports
 * appear in the answer only when there is something to tell.
 */
#include "core/page_path.h"
#include "mcp/page_tools.h"
#include "mcp/tools.h"
#include "store/search/project_snapshot.h"

namespace orvane::mcp {
namespace {

struct StatusArgs {
  std::optional<std::string> project;
  std::optional<std::string> workspace;

  static const record::Table& table() {
    static const auto table = record::Table::of<StatusArgs>(
        "StatusArgs",
        {
            record::optional<&StatusArgs::project>("project").says(
                "Project to report counts for. Session-aware clients may omit it for the\n"
                "current project. Static MCP clients must pass it together with\n"
                "`workspace` for every project-scoped call."),
            record::optional<&StatusArgs::workspace>("workspace")
                .says("Workspace to report together with `project`. Session-aware clients may\n"
                      "omit both for the current project; static MCP clients must pass both."),
        });
    return table;
  }
};

// Of the wiki, that could not be read as their writers meant them. The user should hear of it.
json::Array files_to_mend(const Scope& project, const ToolContext& context) {
  // Bounds the answer, not the search: the loop goes on past 20 files but adds no more, and the
  // answer doesn't say that some were left out.
  constexpr std::size_t most = 20;
  const std::string directory = wiki::page_file(project.workspace, project.project);
  json::Array files;
  for (const auto& [file, fault] : context.wiki.files().faults(directory)) {
    // Cuts off the project directory and the separator after it. With the directory "w/p", the
    // file "w/p/notes/a.md" becomes "notes/a.md". This relies on faults() giving files below that
    // directory.
    const std::string path = file.substr(directory.size() + 1);
    // Pages that belong to others are passed over without using up one of the places. The size is
    // tested first, so a full list spares the ownership check.
    if (files.size() < most && !belongs_to_others(project, path, context))
      files.push_back({{"path", path}, {"fault", fault}});
  }
  return files;
}

json::Value status(const StatusArgs& args, ToolContext& context) {
  // Assigned inside the callback and read after it; files_to_mend would otherwise have no resolved
  // project, since the arguments may name none.
  Scope project;
  json::Object answer = context.store.read([&](db::Connection& db) -> json::Object {
    const ResolvedScope scope = scope_to_read(db, args, context);
    warn_if_guessed(scope, context);
    project = scope.ids;
    return {{"counts", record::to_json(project_counts(db, scope.ids, context.reader()))},
            {"scope", json_of(scope)}};
  });
  if (json::Array files = files_to_mend(project, context); !files.empty())
    answer["files_to_mend"] = std::move(files);
  // The key is missing when the history reports no problem, so callers should test for its
  // presence.
  if (auto problem = context.wiki.history().health().report().problem)
    answer["history_problem"] = *std::move(problem);
  return answer;
}

}  // namespace

Tool memory_status() {
  return Tool::of<StatusArgs>("memory_status", "Memory status", reads, status);
}

}  // namespace orvane::mcp

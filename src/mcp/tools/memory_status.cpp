#include "mcp/tools.h"
#include "store/project_snapshot.h"

namespace orvane::mcp {
namespace {

struct StatusArgs {
  std::optional<std::string> project;
  std::optional<std::string> workspace;

  static const record::Table& table() {
    static const auto table = record::Table::of<StatusArgs>("StatusArgs", {
        record::optional<&StatusArgs::project>("project").says(
            "Project to report counts for. Session-aware clients may omit it for the\n"
            "current project. Static MCP clients must pass it together with\n"
            "`workspace` for every project-scoped call."),
        record::optional<&StatusArgs::workspace>("workspace").says(
            "Workspace to report together with `project`. Session-aware clients may\n"
            "omit both for the current project; static MCP clients must pass both."),
    });
    return table;
  }
};

json::Value status(const StatusArgs& args, ToolContext& context) {
  return context.store.read([&](db::Connection& db) -> json::Value {
    const ResolvedScope scope = scope_to_read(db, args, context);
    warn_if_guessed(scope, context);
    return {{"counts", record::to_json(project_counts(db, scope.ids, context.reader()))},
            {"scope", json_of(scope)}};
  });
}

}  // namespace

Tool memory_status() {
  return Tool::of<StatusArgs>("memory_status", "Memory status", reads, status);
}

}  // namespace orvane::mcp

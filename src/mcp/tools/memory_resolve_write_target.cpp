/*
 * Checks that a destination exists and may be written to, and answers with its workspace, project
 * name and stable id, without writing anything. The arguments are validated first, so that the
 * store is asked with a workspace and exactly one way to name the project.
 */
#include "base/text.h"
#include "mcp/error.h"
#include "mcp/tools.h"

namespace orvane::mcp {
namespace {

struct ResolveWriteTargetArgs {
  std::string workspace;
  std::optional<std::string> project;
  std::optional<std::string> project_id;

  static const record::Table& table() {
    static const auto table = record::Table::of<ResolveWriteTargetArgs>(
        "ResolveWriteTargetArgs",
        {
            record::required<&ResolveWriteTargetArgs::workspace>("workspace")
                .says("Existing workspace containing the destination."),
            record::optional<&ResolveWriteTargetArgs::project>("project").says(
                "Existing project name. Static MCP clients must pass it together with\n"
                "`workspace`. Exactly one of `project` or `project_id` is required."),
            record::optional<&ResolveWriteTargetArgs::project_id>("project_id")
                .says("Stable id of an existing project in `workspace`. Exactly one of\n"
                      "`project` or `project_id` is required."),
        });
    return table;
  }
};

json::Value resolve_write_target(const ResolveWriteTargetArgs& args, ToolContext& context) {
  const auto name = given(args.project);
  const auto id = given(args.project_id);
  if (text::is_blank(args.workspace))
    throw Error(Error::invalid_params, "workspace must not be blank");
  // This test and the next leave exactly one of name and id set. The lookup below depends on it
  // when it dereferences name.
  if (name && id)
    throw Error(Error::invalid_params, "project and project_id are mutually exclusive");
  if (!name && !id)
    throw Error(Error::invalid_params, "exactly one of project or project_id is required");
  // Parsed only if an id was given, so an empty uuid means either no id or a malformed one. The
  // next line tells the two apart by looking at id again.
  const auto uuid = id ? Uuid::parse(*id) : std::nullopt;
  if (id && !uuid) throw Error(Error::invalid_params, "invalid project_id: invalid uuid: " + *id);

  // An empty uuid here means that the project was named, since a malformed id has already thrown.
  // Both lookups ask for write access, although the tool itself is registered as a reading one:
  // the answer is about a later write, and read access would not be enough for that.
  const ResolvedScope scope = context.store.read([&](db::Connection& db) {
    return uuid ? scope::by_id(db, args.workspace, *uuid, context.viewer, Access::write)
                : scope::by_names(db, args.workspace, *name, context.viewer, Access::write);
  });
  // The names come from the resolved scope and not from the arguments, so a call by project_id
  // also learns the project's name.
  return {{"workspace", scope.workspace},
          {"project", scope.project},
          {"project_id", scope.ids.project.text()}};
}

}  // namespace

Tool memory_resolve_write_target() {
  return Tool::of<ResolveWriteTargetArgs>("memory_resolve_write_target",
                                          "Resolve writable memory destination", reads,
                                          resolve_write_target);
}

}  // namespace orvane::mcp

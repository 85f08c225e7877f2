/*
 * Deletes one wiki page and reports the history checkpoints on both sides of the deletion. The
 * order is what protects the page: resolve the project and path, refuse what is no page, compare
 * the expected version if there is one, commit the present content, and only then remove it. The
 * expected version goes along with the removal as well, so a change made after the first
 * comparison ends in a failed call, not a lost edit.
 */
#include <fmt/format.h>

#include "core/page_path.h"
#include "mcp/page_tools.h"
#include "mcp/tools.h"
#include "store/sessions/sessions.h"
#include "wiki/page_files.h"

namespace orvane::mcp {
namespace {

struct DeletePageArgs {
  std::string path;
  std::optional<std::string> project;
  std::optional<std::string> workspace;
  std::optional<std::string> scope;
  std::optional<std::string> expected_page_id;

  static const record::Table& table() {
    static const auto table = record::Table::of<DeletePageArgs>(
        "DeletePageArgs",
        {
            record::required<&DeletePageArgs::path>("path").says(
                "Exact wiki path to delete (e.g. `notes/foo.md`)."),
            record::optional<&DeletePageArgs::project>("project").says(
                "Project to delete from. Session-aware clients may omit it for the current\n"
                "project. Static MCP clients must pass it together with `workspace` for\n"
                "every project-scoped call."),
            record::optional<&DeletePageArgs::workspace>("workspace")
                .says("Workspace to delete from together with `project`. Session-aware clients\n"
                      "may omit both for the current project; static MCP clients must pass both.\n"
                      "Missing explicit sibling scope fails closed instead of falling back."),
            record::optional<&DeletePageArgs::scope>("scope").says(
                "Set to `\"profile\"` to delete an entry of your cross-project profile\n"
                "(`path` is taken under `profile/`). Cannot be combined with\n"
                "`workspace`/`project`."),
            record::optional<&DeletePageArgs::expected_page_id>("expected_page_id")
                .says("Delete only if this is still the page's latest version id (the\n"
                      "`page_id` that `memory_read_page` returned). If the page changed or is\n"
                      "already gone, nothing is deleted and the call fails with\n"
                      "`reason: \"precondition_failed\"` and the current id. Omit for a normal\n"
                      "delete."),
        });
    return table;
  }
};

json::Value delete_page(const DeletePageArgs& args, ToolContext& context) {
  const auto seen = seen_page(args.expected_page_id);
  const PageProject project = project_to_write({args.workspace, args.project, {}, args.scope},
                                               context, {.only_scope = "profile"});
  // From here on the resolved path is used and not the argument, so the file check, the commit
  // messages and the answer all name the same page.
  const std::string path = changeable_path(project.scope.ids, project.path_of(args.path, context), "delete", context);
  // Comes before the commit, so a refused call leaves no checkpoint behind.
  if (!context.wiki.files().is_page(wiki::file_of({project.scope.ids, path})))
    throw Error(Error::invalid_params, path + " is no page; nothing was deleted");
  // Reads the store anew at each call, so the id reported in a failure is the one that is current
  // when the error is built, not one remembered from the start.
  const auto latest = [&] {
    return context.store.read(
        [&](db::Connection& db) { return pages::latest_id(db, project.scope.ids, path); });
  };
  if (seen && latest() != seen->latest) throw precondition_failed(path, *seen, latest());

  // What is about to go must be in the history, or nobody could bring it back.
  context.wiki.files().report(wiki::file_of({project.scope.ids, path}));
  const auto before = context.wiki.history().commit_reported("pre-memory_delete_page: " + path);
  // Without an expected id the removal gets no version to hold to and takes the page as it is.
  const bool is_gone = context.wiki.remove({project.scope.ids, path}, context.caller,
                                           seen ? seen->latest : std::nullopt);
  // For a caller who named a version, a removal that did nothing is an error. Without one it is an
  // ordinary answer with `deleted` false and a hint.
  if (seen && !is_gone) throw precondition_failed(path, *seen, latest());
  // The second checkpoint is made inside the conditional, so nothing is committed for a deletion
  // that did not happen. `pre_checkpoint` is null when the earlier commit gave back no id.
  json::Object answer = {{"path", path},
                         {"deleted", is_gone},
                         {"pre_checkpoint", before ? json::Value(*before) : nullptr},
                         {"checkpoint", is_gone ? checkpoint("memory_delete_page: " + path, context) : nullptr}};
  if (!is_gone) answer["hint"] = "there is no such page; nothing was deleted" + similar_name(path, project, context);
  // Whoever was asked to forget must not say that it is done.
  const auto session = is_gone ? page_path::session_of(path) : std::nullopt;
  // Applies only if the deleted path names a session that the store still has. It cannot overwrite
  // the hint above: that one needs a failed removal, this one a successful one.
  if (session && context.store.read([&](db::Connection& db) { return sessions::find(db, *session); }))
    answer["hint"] = fmt::format("only this summary is gone: what the session recorded stays, and searches find it; `orvane "
                                 "purge-session --session-id {}` deletes all of it",
                                 session->text());
  return answer;
}

}  // namespace

Tool memory_delete_page() {
  return Tool::of<DeletePageArgs>(
      "memory_delete_page", "Delete memory page",
      {.destroys = true, .repeats_harmlessly = true, .reaches_out = true}, delete_page);
}

}  // namespace orvane::mcp

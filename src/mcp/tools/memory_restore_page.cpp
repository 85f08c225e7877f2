/*
 * Brings a wiki page back to its state in an earlier checkpoint, or lists the checkpoints to
 * choose from. Both uses share the operator check and the resolving of project and path; the
 * presence of rev then decides between them. A restore reads the page from the named commit, hands
 * that state to the wiki as a new write, and records a checkpoint of its own. Failures that the
 * caller can act on are turned into invalid_params errors.
 */
#include <algorithm>
#include <fmt/format.h>

#include "base/error.h"
#include "mcp/page_tools.h"
#include "mcp/tools.h"
#include "store/errors.h"
#include "wiki/page_files.h"

namespace orvane::mcp {
namespace {

struct RestorePageArgs {
  std::string path;
  std::optional<std::string> rev;
  std::optional<std::uint64_t> limit;
  std::optional<std::string> project;
  std::optional<std::string> workspace;
  std::optional<std::string> scope;

  static const record::Table& table() {
    static const auto table = record::Table::of<RestorePageArgs>(
        "RestorePageArgs",
        {
            record::required<&RestorePageArgs::path>("path").says(
                "Exact wiki path to restore or inspect (e.g. `notes/foo.md`)."),
            record::optional<&RestorePageArgs::rev>("rev").says(
                "Checkpoint commit to restore from, as listed by a call without `rev`\n"
                "(the newest one is the change being undone). Omit it to\n"
                "list the checkpoints that changed this page."),
            record::optional<&RestorePageArgs::limit>("limit").count().says(
                "Maximum checkpoints to list when `rev` is omitted (default 20, max 100)."),
            record::optional<&RestorePageArgs::project>("project").says(
                "Project of the page. Static MCP clients must pass it together with\n"
                "`workspace` on every project-scoped call."),
            record::optional<&RestorePageArgs::workspace>("workspace")
                .says("Workspace of the page, together with `project`."),
            record::optional<&RestorePageArgs::scope>("scope").says(
                "Set to `\"profile\"` for an entry of your cross-project profile. Cannot be\n"
                "combined with `workspace`/`project`."),
        });
    return table;
  }
};

// An empty history is an answer here and not an error: the list comes back empty, together with a
// hint that may name a similar path. This is what a mistyped path leads to.
json::Value checkpoints_of(const PageProject& project, const WikiFile& page, std::size_t limit, ToolContext& context) {
  json::Array checkpoints;
  for (const auto& entry : context.wiki.commits_of(page, limit))
    checkpoints.push_back(
        {{"rev", entry.commit}, {"summary", entry.summary}, {"time", entry.time}});
  json::Object answer = {{"path", page.path}};
  if (checkpoints.empty())
    answer["hint"] = "no version of a page with this path is kept" + similar_name(page.path, project, context) +
                     "; `orvane checkpoints --limit 100` lists the paths of deleted ones";
  answer["checkpoints"] = std::move(checkpoints);
  return answer;
}

// Translates a single failure, the purged session, into an error that names the page. Other kinds
// of StoreError go on unchanged through the bare throw, which keeps the original exception object,
// and exceptions of other types aren't caught.
Uuid restored(const WikiFile& page, const ParsedPage& state, ToolContext& context) {
  try {
    return context.wiki.restore(page, state, context.caller);
  } catch (const StoreError& error) {
    if (error.kind() != StoreError::Kind::session_purged) throw;
    throw Error(Error::invalid_params,
                fmt::format("cannot restore {}: {}", page.path, error.what()));
  }
}

json::Value restore_page(const RestorePageArgs& args, ToolContext& context) {
  // Comes before anything else, so listing checkpoints needs an operator just as restoring does.
  context.require_operator();
  // The project is resolved as for a write even when the call only lists. The empty third value
  // stands where memory_write_page passes project_id, which this tool doesn't offer.
  const PageProject project = project_to_write({args.workspace, args.project, {}, args.scope}, context,
                                               {.only_scope = "profile"});
  const WikiFile page{project.scope.ids, project.path_of(args.path, context)};
  const auto revision = given(args.rev);
  // Without a revision nothing is changed. The limit is moved into 1 to 100: 0 lists one
  // checkpoint and 500 lists a hundred. With a revision the limit has no effect.
  if (!revision)
    return checkpoints_of(project, page, std::clamp<std::uint64_t>(args.limit.value_or(20), 1, 100),
                          context);

  // Declared outside the try block so that the restore below isn't covered by its handler.
  // Failures of the restore would otherwise be reported as an unreadable commit.
  ParsedPage state;
  try {
    state = context.wiki.read_commit(*revision, page);
  } catch (const std::exception& error) {
    throw Error(Error::invalid_params,
                fmt::format("cannot read {} at {}: {}", page.path, *revision, describe(error)));
  }
  // The order of these entries matters: a braced list is evaluated from left to right, so the page
  // is restored before the checkpoint is made. Swapping the two would take the checkpoint without
  // the restored page. If the restore throws, no checkpoint is made here.
  return {{"page_id", restored(page, state, context).text()},
          {"path", page.path},
          {"checkpoint", checkpoint("memory_restore_page: " + page.path, context)},
          {"restored_from", *revision}};
}

}  // namespace

Tool memory_restore_page() {
  return Tool::of<RestorePageArgs>("memory_restore_page", "Restore memory page",
                                   {.destroys = true, .repeats_harmlessly = true}, restore_page);
}

}  // namespace orvane::mcp

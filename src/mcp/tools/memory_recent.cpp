/*
 * Lists the recent pages of one project, or of everywhere when the call names no project and the
 * active context searches everywhere. The limit and the path prefix are checked before the store
 * is opened, and one read then fills one of two lists in the answer. Ids of pages listed from a
 * single project are collected during the read and reported to the context's notes after it.
 */
#include "mcp/query_args.h"
#include "mcp/tools.h"
#include "store/pages/listing.h"
#include "store/search/hit.h"

namespace orvane::mcp {
namespace {

struct RecentArgs {
  std::optional<std::uint64_t> limit;
  std::optional<std::string> path_prefix;
  std::optional<std::string> project;
  std::optional<std::string> workspace;

  static const record::Table& table() {
    static const auto table = record::Table::of<RecentArgs>(
        "RecentArgs",
        {
            record::optional<&RecentArgs::limit>("limit").alias("n").count().says(
                "Maximum number of recent pages to return (default 10, max 100)."),
            record::optional<&RecentArgs::path_prefix>("path_prefix")
                .says("Keep only pages whose project-relative path starts with this literal\n"
                      "prefix, such as `decisions/`, before the cut to `limit`. `%`, `_`, and\n"
                      "backslash have no wildcard meaning."),
            record::optional<&RecentArgs::project>("project").says(
                "Project to read. Session-aware clients may omit it for the current\n"
                "project. Static MCP clients must pass it together with `workspace` for\n"
                "every project-scoped call."),
            record::optional<&RecentArgs::workspace>("workspace")
                .says("Workspace to read together with `project`. Session-aware clients may omit\n"
                      "both for the current project; static MCP clients must pass both."),
        });
    return table;
  }
};

// At most one of the two lists gets entries in a call: hits for a single project, global_hits for
// the listing across projects.
struct RecentAnswer {
  std::vector<SearchHit> hits;
  std::vector<GlobalHit> global_hits;

  static const record::Table& table() {
    static const auto table = record::Table::of<RecentAnswer>(
        "RecentAnswer", {
                            record::required<&RecentAnswer::hits>("hits"),
                            record::defaulted<&RecentAnswer::global_hits>("global_hits").left_out(),
                        });
    return table;
  }
};

json::Value recent(const RecentArgs& args, ToolContext& context) {
  const std::int64_t limit = result_limit(args.limit, context.config);
  check_filter("path_prefix", args.path_prefix, 1024);
  pages::Filter filter;
  // given() decides whether there is a prefix at all, but the filter takes the argument itself, as
  // the caller wrote it. Otherwise filter.path_prefix stays unset.
  if (given(args.path_prefix)) filter.path_prefix = args.path_prefix;
  const Reader reader = context.reader();
  // Either name alone is enough to rule out the listing across projects; whether one name suffices
  // to find a project is left to scope_to_read.
  const bool names_project = given(args.workspace) || given(args.project);

  RecentAnswer answer;
  // Lives outside the callback, as does answer, because both are filled inside it and used once
  // the read is over.
  std::vector<Uuid> shown;
  context.store.read([&](db::Connection& db) {
    // This branch leaves before a scope is resolved, so it needs no current project. It adds
    // nothing to shown, and the notes below then receive an empty list.
    if (!names_project && context.active.searches_everywhere) {
      for (const auto& page : pages::recent_anywhere(db, reader, filter, limit))
        answer.global_hits.push_back(GlobalHit::of(page));
      return;
    }
    const auto scope = scope_to_read(db, args, context);
    for (const auto& page : pages::recent(db, scope.ids, reader, filter, limit)) {
      answer.hits.push_back(SearchHit::of(page));
      shown.push_back(page.id);
    }
  });
  context.notes.shown(shown, context.key);
  return record::to_json(answer);
}

}  // namespace

Tool memory_recent() {
  return Tool::of<RecentArgs>("memory_recent", "Recent memory", reads, recent);
}

}  // namespace orvane::mcp

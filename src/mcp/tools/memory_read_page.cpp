/*
 * Returns one page in full or up to a limit, named by its path or found by a query. The scope is
 * resolved first, then the path within it, and only then is the page read; a page that belongs to
 * others is treated as if it were missing. The answer adds an outline and the real length and, on
 * request, the pages linked from there. At the end the call notes which pages were shown and that
 * this one was used.
 */
#include <algorithm>
#include <fmt/format.h>

#include "base/text.h"
#include "core/clip.h"
#include "core/page_patch.h"
#include "core/page_path.h"
#include "knowledge/ranked_search.h"
#include "mcp/page_tools.h"
#include "mcp/tools.h"
#include "store/pages/pages.h"
#include "store/pages/related_pages.h"
#include "store/sessions/sessions.h"
#include "wiki/page_reading.h"

namespace orvane::mcp {
namespace {

// Neither path nor query is required by the table, although one of them is needed: path_to_read
// enforces that and lets path win if both are given.
struct ReadPageArgs {
  std::optional<std::string> query;
  std::optional<std::string> path;
  std::optional<std::string> project;
  std::optional<std::string> project_id;
  std::optional<std::string> workspace;
  std::optional<std::string> scope;
  bool include_related = false;
  std::optional<std::uint8_t> related_depth;
  std::optional<std::uint64_t> max_chars;

  static const record::Table& table() {
    static const auto table = record::Table::of<ReadPageArgs>(
        "ReadPageArgs",
        {
            record::optional<&ReadPageArgs::query>("query")
                .alias("q search")
                .says("FTS5 query to find the page (searches and returns the top hit's full\n"
                      "body). You MUST pass exactly one of `query` or `path` — never neither,\n"
                      "and never `null`. Ignored when `path` is provided."),
            record::optional<&ReadPageArgs::path>("path").says(
                "Exact wiki path (e.g. `notes/foo.md`), typically taken verbatim from a\n"
                "`memory_recent` or `memory_query` hit. You MUST pass exactly one of\n"
                "`path` or `query` — never neither, and never `null`. Takes precedence\n"
                "over `query`."),
            record::optional<&ReadPageArgs::project>("project").says(
                "Project to read from. Session-aware clients may omit it for the current\n"
                "project. Static MCP clients must pass it together with `workspace` for\n"
                "every project-scoped call."),
            record::optional<&ReadPageArgs::project_id>("project_id")
                .says("Stable id of an existing project. Requires `workspace`, is mutually\n"
                      "exclusive with `project` and `scope`, and never creates a project."),
            record::optional<&ReadPageArgs::workspace>("workspace")
                .says("Workspace to read together with `project`. Session-aware clients may omit\n"
                      "both for the current project; static MCP clients must pass both."),
            record::optional<&ReadPageArgs::scope>("scope").says(
                "Set to `\"global\"` to read from the reserved cross-project global\n"
                "scope, or `\"profile\"` to read a cross-project profile entry (same\n"
                "target as `memory_write_page` / `memory_delete_page` with\n"
                "`scope: \"profile\"`; paths are placed under `profile/` if needed).\n"
                "Cannot be combined with `workspace` or `project`."),
            record::defaulted<&ReadPageArgs::include_related>("include_related")
                .says("Opt-in: also walk the link graph outward from this page and return the\n"
                      "reachable pages in a `related` array. Default false → the response is\n"
                      "byte-identical to a plain single-page read (no `related` field)."),
            record::optional<&ReadPageArgs::related_depth>("related_depth")
                .says("How many hops to walk when `include_related` is set. Default 1 (direct\n"
                      "neighbours only); hard-capped at 3, so a larger value is clamped.\n"
                      "Ignored when `include_related` is false."),
            record::optional<&ReadPageArgs::max_chars>("max_chars")
                .count()
                .says("Cap the returned body at this many characters (default 12000, min\n"
                      "500, max 64000). Longer bodies end with a visible truncation marker\n"
                      "and the response adds `truncated: true` and `total_chars`. Raise\n"
                      "this only when you actually need the whole page; most callers should\n"
                      "keep the default."),
        });
    return table;
  }
};

// Who writes a shared slot where people have their own gets theirs, and finds it again by the same
// name.
std::string own_slot_or(std::string path, const PageProject& project, const ToolContext& context) {
  // Without slots per user, shared paths are left as they are and the store is not asked.
  if (!context.config.slots.per_user) return path;
  const auto own = page_path::for_writing(path, context.caller.actor.slot_namespace());
  // May run only if own is set, because it is dereferenced inside; the condition below sees to
  // that by its order.
  const auto exists = [&](db::Connection& db) {
    return pages::latest_id(db, project.scope.ids, *own).has_value();
  };
  // The personal path is used only if it differs and a page is stored there. Otherwise the shared
  // one is read, so somebody without a slot of their own still sees the common text.
  return own && *own != path && context.store.read(exists) ? *own : path;
}

// The path that is given, or that of the best hit.
std::string path_to_read(const ReadPageArgs& args, const PageProject& project,
                         const ToolContext& context) {
  // A given path is not searched for: it is placed within the project, exchanged for the caller's
  // own slot where there is one, and query is ignored.
  if (const auto path = given(args.path))
    return own_slot_or(project.path_of(*path, context), project, context);
  const auto query = given(args.query);
  if (!query) {
    throw Error(
        Error::invalid_params,
        "memory_read_page requires exactly one of `path` or `query` as a non-null string — "
        "do not retry with both null. Pass the page's path from a memory_recent/memory_query "
        "hit, e.g. {\"path\": \"notes/topic.md\"}, or search by content with {\"query\": "
        "\"topic keywords\"}.");
  }
  // Callers also pass a path as the query. If the text is exactly the path of a stored page, that
  // page is meant, and a search by words might bring up another one.
  const auto is_path = [&](db::Connection& db) {
    return pages::latest_id(db, project.scope.ids, *query).has_value();
  };
  // Not for profiles, where a hit must lie under "profile/" and the bare text need not. A page
  // that belongs to others does not count either, and the text is then searched for like any
  // other.
  if (!project.is_profile && context.store.read(is_path) && !belongs_to_others(project.scope.ids, *query, context))
    return *query;
  // One hit is enough, since only its path is used. The ranker gets the same reranking and meaning
  // as the context offers, and no page at all is an error, not an empty answer.
  PageQuery search{.text = *query, .limit = 1};
  if (project.is_profile) search.filter.path_prefix = "profile/";
  const knowledge::Ranker ranker{context.store, context.config, context.meaning, context.reranking};
  const PageResults found = ranker.search({project.scope.ids}, search, context.reader(), context.stop);
  if (found.hits.empty())
    throw Error(Error::invalid_params, "no pages found for query " + text::quoted(*query));
  return found.hits.front().path;
}

json::Value json_of(const RelatedPage& page) {
  return {{"path", page.path},           {"title", page.title},     {"kind", page.kind},
          {"workspace", page.workspace}, {"project", page.project}, {"depth", page.depth},
          {"direction", page.direction}};
}

// Keep the order: the limits, the outline and the notes all rely on the page that is left after
// the check for its owner.
json::Value read_page(const ReadPageArgs& args, ToolContext& context) {
  const PageProject project =
      project_to_read({args.workspace, args.project, args.project_id, args.scope}, context);
  const std::string path = path_to_read(args, project, context);
  auto page = wiki::read_page(context.wiki, {project.scope.ids, path});
  // Asked again now that the frontmatter is known, which the path alone could not tell. Clearing
  // the page leads into the same error as for a missing one.
  if (page && belongs_to_others(project.scope.ids, path, context, page->frontmatter)) page.reset();
  if (!page) {
    // The advice to name workspace and project helps only those whose scope was worked out for
    // them, so it is left out when they named it.
    const bool is_guessed = project.scope.source != ScopeSource::named;
    throw Error(
        Error::invalid_params,
        fmt::format("page {} not found in resolved scope {}{}{}", path, project.scope.label(),
                    similar_name(path, project, context),
                    is_guessed ? " — this scope was auto-resolved from the active project; pass "
                                 "explicit workspace+project if this is a parallel multi-project "
                                 "session where the write may have landed in a different scope"
                               : ""));
  }

  // Values out of range are adjusted, not refused: 100 becomes 500 and 100,000 becomes 64,000.
  const std::size_t most = std::clamp<std::uint64_t>(args.max_chars.value_or(12'000), 500, 64'000);
  // Counted in code points over the whole body, before it is clipped, so that the caller learns
  // how much there is.
  const std::size_t total = text::count_code_points(page->body);
  // Also taken from the whole body, so sections behind the cut can still be found and patched by
  // their headings.
  const page_patch::Outline outline = page_patch::outline(page->body);
  // The frontmatter is moved into the answer and must not be read from the page after this.
  // Without a version, page_id is present but null.
  json::Object answer = {{"path", path},
                         {"page_id", page->version ? json::Value(page->version->text()) : nullptr},
                         {"title", page->title},
                         {"body", clip(page->body, most, "body")},
                         {"frontmatter", std::move(page->frontmatter)},
                         {"sections", record::to_json(outline.sections)},
                         {"sections_truncated", outline.is_truncated}};
  // Tells the caller that the text came out of the store and not from the file. Such a page is
  // refused by the patch tool.
  if (page->is_from_store) answer["served_from"] = "db-fallback";
  // A body of exactly the limit is complete: 12,000 characters at a limit of 12,000 give false,
  // one more gives true.
  answer["truncated"] = total > most;
  answer["total_chars"] = total;

  // Collects the ids for the notes below: this page, if it has a version, and each related one.
  std::vector<Uuid> shown;
  if (page->version) shown.push_back(*page->version);
  if (args.include_related) {
    // At least one hop and at most three: 0 becomes 1, and 200 becomes 3.
    const int depth = std::clamp<int>(args.related_depth.value_or(1), 1, 3);
    json::Array related;
    for (const RelatedPage& other : context.store.read([&](db::Connection& db) {
           return related_pages(db, project.scope.ids, path, context.reader(), depth);
         })) {
      related.push_back(json_of(other));
      shown.push_back(other.id);
    }
    // Present whenever it was asked for, so an empty array means that nothing is linked, while a
    // missing key means that nobody asked.
    answer["related"] = std::move(related);
  }
  if (page->is_expired) answer["expired"] = true;
  context.notes.shown(shown, context.key);
  // Only the page that was asked for counts as used; the related ones were merely listed. Without
  // a version there is no id to note.
  if (page->version)
    context.notes.used(context.key, context.viewer, project.scope.ids, *page->version, true);
  return answer;
}

}  // namespace

Tool memory_read_page() {
  return Tool::of<ReadPageArgs>("memory_read_page", "Read memory page", reads, read_page);
}

}  // namespace orvane::mcp

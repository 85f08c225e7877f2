#include <algorithm>
#include <fmt/format.h>

#include "base/text.h"
#include "core/page_patch.h"
#include "mcp/page_tools.h"
#include "mcp/tools.h"
#include "wiki/page_reading.h"

namespace orvane::mcp {
namespace {

struct ReadPageArgs {
  std::optional<std::string> path;
  std::optional<std::string> project;
  std::optional<std::string> project_id;
  std::optional<std::string> workspace;
  std::optional<std::string> scope;
  std::optional<std::uint64_t> max_chars;

  static const record::Table& table() {
    static const auto table = record::Table::of<ReadPageArgs>("ReadPageArgs", {
        record::optional<&ReadPageArgs::path>("path").says(
            "Exact wiki path (e.g. `notes/foo.md`), typically taken verbatim from a\n"
            "`memory_recent` or `memory_query` hit."),
        record::optional<&ReadPageArgs::project>("project").says(
            "Project to read from. Session-aware clients may omit it for the current\n"
            "project. Static MCP clients must pass it together with `workspace` for\n"
            "every project-scoped call."),
        record::optional<&ReadPageArgs::project_id>("project_id").says(
            "Stable id of an existing project. Requires `workspace`, is mutually\n"
            "exclusive with `project` and `scope`, and never creates a project."),
        record::optional<&ReadPageArgs::workspace>("workspace").says(
            "Workspace to read together with `project`. Session-aware clients may omit\n"
            "both for the current project; static MCP clients must pass both."),
        record::optional<&ReadPageArgs::scope>("scope").says(
            "Set to `\"global\"` to read from the reserved cross-project global\n"
            "scope, or `\"profile\"` to read a cross-project profile entry (same\n"
            "target as `memory_write_page` / `memory_delete_page` with\n"
            "`scope: \"profile\"`; paths are placed under `profile/` if needed).\n"
            "Cannot be combined with `workspace` or `project`."),
        record::optional<&ReadPageArgs::max_chars>("max_chars").count().says(
            "Cap the returned body at this many characters (default 12000, min\n"
            "500, max 64000). A longer body ends with a visible truncation marker,\n"
            "and the response then has `truncated: true` and `total_chars`. Raise it\n"
            "only when you need the whole page; otherwise keep the default."),
    });
    return table;
  }
};

// The first characters, with a note of how many more there are.
std::string first_chars(std::string_view text, std::size_t most, std::size_t total) {
  if (total <= most) return std::string(text);
  std::string_view rest = text;
  for (std::size_t i = 0; i < most; ++i) text::next_code_point(rest);
  return fmt::format("{}\n[body truncated; {} chars omitted]",
                     text.substr(0, text.size() - rest.size()), total - most);
}

json::Value read_page(const ReadPageArgs& args, ToolContext& context) {
  const PageProject project =
      project_to_read({args.workspace, args.project, args.project_id, args.scope}, context);
  const std::string_view given = text::trim(args.path ? *args.path : std::string_view());
  if (given.empty()) {
    throw Error(Error::invalid_params,
                "memory_read_page requires `path` as a non-null string — do not retry with null. "
                "Pass the page's path from a memory_recent/memory_query hit, e.g. "
                "{\"path\": \"notes/topic.md\"}.");
  }
  const std::string path = project.path_of(given);
  auto page = wiki::read_page(context.wiki, {project.scope.ids, path});
  if (!page) {
    const bool is_guessed = project.scope.source != ScopeSource::named;
    throw Error(Error::invalid_params,
                fmt::format("page {} not found in resolved scope {}{}", path, project.scope.label(),
                            is_guessed
                                ? " — this scope was auto-resolved from the active project; pass "
                                  "explicit workspace+project if this is a parallel multi-project "
                                  "session where the write may have landed in a different scope"
                                : ""));
  }

  const std::size_t most = std::clamp<std::uint64_t>(args.max_chars.value_or(12'000), 500, 64'000);
  const std::size_t total = text::count_code_points(page->body);
  const page_patch::Outline outline = page_patch::outline(page->body);
  json::Object answer = {{"path", path},
                         {"page_id", page->version ? json::Value(page->version->text()) : nullptr},
                         {"title", page->title},
                         {"body", first_chars(page->body, most, total)},
                         {"frontmatter", std::move(page->frontmatter)},
                         {"sections", record::to_json(outline.sections)},
                         {"sections_truncated", outline.is_truncated}};
  if (page->is_from_store) answer["served_from"] = "db-fallback";
  answer["truncated"] = total > most;
  answer["total_chars"] = total;
  if (page->is_expired) answer["expired"] = true;
  if (page->version) context.readings.add({*page->version}, context.caller.actor.identity_key());
  return answer;
}

}  // namespace

Tool memory_read_page() {
  return Tool::of<ReadPageArgs>("memory_read_page", "Read memory page", reads, read_page);
}

}  // namespace orvane::mcp

/*
 * Writes several wiki pages with one conditional call, so that a single stale page stops the whole
 * batch. write_pages checks sizes and destination first, has guarded_write turn each entry into a
 * finished write, and only then hands the full list to write_all; a refusal on the way therefore
 * leaves no page written. Paths and redactions are kept beside the writes under the same index,
 * because conflicts and new ids come back by position.
 */
#include <algorithm>
#include <fmt/format.h>

#include "base/text.h"
#include "mcp/page_tools.h"
#include "mcp/tools.h"

namespace orvane::mcp {
namespace {

constexpr std::size_t most_pages = 100;
constexpr std::size_t longest_body = 1'048'576;
// 8 * 1,048,576 = 8,388,608 bytes, so a batch of 100 pages has room for about 83,886 bytes each.
constexpr std::size_t longest_bodies = 8 * longest_body;

// The tier stays plain text here; guarded_write turns it into a Tier, where a wrong name can be
// refused together with the page's index.
struct BatchPage : PageDraft {
  std::optional<std::string> tier;
  std::optional<std::string> expected_page_id;
  bool create_only = false;

  static const record::Table& table() {
    static const auto table =
        record::Table::of<BatchPage>(
            "BatchWritePageEntry",
            with_metadata({
                record::required<&BatchPage::path>("path").says("Relative wiki path to write."),
                record::required<&BatchPage::body>("body").says(
                    "Complete Markdown body for this version."),
                record::optional<&BatchPage::title>("title").says(
                    "Explicit title; normally omit and start the body with an H1."),
                record::optional<&BatchPage::tier>("tier").says(
                    "Tier (`working`, `episodic`, `semantic`, `procedural`). Default semantic."),
                record::defaulted<&BatchPage::tags>("tags").says("Tags to attach to the page."),
                record::defaulted<&BatchPage::pinned>("pinned").says(
                    "Pin the page so the decay sweep skips it."),
                record::optional<&BatchPage::expires_at>("expires_at")
                    .says("Optional TTL (RFC3339 instant or `YYYY-MM-DD`)."),
                record::optional<&BatchPage::expected_page_id>("expected_page_id")
                    .says(
                        "Require this latest page version. Mutually exclusive with `create_only`."),
                record::defaulted<&BatchPage::create_only>("create_only")
                    .says("Require the path to be absent. Mutually exclusive "
                          "with\n`expected_page_id`."),
            }))
            .says("One fully materialized page in an atomic conditional batch.");
    return table;
  }
};

struct BatchWritePagesArgs {
  std::string workspace;
  std::optional<std::string> project;
  std::optional<std::string> project_id;
  std::vector<BatchPage> pages;

  static const record::Table& table() {
    static const auto table = record::Table::of<BatchWritePagesArgs>(
        "BatchWritePagesArgs",
        {
            record::required<&BatchWritePagesArgs::workspace>("workspace")
                .says("Existing destination workspace."),
            record::optional<&BatchWritePagesArgs::project>("project").says(
                "Existing destination project name. Static MCP clients must pass it together\n"
                "with `workspace`. Mutually exclusive with `project_id`."),
            record::optional<&BatchWritePagesArgs::project_id>("project_id")
                .says("Stable id of an existing project in `workspace`. Mutually exclusive\n"
                      "with `project`; this form never creates a project."),
            record::required<&BatchWritePagesArgs::pages>("pages").says(
                "Conditional page versions to write atomically, in response order."),
        });
    return table;
  }
};

// Callers count on this never returning: guarded_write reads `*tier` after its check without an
// else.
[[noreturn]] void refuse(const std::string& text) {
  throw Error(Error::invalid_params, text);
}

// Sizes are in bytes, and this runs before the destination is looked up or any page is prepared.
void check_sizes(const std::vector<BatchPage>& pages) {
  if (pages.empty() || pages.size() > most_pages)
    refuse(fmt::format("pages must contain 1-{} entries (got {})", most_pages, pages.size()));
  std::size_t total = 0;
  for (std::size_t i = 0; i < pages.size(); ++i) {
    const std::size_t size = pages[i].body.size();
    if (size > longest_body)
      refuse(fmt::format("pages[{}].body is {} bytes; maximum is {}", i, size, longest_body));
    total += size;
    // Checked after each page, so the total in the message covers the pages so far, not the whole
    // batch. Eight bodies of 1,048,576 bytes reach the limit exactly and pass; a single byte in a
    // ninth gives 8,388,609 and is refused.
    if (total > longest_bodies)
      refuse(fmt::format("page bodies total {} bytes; maximum is {}", total, longest_bodies));
  }
}

GuardedWrite guarded_write(const BatchPage& page, std::size_t index, const PageProject& project,
                           const ToolContext& context) {
  const auto seen = seen_page(page.expected_page_id, page.create_only);
  if (!seen) refuse(fmt::format("pages[{}] requires create_only or expected_page_id", index));
  const std::string tier_name = page.tier.value_or("semantic");
  const auto tier = record::find<Tier>(tier_name);
  if (!tier) refuse(fmt::format("unknown pages[{}].tier {}", index, text::quoted(tier_name)));

  PageWrite write = page_from(page, *tier, fmt::format("pages[{}].", index));
  write.scope = project.scope.ids;
  // The path that comes back from here is the one that is written, compared for duplicates and
  // reported. Scope and path must both be set before check_profile_fields, which is given the
  // write as it stands.
  write.path = changeable_path(project.scope.ids, project.path_of(write.path, context), "write", context);
  check_profile_fields(write, project);
  // Set after page_from and not taken from the arguments: the table has no field by which a client
  // could choose it.
  write.trust = TrustClass::operator_authored;
  return {std::move(write), seen};
}

json::Value write_pages(const BatchWritePagesArgs& args, ToolContext& context) {
  check_sizes(args.pages);
  if (text::is_blank(args.workspace)) refuse("workspace must not be blank");
  if (!given(args.project) && !given(args.project_id))
    refuse("exactly one of project or project_id is required");
  const PageProject project =
      project_to_write({args.workspace, args.project, args.project_id}, context);

  std::vector<GuardedWrite> writes;
  std::vector<std::string> paths;
  std::vector<std::optional<json::Value>> redacted;
  for (const BatchPage& page : args.pages) {
    writes.push_back(guarded_write(page, writes.size(), project, context));
    const std::string& path = writes.back().page.path;
    // Has to happen before write_all, which takes over the bodies.
    redacted.push_back(redactions(writes.back().page.body, context));
    // Finished paths are compared, so two spellings that resolve to one path count as duplicates.
    // A plain scan is enough at this size: 100 pages take at most 4,950 comparisons.
    if (std::ranges::count(paths, path) > 0) refuse("duplicate batch path: " + path);
    paths.push_back(path);
  }

  // The writes are given away here; what follows may use only paths and redacted.
  const auto outcome = context.wiki.write_all(std::move(writes), context.caller);
  if (const auto* conflict = std::get_if<pages::Conflict>(&outcome)) {
    const std::string& path = paths[conflict->index];
    // Unlike refuse this reports invalid_request: the arguments were well formed, but a condition
    // did not hold. The data carries the latest page id, from which a client can prepare its next
    // try.
    throw Error(Error::invalid_request,
                fmt::format("batch precondition failed at pages[{}] ({}); nothing was changed",
                            conflict->index, path),
                {{"reason", "precondition_failed"},
                 {"index", conflict->index},
                 {"path", path},
                 {"current_page_id", id_or_null(conflict->latest)}});
  }
  json::Array written;
  for (const Uuid& id : std::get<std::vector<Uuid>>(outcome)) {
    // Ids come in the order of the writes and written grows by one for each, so its size before
    // the push is the page's index.
    const std::size_t index = written.size();
    written.push_back({{"index", index}, {"path", paths[index]}, {"page_id", id.text()}});
    if (redacted[index]) written.back().get_object()["redacted"] = *redacted[index];
  }
  return {{"pages", std::move(written)},
          {"checkpoint", checkpoint("memory_write_pages_batch", context)}};
}

}  // namespace

Tool memory_write_pages_batch() {
  return Tool::of<BatchWritePagesArgs>("memory_write_pages_batch", "Write memory page batch",
                                       {.destroys = true}, write_pages);
}

}  // namespace orvane::mcp

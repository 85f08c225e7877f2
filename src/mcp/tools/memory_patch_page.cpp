/*
 * Changes an existing page by anchored edits, provided that the caller has seen its latest
 * version. The version id is parsed, project and path are resolved, the page is read and compared
 * with that version, and the edits are then applied to a copy of the body in memory. Only when
 * everything has been accepted is the new body written, with the page's frontmatter, tier and
 * pinned state carried along. The checkpoint follows the write, and each refusal before it leaves
 * the page as it was.
 */
#include <fmt/format.h>

#include "base/text.h"
#include "core/page_metadata.h"
#include "core/page_patch.h"
#include "core/page_path.h"
#include "mcp/page_tools.h"
#include "mcp/session_page.h"
#include "mcp/tools.h"
#include "wiki/page_reading.h"

namespace orvane::mcp {
namespace {

// expected_page_id stays text here, so that patch_page can quote the caller's own spelling when it
// cannot be parsed.
struct PatchPageArgs {
  std::string path;
  std::string expected_page_id;
  std::vector<page_patch::Edit> edits;
  std::optional<std::string> project;
  std::optional<std::string> workspace;
  std::optional<std::string> scope;

  static const record::Table& table() {
    static const auto table = record::Table::of<PatchPageArgs>(
        "PatchPageArgs",
        {
            record::required<&PatchPageArgs::path>("path").says("Existing page path to patch."),
            record::required<&PatchPageArgs::expected_page_id>("expected_page_id")
                .says("Required latest page version from `memory_read_page`. The entire batch\n"
                      "fails if another writer changed or deleted the page."),
            record::required<&PatchPageArgs::edits>("edits").says(
                "Anchored edits, all resolved against the same captured base body."),
            record::optional<&PatchPageArgs::project>("project").says(
                "Project containing the existing page. Session-aware clients may omit it\n"
                "for the current project. Static MCP clients must pass it together with\n"
                "`workspace` for every project-scoped call; partial explicit scope fails\n"
                "closed."),
            record::optional<&PatchPageArgs::workspace>("workspace")
                .says("Workspace containing the existing page, together with `project`.\n"
                      "Session-aware clients may omit both for the current project; static MCP\n"
                      "clients must pass both."),
            record::optional<&PatchPageArgs::scope>("scope").says(
                "Set to `\"global\"` to patch a page in the reserved cross-project global\n"
                "scope, as `memory_read_page` and `memory_write_page` do. Cannot be\n"
                "combined with `workspace` or `project`."),
        });
    return table;
  }
};

// Returns the new body and leaves the old one alone, so a failing edit discards the whole batch.
// The patch error is turned into an invalid_params error whose data lets a client react without
// parsing the message; anchor is null when the error concerns no heading.
std::string patched(std::string_view path, std::string_view body,
                    const std::vector<page_patch::Edit>& edits) {
  try {
    return page_patch::apply_edits(body, edits);
  } catch (const page_patch::Error& error) {
    throw Error(Error::invalid_params,
                fmt::format("cannot patch {}: {}; nothing was changed", path, error.what()),
                {{"reason", error.reason()},
                 {"path", path},
                 {"anchor", error.heading() ? json::Value(*error.heading()) : nullptr}});
  }
}

// Allows "global" as the only named scope. When resolving fails, the error gets the prefix about
// the global scope only if the caller gave a scope; otherwise it passes through unchanged, as the
// prefix would mislead somebody who never asked for one.
PageProject project_to_patch(const PatchPageArgs& args, const ToolContext& context) {
  try {
    return project_to_write({args.workspace, args.project, {}, args.scope}, context,
                            {.only_scope = "global"});
  } catch (const ScopeError& error) {
    if (!given(args.scope)) throw;
    throw refusal_of(error, "scope \"global\" could not be resolved: ");
  }
}

json::Value patch_page(const PatchPageArgs& args, ToolContext& context) {
  // Comes before any lookup, so a malformed id is reported as such and not as a conflict with
  // another writer.
  const auto expected = Uuid::parse(text::trim(args.expected_page_id));
  if (!expected) {
    throw Error(Error::invalid_params,
                "invalid expected_page_id: malformed record in store: invalid uuid: " +
                    args.expected_page_id);
  }
  const PageProject project = project_to_patch(args, context);
  // The path is resolved within the project and then checked for whether it may be changed. All
  // that follows, messages included, uses this result and not args.path.
  const std::string path = changeable_path(project.scope.ids, project.path_of(args.path, context), "write", context);
  auto page = wiki::read_page(context.wiki, {project.scope.ids, path});
  // The same value goes into the conflict errors and into the final write, so that both speak of
  // the version the caller read.
  const pages::Seen seen{expected};
  // Kept apart from the next check for the sake of its hint: a page read from the global scope is
  // looked for in the current project when scope is left out. With a scope given, the hint would
  // be pointless.
  if (!page && !given(args.scope)) {
    throw precondition_failed(
        path, seen, std::nullopt,
        fmt::format(". {} has no page in the resolved project; if you read it "
                    "with scope: \"global\", pass scope: \"global\" here too",
                    path));
  }
  // Both sides are optional, and expected is known to be set. A page without a version therefore
  // counts as changed, too.
  if (!page || page->version != expected)
    throw precondition_failed(path, seen, page ? page->version : std::nullopt);

  // A matching version is not enough, as the reader can also serve a page out of the store when
  // the file is gone.
  if (page->is_from_store) {  // somebody removed it
    throw Error(Error::invalid_params, fmt::format("page {} does not exist on disk", path),
                {{"reason", "not_found"}, {"path", path}});
  }
  // The edits work on exactly the body whose version was compared above, not on a second read.
  std::string body = patched(path, page->body, args.edits);
  // A page without a tier is accepted. An unknown one is refused before the metadata is read,
  // because the write below takes its tier from there.
  const std::string_view tier = json::text_of(page->frontmatter, "tier");
  if (!tier.empty() && !record::find<Tier>(tier)) {
    throw Error(Error::invalid_params, fmt::format("existing page has unknown tier '{}'", tier),
                {{"reason", "invalid_existing_page"}});
  }
  const PageMetadata metadata = PageMetadata::read(path, page->frontmatter);
  // For a page whose path names a session, the frontmatter is stamped anew from the session's
  // record. An unknown session, or frontmatter that is no object, is left alone and does not stop
  // the patch.
  if (const auto id = page_path::session_of(path)) {
    const auto session =
        context.store.read([&](db::Connection& db) { return sessions::find(db, *id); });
    if (session && page->frontmatter.is_object()) stamp(page->frontmatter, *session);
  }
  // Has to run before the write, which moves the body away.
  const auto redacted = redactions(body, context);
  const Uuid version = write({.scope = project.scope.ids,
                              .path = path,
                              .body = std::move(body),
                              .frontmatter = page->frontmatter,
                              .tier = metadata.tier,
                              .pinned = metadata.pinned},
                             seen, context);
  // The checkpoint is made after the write has returned a version, so it can take in the new text.
  json::Object answer{{"page_id", version.text()},
                      {"path", path},
                      {"checkpoint", checkpoint("memory_patch_page: " + path, context)}};
  if (redacted) answer["redacted"] = *redacted;
  return answer;
}

}  // namespace

Tool memory_patch_page() {
  return Tool::of<PatchPageArgs>("memory_patch_page", "Patch memory page", {.destroys = true},
                                 patch_page);
}

}  // namespace orvane::mcp

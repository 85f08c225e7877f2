/*
 * Writes one wiki page on behalf of an admin request. The request's tier and content are turned
 * into a page first, then its workspace and project are resolved, and only then does the page go
 * to the wiki, followed by a checkpoint in the wiki's history. The two tables describe the fields
 * of the request and of the answer by their names on the wire.
 */
#include "admin/write_page.h"

#include <fmt/format.h>

#include "core/page_metadata.h"
#include "core/project_names.h"

namespace orvane::admin {

const record::Table& WritePageRequest::table() {
  // Built at the first call and kept, so the reference returned stays valid for later callers.
  static const auto table = record::Table::of<WritePageRequest>(
      "WritePageAdminRequest",
      with_metadata({
          record::required<&WritePageRequest::workspace>("workspace"),
          record::required<&WritePageRequest::project>("project"),
          record::optional<&WritePageRequest::directory>("directory").left_out(),
          record::required<&WritePageRequest::path>("path"),
          record::required<&WritePageRequest::body>("body"),
          record::optional<&WritePageRequest::title>("title").left_out(),
          record::defaulted<&WritePageRequest::tier>("tier"),
          record::defaulted<&WritePageRequest::tags>("tags"),
          record::defaulted<&WritePageRequest::pinned>("pinned"),
      }));
  return table;
}

const record::Table& WritePageAnswer::table() {
  static const auto table = record::Table::of<WritePageAnswer>(
      "WritePageResponse",
      {
          record::required<&WritePageAnswer::page_id>("page_id"),
          record::required<&WritePageAnswer::path>("path"),
          record::optional<&WritePageAnswer::checkpoint>("checkpoint").left_out(),
          record::optional<&WritePageAnswer::manifest_warning>("manifest_warning").left_out(),
      });
  return table;
}

WritePageAnswer write_page(const WritePageRequest& request, const Context& context) {
  const auto tier = record::find<Tier>(request.tier);
  // Refused before the scope is resolved, so a mistyped tier leaves no new workspace or project
  // behind.
  if (!tier) throw Refusal(422, fmt::format("unknown tier '{}'", request.tier));
  PageWrite page = page_of(request, *tier);
  // Resolving runs as a write because it may have to make the workspace or the project.
  const ResolvedScope scope = context.store.write("resolve_scope", [&](db::Connection& db) {
    return scope::for_writing(db, {request.workspace, request.project, scope::Beginning::in(request.directory)},
                              {.is_unrestricted = true}, {.may_be_anothers = true},
                              context.store.new_projects());
  });
  // Stands before the steps that can still throw and lives until the function is left, by
  // whichever way.
  const scope::NewProjectGuard guard(context.store, scope);
  // Without an earlier name there is nothing to refresh, and the answer carries no warning.
  const auto warning =
      scope.earlier_name ? context.wiki.refresh_renamed_scope(scope.ids) : std::nullopt;
  // Needs the resolved project name, so it can not run sooner, and it must come before the page is
  // moved away.
  check_profile_only_fields(page.frontmatter.as_object(), page.path,
                            project_names::is_reserved(scope.project));

  page.scope = scope.ids;
  page.trust = TrustClass::operator_authored;
  // The page is given up here, which is why the answer and the checkpoint take the path from the
  // request. The checkpoint is made after this write, so that it can include it.
  const Uuid version = context.wiki.write(std::move(page), context.caller);
  return {version.text(), request.path,
          context.wiki.history().checkpoint(
              fmt::format("write-page {}: {}", scope.label(), request.path)),
          warning};
}

}  // namespace orvane::admin

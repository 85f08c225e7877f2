/*
 * Deletes one wiki page and brackets the deletion with commits, so that it can be undone from the
 * history. The path is checked and project and page are looked up before anything is changed. Then
 * follow the commit of the state before, the removal, and a checkpoint of the state after.
 */
#include "admin/delete_page.h"

#include <fmt/format.h>

#include "wiki/page_files.h"

namespace orvane::admin {

const record::Table& DeletePageRequest::table() {
  static const auto table = record::Table::of<DeletePageRequest>(
      "DeletePageAdminRequest", {
                                    record::required<&DeletePageRequest::workspace>("workspace"),
                                    record::required<&DeletePageRequest::project>("project"),
                                    record::required<&DeletePageRequest::path>("path"),
                                });
  return table;
}

const record::Table& DeletePageAnswer::table() {
  static const auto table = record::Table::of<DeletePageAnswer>(
      "DeletePageResponse",
      {
          record::required<&DeletePageAnswer::path>("path"),
          record::required<&DeletePageAnswer::deleted>("deleted"),
          record::optional<&DeletePageAnswer::pre_checkpoint>("pre_checkpoint").left_out(),
          record::optional<&DeletePageAnswer::checkpoint>("checkpoint").left_out(),
      });
  return table;
}

DeletePageAnswer delete_page(const DeletePageRequest& request, const Context& context) {
  check_path(request.path);
  const ResolvedScope scope = find_project(context, request.workspace, request.project);
  // Serves as message for both commits, the first with "pre-" in front, so the pair can be told
  // from the log.
  const std::string what = fmt::format("delete-page {}: {}", scope.label(), request.path);
  const WikiFile page = find_page(context, scope.ids, request.path);
  // The order matters: the file is reported first, then committed, and only then removed. A commit
  // taken after the removal would no longer hold the page.
  context.wiki.files().report(wiki::file_of(page));
  DeletePageAnswer answer{.path = request.path,
                          .pre_checkpoint = context.wiki.history().commit_reported("pre-" + what)};
  answer.deleted = context.wiki.remove(page, context.caller);
  // Without a removal there is no second checkpoint, though pre_checkpoint may still be set.
  if (answer.deleted) answer.checkpoint = context.wiki.history().checkpoint(what);
  return answer;
}

}  // namespace orvane::admin

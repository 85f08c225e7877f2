/*
 * Brings a page back to an earlier state, taken either from a commit of the wiki's history or from
 * a version in the database. Both sources yield the same ParsedPage, so all later steps are
 * shared. The old state is read first; then the page's present state is committed, the restored
 * one is written, and a second commit records the result.
 */
#include "admin/restore_page.h"

#include <fmt/format.h>

#include "base/error.h"
#include "base/text.h"
#include "store/pages/history.h"
#include "wiki/page_files.h"

namespace orvane::admin {
namespace {

// Every failure to read, be it an unknown revision or a page absent from it, becomes a 404 with
// the cause in its text.
ParsedPage state_in_commit(const std::string& revision, const WikiFile& page,
                           const Context& context) {
  try {
    return context.wiki.read_commit(revision, page);
  } catch (const std::exception& error) {
    throw Refusal(404,
                  fmt::format("cannot read {} at {}: {}", page.path, revision, describe(error)));
  }
}

ParsedPage state_in_version(const std::string& id, const WikiFile& page, const Context& context) {
  const auto version = Uuid::parse(id);
  if (!version) throw Refusal(400, "invalid page_id");
  // The lookup goes by scope and path as well as by id, so the id of another page's version is not
  // found here.
  auto found = context.store.read(
      [&](db::Connection& db) { return pages::version(db, page.scope, page.path, *version); });
  if (!found) throw Refusal(404, "not found: page version not found in the requested scope");
  return {std::move(found->frontmatter), std::move(found->body)};
}

}  // namespace

const record::Table& RestorePageRequest::table() {
  static const auto table = record::Table::of<RestorePageRequest>(
      "RestorePageRequest",
      {
          record::required<&RestorePageRequest::workspace>("workspace"),
          record::required<&RestorePageRequest::project>("project"),
          record::required<&RestorePageRequest::path>("path"),
          record::optional<&RestorePageRequest::rev>("rev").left_out(),
          record::optional<&RestorePageRequest::page_id>("page_id").left_out(),
      });
  return table;
}

const record::Table& RestorePageAnswer::table() {
  static const auto table = record::Table::of<RestorePageAnswer>(
      "RestorePageResponse",
      {
          record::required<&RestorePageAnswer::page_id>("page_id"),
          record::required<&RestorePageAnswer::path>("path"),
          record::required<&RestorePageAnswer::restored_from>("restored_from"),
          record::optional<&RestorePageAnswer::pre_checkpoint>("pre_checkpoint").left_out(),
          record::optional<&RestorePageAnswer::checkpoint>("checkpoint").left_out(),
      });
  return table;
}

RestorePageAnswer restore_page(const RestorePageRequest& request, const Context& context) {
  check_path(request.path);
  // A missing rev becomes an empty text, which the check below relies on.
  const std::string revision(text::trim(request.rev ? *request.rev : std::string_view()));
  const bool has_version = request.page_id && !text::is_blank(*request.page_id);
  // The first test wants exactly one of the fields present, the second wants that one not blank.
  // With rev "  " alone, the revision is empty and there is no version, so it is refused; with a
  // page_id alone, the revision is empty and there is a version, so it passes. A rev together with
  // a blank page_id fails the first test.
  if (request.rev.has_value() == request.page_id.has_value() || revision.empty() != has_version)
    throw Refusal(400, "exactly one of rev or page_id is required");

  const ResolvedScope scope = find_project(context, request.workspace, request.project);
  const WikiFile page = find_page(context, scope.ids, request.path);
  // Read before anything is committed or written, so that a source that can't be found leaves no
  // trace.
  const ParsedPage state = has_version ? state_in_version(*request.page_id, page, context)
                                       : state_in_commit(revision, page, context);
  const std::string what = fmt::format("restore-page {}: {}", scope.label(), request.path);
  // The file is reported ahead of commit_reported, so that the commit from before the restore can
  // include edits people made to it.
  context.wiki.files().report(wiki::file_of(page));
  RestorePageAnswer answer{
      .path = request.path,
      .restored_from = has_version ? "page version " + *request.page_id : revision,
      .pre_checkpoint = context.wiki.history().commit_reported("pre-" + what)};
  answer.page_id = context.wiki.restore(page, state, context.caller).text();
  // The message adds the source, so the two commits read "pre-restore-page ..." and "restore-page
  // ... from ...".
  answer.checkpoint =
      context.wiki.history().checkpoint(fmt::format("{} from {}", what, answer.restored_from));
  return answer;
}

}  // namespace orvane::admin

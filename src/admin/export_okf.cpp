/*
 * Packs one project's wiki into an archive and answers with it as a download. The names are
 * trimmed first and then resolved to ids, and the bundle is built from both the ids and the
 * trimmed names.
 */
#include "admin/export_okf.h"

#include "admin/backup.h"
#include "base/text.h"
#include "wiki/errors.h"
#include "wiki/okf_bundle.h"

namespace orvane::admin {

const record::Table& ExportOkfQuery::table() {
  using Q = ExportOkfQuery;
  static const auto table =
      record::Table::of<Q>("ExportOkfQuery", {
                                                 record::required<&Q::workspace>("workspace"),
                                                 record::required<&Q::project>("project"),
                                             });
  return table;
}

http::Response export_okf(const ExportOkfQuery& query, const Context& context) {
  const std::string workspace(text::trim(query.workspace)), project(text::trim(query.project));
  const Scope scope = find_project(context, workspace, project).ids;
  try {
    // find_project stands before the try, so what it throws passes on unchanged; a WikiError from
    // the packing becomes a 422.
    wiki::OkfBundle bundle = wiki::pack_okf_bundle(context.wiki, scope, workspace, project);
    return download("okf-bundle.tar.gz", std::move(bundle.archive), bundle.changes);
  } catch (const WikiError& error) {
    throw Refusal(422, error.what());
  }
}

}  // namespace orvane::admin

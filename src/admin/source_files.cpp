/*
 * Finds the pages of one project that describe repository files: names are resolved to the
 * project's ids first, and a single read of the store then uses them.
 */
#include "admin/source_files.h"

namespace orvane::admin {

const record::Table& SourceFilesQuery::table() {
  using Q = SourceFilesQuery;
  static const auto table =
      record::Table::of<Q>("SourceFilesQuery", {
                                                   record::defaulted<&Q::workspace>("workspace"),
                                                   record::defaulted<&Q::project>("project"),
                                               });
  return table;
}

std::vector<DescribingPage> source_files(const SourceFilesQuery& query, const Context& context) {
  const Scope project = find_project(context, query.workspace, query.project).ids;
  // The reader is Reader::everything(), not one made from the caller in `context`.
  return context.store.read([&](db::Connection& db) { return describing_pages(db, project, Reader::everything()); });
}

}  // namespace orvane::admin

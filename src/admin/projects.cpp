/*
 * Fetches the project summaries in a single store read, as Reader::everything() and at the current
 * time, and wraps them in a record that can be written as JSON.
 */
#include "admin/projects.h"

namespace orvane::admin {

const record::Table& ProjectList::table() {
  static const auto table = record::Table::of<ProjectList>(
      "ProjectList", {
                         record::required<&ProjectList::projects>("projects"),
                     });
  return table;
}

ProjectList list_projects(const Context& context) {
  return {context.store.read([](db::Connection& db) {
    return projects::list(db, Reader::everything(), now_micros());
  })};
}

}  // namespace orvane::admin

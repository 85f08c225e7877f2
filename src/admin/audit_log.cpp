/*
 * Serves the audit log a page at a time. The query's optional fields become a filter, the page
 * size is brought into range, and one read of the store fetches the events. For the next page a
 * caller sends the id of the last event as before_id.
 */
#include "admin/audit_log.h"

#include <algorithm>

#include "base/given.h"

namespace orvane::admin {

const record::Table& AuditLogQuery::table() {
  using Q = AuditLogQuery;
  static const auto table =
      record::Table::of<Q>("AuditLogQuery", {
                                                record::optional<&Q::workspace>("workspace"),
                                                record::optional<&Q::project>("project"),
                                                record::optional<&Q::op>("op"),
                                                record::optional<&Q::before_id>("before_id"),
                                                record::optional<&Q::limit>("limit"),
                                            });
  return table;
}

const record::Table& AuditLogPage::table() {
  static const auto table = record::Table::of<AuditLogPage>(
      "AuditLogResponse", {
                              record::required<&AuditLogPage::events>("events"),
                          });
  return table;
}

AuditLogPage audit_log(const AuditLogQuery& query, const Context& context) {
  // A project without a workspace, or the reverse, is passed on as a filter without the lookup
  // below, which needs both names.
  const audit::Filter filter{.workspace = given(query.workspace),
                             .project = given(query.project),
                             .op = given(query.op),
                             .before_id = query.before_id};
  // Somebody who names a project wants to know that there is none of that name.
  if (filter.workspace && filter.project) find_project(context, *filter.workspace, *filter.project);
  // Sizes out of range are adjusted and not refused: 0 becomes 1, 500 becomes 200, and none at all
  // becomes 50. The type is spelled out because std::clamp needs all three arguments to have the
  // same one.
  const std::uint64_t limit = std::clamp<std::uint64_t>(query.limit.value_or(50), 1, 200);
  return {context.store.read([&](db::Connection& db) { return audit::list(db, filter, limit); })};
}

}  // namespace orvane::admin

/*
 * Answers with activity totals per client, counted from a first day that is worked out from the
 * number of days asked for.
 */
#include "admin/client_activity.h"

#include "base/time.h"

namespace orvane::admin {

const record::Table& ClientActivityQuery::table() {
  static const auto table = record::Table::of<ClientActivityQuery>(
      "ClientActivityQuery", {
                                 record::defaulted<&ClientActivityQuery::since_days>("since_days"),
                             });
  return table;
}

const record::Table& ClientActivityAnswer::table() {
  static const auto table = record::Table::of<ClientActivityAnswer>(
      "ByClientResponse", {
                              record::required<&ClientActivityAnswer::by_client>("by_client"),
                          });
  return table;
}

ClientActivityAnswer client_activity(const ClientActivityQuery& query, const Context& context) {
  // Whole days since the Unix epoch, so days change at midnight UTC.
  const std::int64_t today = now_micros() / micros_per_day;
  // On day 20000, since_days 7 gives 19993, while 0 gives day 0 and so reaches back to the epoch.
  const std::int64_t first = query.since_days == 0 ? 0 : today - std::int64_t{query.since_days};
  return {
      context.store.read([&](db::Connection& db) { return client_activity::totals(db, first); })};
}

}  // namespace orvane::admin

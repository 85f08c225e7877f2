/*
 * Lists the newest commits of the wiki's history, a bounded number at a time, each with its full
 * and its shortened id.
 */
#include "admin/checkpoints.h"

#include <algorithm>

namespace orvane::admin {

const record::Table& CheckpointsQuery::table() {
  // Built once, on the first call, and shared by later ones; C++ makes that initialization
  // thread-safe.
  static const auto table = record::Table::of<CheckpointsQuery>(
      "CheckpointsQuery", {
                              record::defaulted<&CheckpointsQuery::limit>("limit").count(),
                          });
  return table;
}

const record::Table& Checkpoint::table() {
  static const auto table = record::Table::of<Checkpoint>(
      "CheckpointResponse", {
                                record::required<&Checkpoint::oid>("oid"),
                                record::required<&Checkpoint::short_oid>("short_oid"),
                                record::required<&Checkpoint::time>("time"),
                                record::required<&Checkpoint::summary>("summary"),
                            });
  return table;
}

std::vector<Checkpoint> checkpoints(const CheckpointsQuery& query, const Context& context) {
  // Out-of-range limits are adjusted, not refused: 0 becomes 1 and 500 becomes 100.
  const auto limit = std::clamp<std::uint64_t>(query.limit, 1, 100);
  std::vector<Checkpoint> result;
  // The short id is the first 12 characters; substr gives the whole id should it be shorter.
  for (const wiki::History::Entry& entry : context.wiki.history().log(limit))
    result.push_back({entry.commit, entry.commit.substr(0, 12), entry.time, entry.summary});
  return result;
}

}  // namespace orvane::admin

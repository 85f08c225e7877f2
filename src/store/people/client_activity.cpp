/*
 * Merges batches of counted calls into one row for each client and day, and sums those rows over
 * days. Each call of add increases what is stored, so a batch handed in twice counts twice.
 */
#include "store/people/client_activity.h"

namespace orvane::client_activity {

void add(db::Connection& db, const Counts& counts) {
  for (const auto& [key, calls] : counts) {
    const auto& [client, day] = key;
    // A client that already has a row for the day keeps its name, however full the day is. A new
    // one needs fewer than 128 names there, "other" not counted. This is asked anew for each
    // entry, because the insert before it may have taken the last place.
    const bool has_room = db.value<bool>(
        "SELECT EXISTS (SELECT 1 FROM client_activity WHERE client = ?1 AND day = ?2) "
        "OR (SELECT COUNT(*) FROM client_activity WHERE day = ?2 AND client <> ?3) < ?4",
        client, day, other_clients, most_clients);
    db.run(
        "INSERT INTO client_activity (client, day, reads, writes) VALUES (?1, ?2, ?3, ?4) "
        "ON CONFLICT (client, day) DO UPDATE SET reads = reads + excluded.reads,"
        " writes = writes + excluded.writes",
        has_room ? std::string_view(client) : other_clients, day, calls.reads, calls.writes);
  }
}

const record::Table& Total::table() {
  static const auto table = record::Table::of<Total>("ClientActivityTotal", {
      record::required<&Total::client>("client"),
      record::required<&Total::reads>("reads"),
      record::required<&Total::writes>("writes"),
  });
  return table;
}

std::vector<Total> totals(db::Connection& db, std::int64_t first_day) {
  std::vector<Total> totals;
  // The first day is included, and clients with equal sums are ordered by name.
  for (const db::Row& row : db.query("SELECT client, SUM(reads), SUM(writes) FROM client_activity"
                                     " WHERE day >= ?1 GROUP BY client"
                                     " ORDER BY SUM(reads) + SUM(writes) DESC, client",
                                     first_day))
    totals.push_back({row.get<std::string>(0), row.get<std::uint64_t>(1), row.get<std::uint64_t>(2)});
  return totals;
}

}  // namespace orvane::client_activity

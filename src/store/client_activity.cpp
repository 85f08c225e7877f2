/*
 * Adds counts of reads and writes to the stored totals per client and day, with clients beyond a
 * daily limit summed under one shared name.
 */
#include "store/client_activity.h"

namespace orvane::client_activity {

void add(db::Connection& db, const Counts& counts) {
  for (const auto& [key, calls] : counts) {
    const auto& [client, day] = key;
    // A client already listed that day keeps its row; a new one needs fewer than most_clients
    // others, the shared row not counted.
    const bool has_room = db.value<bool>(
        "SELECT EXISTS (SELECT 1 FROM client_activity WHERE client = ?1 AND day = ?2) "
        "OR (SELECT COUNT(*) FROM client_activity WHERE day = ?2 AND client <> ?3) < ?4",
        client, day, other_clients, most_clients);
    db.run(
        "INSERT INTO client_activity (client, day, reads, writes) VALUES (?1, ?2, ?3, ?4) "
        "ON CONFLICT (client, day) DO UPDATE SET reads = reads + excluded.reads, writes = writes + "
        "excluded.writes",
        has_room ? std::string_view(client) : other_clients, day, calls.reads, calls.writes);
  }
}

}  // namespace orvane::client_activity

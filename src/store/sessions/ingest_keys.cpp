/*
 * Tells an event that arrives for the first time from one that is sent again, by a row per project
 * and key. `claim` clears out old keys, looks the key up and inserts it when it is not there.
 * `complete` stamps that row later, and from then on a repeat is `again` instead of
 * `again_unfinished`.
 */
#include "store/sessions/ingest_keys.h"

#include <algorithm>

#include "base/digest.h"
#include "base/text.h"
#include "store/errors.h"

namespace orvane::ingest_keys {
namespace {

constexpr Micros lifetime = 30 * micros_per_day;

bool is_of_recovery(std::string_view key) {
  constexpr std::string_view prefix = "recovery_";
  // The prefix has 9 characters, so 55 hex digits must follow to make 64.
  return key.size() == 64 && key.starts_with(prefix) &&
         key.substr(prefix.size()).find_first_not_of("0123456789abcdefABCDEF") == key.npos;
}

// What makes an event this one. It lasts on disk: rows are compared with it years later. What people change, such as
// their rules for secrets, changes titles and texts.
std::string identity(const observations::NewObservation& observation, AgentKind agent) {
  return digest::sha256_hex_of(
      {observation.session.text(), record::name(agent), observations::stored_kind(observation.kind)});
}

}  // namespace

Arrival claim(db::Connection& db, std::string_view key,
              const observations::NewObservation& observation, AgentKind agent, Micros now) {
  // This comes before the lookup, so a key first seen 31 days ago counts as new again. A repeat
  // does not renew `seen_at`.
  db.run("DELETE FROM ingest_keys WHERE recovery_retained = 0 AND seen_at < ?1", now - lifetime);

  const bool is_recovery = is_of_recovery(key);
  const auto event = is_recovery ? std::optional(identity(observation, agent)) : std::nullopt;
  db::Rows rows = db.query(
      "SELECT completed_at IS NOT NULL, event_identity FROM ingest_keys"
      " WHERE project_id = ?1 AND key = ?2",
      observation.scope.project, key);
  if (rows.next()) {
    // A stored row without an identity differs from the event too, and ends in a collision.
    if (event && rows.row().get<std::optional<std::string>>(1) != event)
      throw StoreError(StoreError::Kind::session_collision);
    return rows.row().get<bool>(0) ? Arrival::again : Arrival::again_unfinished;
  }

  // Rows of ordinary keys hold NULL here, so a repeat is not compared with the event they came
  // with.
  const auto only_of_recovery = [&](auto value) {
    return is_recovery ? std::optional(value) : std::nullopt;
  };
  db.run(
      "INSERT INTO ingest_keys (project_id, key, seen_at, session_id, agent_kind,"
      " observation_kind, event_identity, recovery_retained)"
      " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8)",
      observation.scope.project, key, now, only_of_recovery(observation.session),
      only_of_recovery(record::name(agent)),
      only_of_recovery(observations::stored_kind(observation.kind)), event, is_recovery);
  return Arrival::first;
}

void complete(db::Connection& db, const Uuid& project, std::string_view key, Micros now) {
  // The first completion time stays when this is called again.
  db.run(
      "UPDATE ingest_keys SET completed_at = COALESCE(completed_at, ?1)"
      " WHERE project_id = ?2 AND key = ?3",
      now, project, key);
}

}  // namespace orvane::ingest_keys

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
  return key.size() == 64 && key.starts_with(prefix) &&
         key.substr(prefix.size()).find_first_not_of("0123456789abcdefABCDEF") == key.npos;
}

void append_number(std::string& bytes, std::uint64_t number) {
  for (int shift = 56; shift >= 0; shift -= 8) bytes += static_cast<char>(number >> shift);
}

// What makes an event this one. It lasts on disk: rows are compared with it years later.
std::string identity(const observations::NewObservation& observation, AgentKind agent) {
  std::string bytes;
  const auto append = [&](std::string_view text) {
    append_number(bytes, text.size());
    bytes += text;
  };
  append(observation.session.text());
  append(record::name(agent));
  append(observations::stored_kind(observation.kind));
  if (const auto& provenance = observation.provenance) {
    append(provenance->extension);
    append(provenance->event);
  } else {
    bytes.append(16, '\xFF');
  }
  append(observation.title);
  append(observation.body);
  append_number(bytes, static_cast<std::uint64_t>(observation.created_at.value_or(0)));
  return digest::sha256_hex(bytes);
}

}  // namespace

Arrival claim(db::Connection& db, std::string_view key,
              const observations::NewObservation& observation, AgentKind agent, Micros now) {
  db.run("DELETE FROM ingest_keys WHERE recovery_retained = 0 AND seen_at < ?1", now - lifetime);

  const bool is_recovery = is_of_recovery(key);
  const auto event = is_recovery ? std::optional(identity(observation, agent)) : std::nullopt;
  db::Rows rows = db.query(
      "SELECT completed_at IS NOT NULL, event_identity FROM ingest_keys"
      " WHERE project_id = ?1 AND key = ?2",
      observation.scope.project, key);
  if (rows.next()) {
    if (event && rows.row().get<std::optional<std::string>>(1) != event)
      throw StoreError(StoreError::Kind::session_collision);
    return rows.row().get<bool>(0) ? Arrival::again : Arrival::again_unfinished;
  }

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
  db.run(
      "UPDATE ingest_keys SET completed_at = COALESCE(completed_at, ?1)"
      " WHERE project_id = ?2 AND key = ?3",
      now, project, key);
}

}  // namespace orvane::ingest_keys

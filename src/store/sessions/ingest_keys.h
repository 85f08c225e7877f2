// Each event once, however often it is sent: clients give it a key, and send it again until they
// know that it has arrived.
#pragma once

#include <string_view>

#include "base/sqlite.h"
#include "base/time.h"
#include "core/agent_kind.h"
#include "store/sessions/observations.h"

namespace orvane::ingest_keys {

enum class Arrival {
  first,
  again_unfinished,  // it is stored, but `complete` was never called for it
  again,
};

// Notes that the event has arrived in its project. Keys are forgotten after 30 days.
//
// Keys of a recovery are not: they are made from the event itself, and a whole transcript may be
// sent again much later. One that comes with another event is a session_collision.
Arrival claim(db::Connection& db, std::string_view key,
              const observations::NewObservation& observation, AgentKind agent, Micros now);

// All that follows from the event is done.
void complete(db::Connection& db, const Uuid& project, std::string_view key, Micros now);

}  // namespace orvane::ingest_keys

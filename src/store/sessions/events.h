// How an event that an agent reports gets into its session.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "store/errors.h"
#include "store/people/ownership.h"
#include "store/sessions/observations.h"
#include "store/sessions/sessions.h"

namespace orvane::sessions {

// A session stays with the agent that began it.
class OtherAgent : public StoreError {
 public:
  explicit OtherAgent(AgentKind agent)
      : StoreError(Kind::session_agent_mismatch, record::name(agent)), agent_(agent) {}
  AgentKind agent() const { return agent_; }

 private:
  AgentKind agent_;
};

struct DisplayName {
  std::string name;
  std::int64_t updated_ns;  // since the Unix epoch
};

struct Event {
  Session session;  // what the event says of it; it begins with its first event
  observations::NewObservation observation;
  OwnerVisibility visibility;         // into whose sessions the event may get
  std::optional<std::string> key{};   // see ingest_keys.h
  std::optional<DisplayName> name{};  // that people gave to the session
  // The agent works elsewhere from now on, and the session goes with it.
  std::optional<std::string> moved_from{};
};

enum class Admission {
  stored,
  resumed,   // it was stored before, but not all that follows from it was done
  replayed,  // it was, and all was done
  // The end of a session that
  unknown_end,   // never was here,
  foreign_end,   // belongs to another project, or
  repeated_end,  // has ended and done nothing since
};

struct Admitted {
  Admission how;
  Scope scope;  // where the observation is

  bool has_effects() const { return how == Admission::stored || how == Admission::resumed; }
};

// Stores the event once. An event stays in the project that it names even when its session began in
// another one; only the end of a session belongs where the session does.
//
// Fails with OtherAgent, with session_collision when somebody else owns the session or the key, and
// with session_purged.
Admitted admit(db::Connection& db, Event event, Micros now);

}  // namespace orvane::sessions

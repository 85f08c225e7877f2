// Handoffs: where one agent stopped, for the next one that works in the project. Each is delivered
// once.
//
// Agents begin them when their user wraps up; those are for the whole project. Sessions leave them
// by themselves, and then they are for whoever goes on in the same directory or below it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "core/agent_kind.h"
#include "core/scope.h"
#include "store/people/ownership.h"
#include "store/sessions/latest_work.h"

namespace orvane {

enum class HandoffState {
  open,
  accepted,
  expired,  // or cancelled
};
const record::Names& names_of(HandoffState);

namespace handoffs {

struct NewHandoff {
  Scope scope;
  AgentKind from_agent;
  std::optional<Uuid> from_session{};
  std::optional<std::string> directory{};
  std::optional<std::string> owner{};  // see store/people/ownership.h; null is for everybody
  std::string summary;
  std::vector<std::string> open_questions{};
  std::vector<std::string> next_steps{};
  std::vector<std::string> files_touched{};
};

struct Handoff : NewHandoff {
  Uuid id;
  bool is_manual;  // an agent began it
  HandoffState state;
  Micros created_at;  // or written anew; of one that a session left, when it last did something
  std::optional<AgentKind> to_agent;
  std::optional<AgentKind> accepted_by;
  std::optional<Uuid> accepted_by_session;
  std::optional<std::string> accepted_by_owner;
  std::optional<Micros> accepted_at;
};

// --- Writing them --------------------------------------------------------------------------------

// For an agent that was asked to. Takes the place of what its session left by itself.
Uuid begin(db::Connection& db, const NewHandoff& handoff, Micros now);

// For a session that ends or finishes a turn. It has one such handoff, which is written anew each
// time, and none while one that its agent began is open, or when somebody got that and nothing was asked
// since. It is as old as the session's last work in the project, and takes the place of what ended sessions
// of the owner left in the directory before that.
std::optional<Uuid> leave(db::Connection& db, const NewHandoff& handoff, Micros now);

// --- Delivering them -----------------------------------------------------------------------------

struct Receiver {
  Scope scope;
  AgentKind agent;
  std::optional<Uuid> session{};  // one that is stored, in this scope
  std::optional<std::string> directory{};
  OwnerVisibility visibility{};
  bool from_conversation = false;
  std::optional<Uuid> visitor{};  // its session, if that began in another project

  sessions::Outlook outlook() const {
    return {scope, visibility, directory, session ? session : visitor};
  }
};

// What the receiver should get without asking for it: the newest that an agent began, else the
// newest that a session left, if it tells of the latest work in the directory (sessions::unfinished_work).
// Sessions that are still at work keep theirs, and nobody gets their own. One that begins out of another
// conversation gets nothing that was left by itself: its user has just put that away, or it is a copy.
//
// What was given to a session that was never asked for anything waits again: the agent was only opened.
//
// Where none waits, it may be the receiver's last one again, see can_accept.
std::optional<Handoff> next_for(db::Connection& db, const Receiver& receiver, Micros now);

// What waits for others, or was left before the latest work here. The directory may be a working tree that is
// gone by now, so the receiver should hear of it.
std::optional<Handoff> next_elsewhere(db::Connection& db, const Receiver& receiver, Micros now);

// Whether the receiver may take the handoff. A session gets one of those that wait, and another only if
// that was written later: when work goes back and forth between two agents that both stay open. An ended
// session may take one too: people come back to it.
//
// A server may be killed before it has told the agent what it gave it. So once it runs again, the same
// session may take its handoff a second time, as long as it is in its first turn since.
bool can_accept(db::Connection& db, const Handoff& handoff, const Receiver& receiver, Micros now);

// Gives the handoff to the receiver alone, as it is from then on. Nothing when that can't accept it.
//
// What older sessions left for the same directory is of no use any more, and expires.
std::optional<Handoff> accept(db::Connection& db, const Uuid& handoff, const Receiver& receiver,
                              Micros now);

// For whoever got it and made nothing of it, or never saw it: it waits for the next one again.
void give_back(db::Connection& db, const Uuid& handoff, Micros now);

// The last one that the session got, unless it has ended.
std::optional<Uuid> accepted_by(db::Connection& db, const Scope& scope, const Uuid& session);

// --- Looking after them --------------------------------------------------------------------------

std::optional<Handoff> find(db::Connection& db, const Scope& scope, const Uuid& handoff,
                            const OwnerVisibility& visibility);

enum class Order { oldest_first, newest_first };
std::vector<Handoff> open(db::Connection& db, const Scope& scope, const OwnerVisibility& visibility,
                          Order order, std::int64_t limit);

// In this state, or in any; the newest first.
std::vector<Handoff> list(db::Connection& db, const Scope& scope, const OwnerVisibility& visibility,
                          std::optional<HandoffState> state, std::int64_t limit);

// Whether it was open until now.
bool cancel(db::Connection& db, const Scope& scope, const Uuid& handoff,
            const OwnerVisibility& visibility, Micros now);

// Expires what is open, or only what was written until then. Returns how many.
int expire(db::Connection& db, const Scope& scope, const OwnerVisibility& visibility,
           std::optional<Micros> written_until, const std::optional<Uuid>& author, Micros now);

}  // namespace handoffs
}  // namespace orvane

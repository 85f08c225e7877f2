// Sessions: each is one agent at work, from its start to its end, in one project.
//
// How events get into them: session_events.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/sqlite.h"
#include "base/time.h"
#include "core/agent_kind.h"
#include "core/caller.h"
#include "core/scope.h"
#include "store/people/ownership.h"

namespace orvane::sessions {

struct Session {
  Uuid id;
  Scope scope;
  AgentKind agent;
  std::optional<std::string> directory{};  // where the agent works
  std::string repository_id{};             // see work::Place; only for `begin`
  std::optional<std::string> owner{};      // ActorContext::identity_key
  bool is_automated = false;               // nobody sits in front of it
  Micros started_at = 0;
  std::optional<Micros> ended_at{};

  // For what is done in its owner's name.
  ActorContext actor() const { return owner ? ActorContext::of_identity(*owner) : ActorContext(); }
};

std::optional<Session> find(db::Connection& db, const Uuid& session);

// The session that an agent knows by an id of its own. Agents go on with theirs after their person got an
// account: what was before stays with whom it belonged to, and what comes then is a session of the new owner's.
Uuid id_for(db::Connection& db, std::string_view native_id, const OwnerVisibility& who);

// One that is there stays as it is. Fails with session_purged where the project takes nothing of it (see
// tombstones.h).
void begin(db::Connection& db, const Session& session);

// It may go on afterwards, and end again. `covered` is how many of its observations were known to
// whoever ends it; without it, all.
void end(db::Connection& db, const Uuid& session, const std::optional<Uuid>& summary_page,
         Micros ended_at, std::optional<std::int64_t> covered = {});
std::int64_t count_observations(db::Connection& db, const Uuid& session);

// See observations::is_work: in the whole session, or after its first observations.
bool has_work(db::Connection& db, const Uuid& session, std::int64_t after = 0);

// Where it did some since its last end. Agents move on while their session lasts.
std::vector<Scope> projects_of(db::Connection& db, const Uuid& session);

// Open ones of the project in which something has happened since. Others crashed, or never say that they end.
std::uint64_t count_at_work(db::Connection& db, const Uuid& project, Micros since);
bool is_at_work(db::Connection& db, const Uuid& session, Micros since);

// Every project in which it left anything, its own first.
std::vector<Scope> places_of(db::Connection& db, const Uuid& session);

// Whether it has ended and done nothing since.
bool has_rested(db::Connection& db, const Uuid& session);

// Ends a session without work, or one that has ended before and did nothing since. A handoff that it
// got meanwhile waits for the next one again, and is returned.
std::optional<Uuid> end_without_work(db::Connection& db, const Uuid& session, Micros ended_at);

// Sessions in which nothing has happened since `before`, the longest silent first: open ones, and those
// that went on after they had ended. Where the last that happened was the session's end, `before_end`
// counts: then something kept it from ending.
struct Silent {
  Session session;
  Micros since;
};
std::vector<Silent> silent(db::Connection& db, Micros before, Micros before_end);
bool is_still(db::Connection& db, const Silent& silent);

// Those of them with work that their page doesn't tell yet, the latest first: most agents never say that they end.
std::vector<Silent> without_page(db::Connection& db, Micros before, std::size_t most);
// Until the session goes on.
void note_page(db::Connection& db, const Silent& silent);

}  // namespace orvane::sessions

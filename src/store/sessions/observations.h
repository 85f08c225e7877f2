// What agents reported, a row for each event. Texts are cleaned and cut before they come here.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/sqlite.h"
#include "base/time.h"
#include "core/hook_event.h"
#include "core/page.h"
#include "core/scope.h"

namespace orvane::observations {

// The agent's own name for an event, and whose vocabulary it is from.
struct Provenance {
  std::string extension;
  std::string event;
};

// The extension of what was read from an agent's own record of the session. Hooks tell the same of sessions that they
// have seen.
constexpr std::string_view from_transcript = "orvane-backfill";

struct NewObservation {
  Uuid session;
  Scope scope;
  HookEvent kind;
  std::string title{};
  std::string body{};
  std::optional<Provenance> provenance{};
  std::optional<std::string> file_path{};  // the one file of a tool call, from the checkout's root
  std::optional<TrustClass> trust{};       // by the kind, if nothing is said
  std::optional<Micros> created_at{};      // now, if nothing is said
};

Uuid insert(db::Connection& db, const NewObservation& observation, Micros now);

// Whether the session has the event already, from a hook if this one is from a transcript, and the other way round.
bool is_told(db::Connection& db, const NewObservation& observation, Micros now);
// Whether hooks have told it of another session that the same person has in the project: agents copy conversations
// into new sessions.
bool is_told_elsewhere(db::Connection& db, const NewObservation& observation, Micros now);

// Whether its user has asked for something after that.
bool is_asked_since(db::Connection& db, const Uuid& session, Micros since);

// Its user has taken back what they had typed then, and with it the answer: both stay, and count for nothing.
void take_back(db::Connection& db, const Uuid& session, Micros typed_at);

// How rows name the kind. Events of subagents have no kind of their own.
std::string_view stored_kind(HookEvent kind);

// --- Reading them back ---------------------------------------------------------------------------

// Conditions for rows: somebody asked for something or a tool ran; anything but a start or an end.
constexpr std::string_view is_work = "kind IN ('user-prompt', 'pre-tool-use', 'post-tool-use')";
constexpr std::string_view is_activity = "kind NOT IN ('session-start', 'session-end')";

struct Observation {
  Uuid id;
  HookEvent kind;
  std::string title;
  std::string body;
  std::optional<Provenance> provenance;
  TrustClass trust;
  Micros created_at;
  int importance;  // 1 to 10
};

// What one project has of a session. Its agent may have worked in others too.
struct Part {
  Uuid session;
  Scope scope;
};

// The oldest first. With `arrived`, only as many as came first: events may come long after they happened.
void for_each(db::Connection& db, const Part& part,
              const std::function<void(const Observation&)>& visit,
              std::optional<std::int64_t> arrived = {});

// What the session was asked for in other projects, and how those turns ended. With `arrived`, only what came
// before the last of so many events of this part.
void for_each_turn_elsewhere(db::Connection& db, const Part& part,
                             const std::function<void(const Observation&)>& visit,
                             std::optional<std::int64_t> arrived = {});

std::int64_t count(db::Connection& db, const Part& part);

struct Extent {
  std::int64_t count;
  Micros first, last;

  std::int64_t seconds() const { return std::max(last - first, Micros{0}) / micros_per_second; }
};
Extent extent(db::Connection& db, const Part& part);
std::optional<Observation> find(db::Connection& db, const Uuid& observation);

// That tools read or wrote, from the checkout's root, in the order of their names.
std::vector<std::string> files_touched(db::Connection& db, const Part& part);

}  // namespace orvane::observations

// What was done last in a project, by which session, and how that was left. Whoever tells an agent where to
// go on asks here: the newest work counts, and what is older is of no use any more.
//
// A session is one conversation, however often its user came back to it and to whichever projects it went.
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
#include "store/sessions/sessions.h"

namespace orvane::sessions {

// The last that a session did in one project. To start and to end is no activity.
struct Activity {
  Uuid session;
  AgentKind agent;
  std::optional<std::string> directory;
  Micros last_at;
  bool has_ended;      // and was asked for nothing more, wherever
  bool is_handed_off;  // a handoff tells of all that it did
  bool is_automated = false;
  bool is_answered = false;  // what it was asked last here, wherever its agent was by then
};
// The same as agents get it, in JSON.
struct ActivityEntry {
  std::string session_id;
  AgentKind agent_kind;
  std::optional<std::string> cwd;
  std::string last_activity_at;
  bool ended;
  bool handed_off;
  std::optional<bool> current{};  // whether it is the reader's own, where that is told

  static ActivityEntry of(const Activity& activity);
  static const record::Table& table();
};

// How far back agents look for work to go on with.
constexpr Micros recent_activity = 30 * micros_per_day;

// What was active since then, the latest first.
std::vector<Activity> recently_active(db::Connection& db, const Scope& project,
                                      const OwnerVisibility& viewer, Micros since, std::int64_t limit);

// Where somebody begins, or has a look. Without a directory it is the whole project.
struct Outlook {
  Scope project;
  OwnerVisibility viewer{};
  std::optional<std::string> directory{};
  std::optional<Uuid> session{};  // the viewer's own: what it did itself, it knows
};

// The latest work, if that was cut off or still goes on: its session has not ended since, and no handoff
// tells of it. Nothing when others have come after it and finished.
std::optional<Activity> unfinished_work(db::Connection& db, const Outlook& outlook, Micros now);

// Whether its owner has gone on in the session's directory with another one, and is through with that.
bool has_successor(db::Connection& db, const Session& session, Micros now);

// What a session was about that was only asked to go on: the handoff that its agent was given if somebody wrote
// that, or what was asked after it; else its owner's last request before it in the directory.
std::optional<std::string> request_before(db::Connection& db, const Session& session);

// --- Handoffs and what came after them -------------------------------------------------------------

// A condition for a row of handoffs: its session did nothing new since, in the project if it left the handoff
// by itself. Most of the turn in which an agent begins one is reported later, when that is over; so only what
// is asked after that is new.
std::string tells_latest_work(std::string_view handoff);

// What a session was asked for after its agent had begun a handoff.
struct Sequel {
  std::uint64_t requests;
  std::string last_request;
  bool is_answered;

  static const record::Table& table();
};
std::optional<Sequel> sequel_of(db::Connection& db, const Uuid& handoff, const OwnerVisibility& viewer);

}  // namespace orvane::sessions

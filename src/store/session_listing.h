// Sessions of a project as lists show them: only those that the viewer may see.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/sqlite.h"
#include "base/time.h"
#include "core/agent_kind.h"
#include "core/scope.h"
#include "store/ownership.h"

namespace orvane::sessions {

// The last that a session did in one project. To start and to end is no activity.
struct Activity {
  Uuid session;
  AgentKind agent;
  std::optional<std::string> directory;
  Micros last_at;
  bool has_ended;      // and did nothing more
  bool is_handed_off;  // a handoff tells of all that it did
};

// What was active since then, the latest first.
std::vector<Activity> recently_active(db::Connection& db, const Scope& project,
                                      const OwnerVisibility& viewer, Micros since,
                                      std::int64_t limit);

// The latest work that was cut off, or still goes on: of a session that did not end after it, and
// that no handoff tells of. Never that of the session which asks.
std::optional<Activity> latest_unfinished(db::Connection& db, const Scope& project,
                                          const OwnerVisibility& viewer,
                                          const std::optional<Uuid>& asking);

}  // namespace orvane::sessions

// Sessions that ended without a page of their own. Until they have one, nothing of what was
// recorded is ever cleared away.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "store/sessions/sessions.h"

namespace orvane::missing_summaries {

struct Session : sessions::Session {
  std::int64_t observations = 0;
  bool has_work = false;
};

// Where a list goes on.
struct Place {
  Micros ended_at;
  Uuid session;
};

// Those that ended before then, the oldest first. None that is queued to be turned into a page by a
// model.
std::vector<Session> list(db::Connection& db, Micros before, std::int64_t limit,
                          const std::optional<Place>& after, const std::optional<Scope>& project);

// Makes the page the session's own. False when the session has changed since it was listed.
bool link(db::Connection& db, const Session& session, const Uuid& page);

}  // namespace orvane::missing_summaries

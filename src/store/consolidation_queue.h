// Ended sessions that wait to be turned into pages.
#pragma once

#include "base/sqlite.h"
#include "base/time.h"

namespace orvane::consolidation_queue {

// A session that has done nothing since it was queued last stays as it is. What waits for an
// earlier end of it gives way.
void add(db::Connection& db, const Uuid& ended_session, Micros now);

// Somebody else has written the session's page.
void settle(db::Connection& db, const Uuid& session, Micros now);

}  // namespace orvane::consolidation_queue

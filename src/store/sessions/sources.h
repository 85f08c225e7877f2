// What is made of sessions stands only where their words still stand. A model takes minutes, in which people forget a
// session or move it into a closed project: whoever writes what came of it asks this in the same transaction.
#pragma once

#include <span>

#include "base/sqlite.h"
#include "core/scope.h"

namespace orvane::sources {

// Whether the project, wherever it is by now, still has something of the session.
bool has(db::Connection& db, const Scope& project, const Uuid& session);

// Fails with session_purged, or with invalid_state where one was moved away.
void require(db::Connection& db, const Scope& project, std::span<const Uuid> sessions);

}  // namespace orvane::sources

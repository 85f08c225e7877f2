// What was purged stays gone: an agent that is still open, an event that waited for the server or a file that was
// left behind must not bring it back. Tombstones refer to nothing, so that they outlive the project.
#pragma once

#include <optional>

#include "base/sqlite.h"
#include "base/time.h"
#include "core/scope.h"

namespace orvane::tombstones {

// For the project and each of its sessions, before they go.
void add_project(db::Connection& db, const Scope& project, Micros now);
// When it was purged.
std::optional<Micros> of_project(db::Connection& db, const Scope& project);
void lift(db::Connection& db, const Scope& project);

// No project takes the session in again.
void add_session(db::Connection& db, const Uuid& session, Micros now);
// This one does not, whatever the others do.
void keep_out(db::Connection& db, const Uuid& session, const Uuid& project);

// Whether the project takes nothing of the session. Whoever stores something of one asks this first.
bool refuses(db::Connection& db, const Uuid& project, const Uuid& session);

}  // namespace orvane::tombstones

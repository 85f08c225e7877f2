// What has ended stays ended, also where an older database takes the place of the present one: keys
// that were revoked, people who were shut out, projects that were closed, and what was purged.
#pragma once

#include "base/sqlite.h"
#include "base/time.h"

namespace orvane::endings {

struct Counts {
  int keys = 0;      // that are no longer valid
  int people = 0;    // who were disabled, or may do less
  int rights = 0;    // grants that were taken, and projects that were closed
  int projects = 0;  // that were purged
  int sessions = 0;

  Counts operator+(const Counts& other) const {
    return {keys + other.keys, people + other.people, rights + other.rights, projects + other.projects,
            sessions + other.sessions};
  }
};

// `present` is the database as it is now, or its kept tables alone, `older` the copy that comes back. Endings of which that
// one knows nothing, because it comes from elsewhere, change nothing. Files that were purged go
// with the next start of a server.
Counts carry(db::Connection& present, db::Connection& older, Micros now);

// Nobody stays signed in with a browser.
void end_web_sessions(db::Connection& db);

}  // namespace orvane::endings

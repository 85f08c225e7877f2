// What goes with a project or with sessions that are purged. Purges ask for it, and so does a backup that would bring
// back what was purged since: one list, so that neither forgets what the other knows.
//
// Words are in more places than those that bear their name. A session's page has copies, and may have lain in other
// projects; models have made pages and proposals of it; the profile quotes it; ledgers of events tell of it.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "base/sqlite.h"
#include "base/time.h"
#include "store/fingerprints.h"
#include "store/projects/file_moves.h"
#include "store/projects/projects.h"
#include "store/sessions/purge.h"

namespace orvane::gone {

struct Gone {
  std::vector<Scope> places{};            // every id and folder that the projects ever had
  std::vector<Uuid> sessions{};
  std::vector<WikiFile> pages{};          // beside those that go with their project
  std::vector<file_moves::Move> files{};  // in their order
  std::vector<Uuid> comparisons{};        // of several sessions, this among them
  // Other sessions, whose pages had a text of these merged into them: they get new ones.
  std::vector<Uuid> merged{};
};

Gone collect(db::Connection& db, const projects::Project& project);
Gone collect(db::Connection& db, std::span<const Uuid> sessions);

// In the transaction of a purge, which calls this last: all that its own statements don't reach, and no way back.
void forget(db::Connection& db, const Gone& gone, const std::optional<Uuid>& author, Micros now);

// Both, with the session's own rows. It must have begun in the project.
sessions::Purge purge_session(db::Connection& db, const Uuid& session, const Scope& project,
                              const std::optional<Uuid>& author, Micros now);

}  // namespace orvane::gone

// Takes a session out of memory for good, with all that it left in its project.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "core/scope.h"

namespace orvane::sessions {

struct PurgedEvent {
  Micros at;
  std::string kind;
  std::string title;
};
// All that happened in the session, wherever that was. Rows go after some months (store/care/pruning.h), and files tell of
// them for longer: what they say of the session's time and no row knows is taken for its own.
struct PurgedEvents {
  std::vector<PurgedEvent> known;
  Micros begin = 0, end = 0;
};

PurgedEvents events_of(db::Connection& db, const Uuid& session);
// On one line, for the journal of file moves, and back.
std::string to_text(const PurgedEvents& events);
PurgedEvents events_in(std::string_view text);

struct Purge {
  std::uint64_t observations_deleted = 0;
  std::uint64_t handoffs_deleted = 0;
  std::uint64_t pages_deleted = 0;  // with each of their versions
  std::uint64_t auto_improve_runs_deleted = 0;
  std::vector<std::string> removed_paths{};  // of pages, whose files are the caller's to remove
  // In other projects, where the session worked too:
  std::uint64_t collateral_observations_deleted = 0;
  std::uint64_t collateral_handoffs_denulled = 0;

  bool reaches_others() const {
    return collateral_observations_deleted + collateral_handoffs_denulled > 0;
  }
};

// The session must have begun in the project. What agents still report of it does not bring it
// back. For a preview, roll the transaction back.
Purge purge(db::Connection& db, const Uuid& session, const Scope& project,
            const std::optional<Uuid>& by, Micros now);

}  // namespace orvane::sessions

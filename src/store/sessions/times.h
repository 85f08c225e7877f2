// Sessions that were imported from transcripts and got the time of the import. The transcripts know
// better.
#pragma once

#include <optional>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "core/scope.h"

namespace orvane::session_times {

struct Times {
  Uuid session;
  Micros started_at = 0;
  std::optional<Micros> ended_at{};
};

struct Repaired {
  Uuid session;
  Micros old_start = 0;
  std::optional<Micros> old_end{};
  Micros new_start = 0;
  std::optional<Micros> new_end{};  // nothing where the old one stays
  bool stays_open = false;          // an end was given, but the session has none
};

enum class Skipped {
  not_found,
  not_flattened,
  unchanged,
  invalid_time,
  inverted_times,
  future_time
};
const record::Names& names_of(Skipped);

struct Report {
  std::vector<Repaired> repaired{};
  std::vector<std::pair<Uuid, Skipped>> skipped{};
};
// Changes only sessions whose true time lies wholly before the one that is stored.
Report repair(db::Connection& db, const Scope& project, const std::vector<Times>& sessions,
              const std::optional<Uuid>& author, Micros now);

}  // namespace orvane::session_times

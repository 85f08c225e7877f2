// POST /admin/repair-session-times
#pragma once

#include "admin/operation.h"

namespace orvane::admin {

// One candidate of a repair: a session and the times it should have, in microseconds. A request
// holds a list of these for one project, and its report sorts the results into repaired and
// skipped sessions, the former with old and new times side by side.
struct SessionTimes {
  std::string session_id;
  std::int64_t started_at_us = 0;
  std::optional<std::int64_t> ended_at_us;

  static const record::Table& table();
};

struct RepairSessionTimesRequest {
  std::string workspace;
  std::string project;
  std::vector<SessionTimes> sessions;
  // Left out, it makes the request a dry run.
  bool confirm = false;

  // Inclusive, and counted per request; a longer list is refused as a whole.
  static constexpr std::size_t most_sessions = 2000;
  static const record::Table& table();
};

struct RepairedSession {
  std::string session_id;
  std::int64_t old_started_at_us = 0;
  std::optional<std::int64_t> old_ended_at_us;
  std::int64_t new_started_at_us = 0;
  std::optional<std::int64_t> new_ended_at_us;
  // Set when the store reports that the session stays open.
  bool end_kept_open = false;

  static const record::Table& table();
};

struct SkippedSession {
  std::string session_id;
  std::string reason;

  static const record::Table& table();
};

struct RepairSessionTimesReport {
  std::string workspace;
  std::string project;
  bool dry_run = false;
  std::vector<RepairedSession> repaired;
  std::vector<SkippedSession> skipped;

  static const record::Table& table();
};

// Gives sessions that were imported the times of their transcripts.
RepairSessionTimesReport repair_session_times(const RepairSessionTimesRequest& request,
                                              const Context& context);

}  // namespace orvane::admin

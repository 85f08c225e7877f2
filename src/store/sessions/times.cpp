/*
 * Puts the true times from transcripts in place of stored ones that came from an import. `repair`
 * reads each session's stored times, lets `judge` decide, and either notes why it was skipped or
 * updates it. All changes of a call go into one audit entry at the end; update and entry stand or
 * fall together only in a transaction of the caller's.
 */
#include "store/sessions/times.h"

#include "base/json.h"
#include "store/people/audit_log.h"

namespace orvane::session_times {
namespace {

// Returns the reason to skip, or nothing if the times may be written. The order matters: the given
// times are checked by themselves first, then against the stored ones.
std::optional<Skipped> judge(const Times& times, Micros start, std::optional<Micros> end,
                             Micros now) {
  const Micros latest = now + 300 * micros_per_second;  // clocks differ
  // Without an end the start stands in for it, so that the checks below hold for both.
  const Micros true_end = times.ended_at.value_or(times.started_at);
  if (times.started_at < 1 || true_end < 1) return Skipped::invalid_time;
  if (true_end < times.started_at) return Skipped::inverted_times;
  if (true_end > latest) return Skipped::future_time;
  // Must come before the next check. Once 100 to 200 is stored, the same report again would end
  // after the stored start, 200 against 100, and be called not_flattened.
  if (times.started_at == start && (!end || !times.ended_at || times.ended_at == end))
    return Skipped::unchanged;
  // With a stored start of 800, times of 700 to 850 overlap it and are left alone; 100 to 200 lies
  // before it and passes.
  if (true_end >= start) return Skipped::not_flattened;
  // Matters where no end was given: the stored one then stays and must not come before the new
  // start.
  if (end && times.ended_at.value_or(*end) < times.started_at) return Skipped::inverted_times;
  return std::nullopt;
}

void record_in_audit_log(db::Connection& db, const Scope& project,
                         const std::vector<Repaired>& repaired, const std::optional<Uuid>& author,
                         Micros now) {
  json::Array sessions;
  for (const Repaired& one : repaired)
    sessions.push_back({{"session_id", one.session.text()},
                        {"old_started_at_us", one.old_start},
                        {"old_ended_at_us", record::to_json(one.old_end)},
                        {"new_started_at_us", one.new_start},
                        {"new_ended_at_us", record::to_json(one.new_end)}});
  const std::string detail = json::write({{"sessions", std::move(sessions)}});
  audit::record(db,
                {.op = "repair_session_times",
                 .workspace = project.workspace,
                 .project = project.project,
                 .author = author,
                 .detail = detail},
                now);
}

}  // namespace

const record::Names& names_of(Skipped) {
  using enum Skipped;
  static const record::Names names("SessionTimeSkip", {
                                                          {not_found, "not_found"},
                                                          {not_flattened, "not_flattened"},
                                                          {unchanged, "unchanged"},
                                                          {invalid_time, "invalid_time"},
                                                          {inverted_times, "inverted_times"},
                                                          {future_time, "future_time"},
                                                      });
  return names;
}

Report repair(db::Connection& db, const Scope& project, const std::vector<Times>& sessions,
              const std::optional<Uuid>& author, Micros now) {
  Report report;
  for (const Times& times : sessions) {
    Repaired row{.session = times.session, .new_start = times.started_at};
    {
      // A session of another project is not found, either. The rows go out of scope with this
      // block, before the update.
      db::Rows rows = db.query(
          "SELECT started_at, ended_at FROM sessions"
          " WHERE id = ?1 AND workspace_id = ?2 AND project_id = ?3",
          times.session, project.workspace, project.project);
      if (!rows.next()) {
        report.skipped.emplace_back(times.session, Skipped::not_found);
        continue;
      }
      row.old_start = rows.row().get<Micros>(0);
      row.old_end = rows.row().get<std::optional<Micros>>(1);
    }
    if (const auto reason = judge(times, row.old_start, row.old_end, now)) {
      report.skipped.emplace_back(times.session, *reason);
      continue;
    }
    // An open session is not closed by a repair: `new_end` stays empty, and COALESCE below keeps
    // the stored NULL.
    row.stays_open = times.ended_at && !row.old_end;
    if (row.old_end) row.new_end = times.ended_at;
    db.run("UPDATE sessions SET started_at = ?2, ended_at = COALESCE(?3, ended_at) WHERE id = ?1",
           times.session, row.new_start, row.new_end);
    report.repaired.push_back(row);
  }
  // Nothing is logged if every session was skipped.
  if (!report.repaired.empty()) record_in_audit_log(db, project, report.repaired, author, now);
  return report;
}

}  // namespace orvane::session_times

#include "store/clock.h"

#include <algorithm>
#include <fmt/format.h>
#include <optional>
#include <vector>

#include "base/log.h"
#include "base/uptime.h"
#include "store/maintenance_jobs.h"

namespace orvane::clock {
namespace {

constexpr log::Target log_clock{"orvane_store::clock"};

constexpr Micros smallest_jump = micros_per_hour;
constexpr Micros longest_pause = 7 * micros_per_day;
constexpr Micros settling_time = 12 * micros_per_hour;
// Looks are noted that often. Times up to the next one belong to the stretch, too.
constexpr Micros between_notes = 10 * 60 * micros_per_second;

struct Stretch {
  std::int64_t id;
  Micros began_at;
  Micros seen_at;
  Micros ahead;
  std::optional<Micros> accepted_ahead;
  Uuid run;
  Micros uptime;

  // Time that went by, by the first stretch's clock.
  Micros lived() const { return seen_at - ahead; }
};

std::optional<Stretch> present_stretch(db::Connection& db) {
  db::Rows rows = db.query(
      "SELECT id, began_at, seen_at, ahead, accepted_ahead, run, uptime FROM clock_stretches"
      " ORDER BY id DESC LIMIT 1");
  if (!rows.next()) return std::nullopt;
  const db::Row& row = rows.row();
  return Stretch{row.get<std::int64_t>(0),          row.get<Micros>(1), row.get<Micros>(2),
                 row.get<Micros>(3),                row.get<std::optional<Micros>>(4),
                 row.get<Uuid>(5),                  row.get<Micros>(6)};
}

void begin(db::Connection& db, Micros began_at, Micros ahead, std::optional<Micros> accepted_ahead,
           const Reading& reading) {
  db.run(
      "INSERT INTO clock_stretches (began_at, seen_at, ahead, accepted_ahead, run, uptime)"
      " VALUES (?1, ?2, ?3, ?4, ?5, ?6)",
      began_at, reading.now, ahead, accepted_ahead, reading.run, reading.uptime);
}

void note(db::Connection& db, const Stretch& stretch, const Reading& reading) {
  db.run("UPDATE clock_stretches SET seen_at = ?2, run = ?3, uptime = ?4 WHERE id = ?1", stretch.id,
         reading.now, reading.run, reading.uptime);
}

// A database that no program with this table has looked after yet knows when it was last swept.
void begin_first(db::Connection& db, const Reading& reading) {
  const auto last = maintenance_jobs::last_success(db, MaintenanceJob::forget_sweep);
  const bool is_doubtful = last && reading.now - *last > longest_pause;
  begin(db, reading.now, is_doubtful ? reading.now - *last : 0,
        is_doubtful ? std::optional<Micros>(0) : std::nullopt, reading);
}

// The same server looks again: nothing but a hand or the network has moved the clock.
void go_on(db::Connection& db, const Stretch& stretch, const Reading& reading) {
  const Micros passed = reading.uptime - stretch.uptime;
  const Micros jump = reading.now - stretch.seen_at - passed;
  if (std::abs(jump) < smallest_jump) {
    if (passed >= between_notes) note(db, stretch, reading);
    return;
  }
  note(db, stretch, {stretch.seen_at + passed, reading.uptime, reading.run});
  begin(db, reading.now - passed, stretch.ahead + jump, {}, reading);
  log_clock.warn("the system clock has jumped; nothing grows older by that",
                 {{"hours", jump / micros_per_hour}});
}

// Another server looks. The clock may have been set right while none ran: it agrees with the clock
// by which the shortest pause went by.
void take_up(db::Connection& db, const Stretch& stretch, const Reading& reading) {
  std::optional<Micros> ahead;
  for (const Micros known : db.all<Micros>("SELECT DISTINCT ahead FROM clock_stretches"))
    if (reading.now - known >= stretch.lived() - smallest_jump)
      ahead = std::max(ahead.value_or(known), known);
  const Micros standing_still = reading.now - stretch.lived();
  if (!ahead) return begin(db, reading.now, standing_still, {}, reading);
  if (reading.now - *ahead - stretch.lived() > longest_pause)
    return begin(db, reading.now, standing_still, ahead, reading);
  if (*ahead != stretch.ahead) return begin(db, reading.now, *ahead, {}, reading);
  note(db, stretch, reading);
}

// A long pause was one.
void accept_pause(db::Connection& db, Micros now) {
  db.run(
      "UPDATE clock_stretches SET ahead = accepted_ahead, accepted_ahead = NULL"
      " WHERE accepted_ahead IS NOT NULL AND began_at <= ?1"
      " AND id = (SELECT MAX(id) FROM clock_stretches)",
      now - settling_time);
}

// Marks tell until when something was read or done.
void take_back_marks(db::Connection& db, Micros now) {
  db.run(
      "UPDATE profile_harvest_marks SET observations_until = MIN(observations_until, ?1),"
      " pages_until = MIN(pages_until, ?1) WHERE MAX(observations_until, pages_until) > ?1",
      now);
  db.run(
      "UPDATE auto_improve_scheduler_state SET watermark_ended_at = ?1"
      " WHERE watermark_ended_at > ?1",
      now);
  // Else these would be the latest pages of their projects for months.
  db.run("UPDATE pages SET updated_at = ?1 WHERE is_latest = 1 AND updated_at > ?1", now);
  // No pause after a failure is that long.
  db.run(
      "UPDATE session_consolidation_jobs SET next_attempt_at = ?1"
      " WHERE state = 'pending' AND next_attempt_at > ?2",
      now, now + longest_pause);
}

bool is_settled(db::Connection& db, Micros now) {
  const auto present = present_stretch(db);
  const bool is_only = db.value<int>("SELECT COUNT(*) FROM clock_stretches") == 1;
  return !present->accepted_ahead && (is_only || present->began_at <= now - settling_time);
}

}  // namespace

Reading read() {
  static const Uuid this_run = Uuid::generate();
  return {now_micros(), orvane::uptime(), this_run};
}

bool look(Store& store, const Reading& reading) {
  const auto before = store.read(present_stretch);
  const bool is_known = before && before->run == reading.run;
  const Micros passed = is_known ? reading.uptime - before->uptime : 0;
  const bool is_news = !is_known || before->accepted_ahead || passed >= between_notes ||
                       std::abs(reading.now - before->seen_at - passed) >= smallest_jump;
  if (is_news) {
    store.write_note("look_at_clock", [&](db::Connection& db) {
      const auto present = present_stretch(db);
      if (!present) {
        begin_first(db, reading);
      } else if (present->run == reading.run) {
        go_on(db, *present, reading);
      } else {
        take_up(db, *present, reading);
      }
      accept_pause(db, reading.now);
      // What came since the last look may be dated by the clock as it is now.
      if (!is_known || reading.now < before->seen_at) take_back_marks(db, reading.now - passed);
    });
  }
  return store.read([&](db::Connection& db) { return is_settled(db, reading.now); });
}

void skip_absence(db::Connection& db, const Reading& reading) {
  const auto last = present_stretch(db);
  if (!last) return begin_first(db, reading);
  begin(db, reading.now, reading.now - last->lived(), {}, reading);
}

std::string order(std::string_view time) {
  return fmt::format(
      "({0} - COALESCE((SELECT ahead FROM clock_stretches WHERE began_at <= {0}"
      " AND seen_at + {1} >= {0} ORDER BY id DESC LIMIT 1), 0))",
      time, between_notes);
}

std::string by_present_clock(std::string_view time) {
  return fmt::format(
      "MAX({}, {} + COALESCE((SELECT ahead FROM clock_stretches ORDER BY id DESC LIMIT 1), 0))",
      time, order(time));
}

}  // namespace orvane::clock

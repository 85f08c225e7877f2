// Ended sessions that wait to be turned into pages. Each end of a session that did something since
// the last one is a job of its own.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"

namespace orvane::consolidation_queue {

// A session that has done nothing since it was queued last stays as it is. What waits for an
// earlier end of it gives way.
void add(db::Connection& db, const Uuid& ended_session, Micros now);

// The same for one that goes on, with all that it has done until now.
void add_open(db::Connection& db, const Uuid& session, Micros now);

// Somebody else has written the session's page.
void settle(db::Connection& db, const Uuid& session, Micros now);

// The page of an ended session was taken away so that it is written anew.
void begin_again(db::Connection& db, const Uuid& session, Micros now);

// The session's page was deleted or forgotten. Nobody shall write it again, until the session goes on.
void let_go(db::Connection& db, const Uuid& session, Micros now);
// A condition for sessions `s` to which that has happened.
std::string has_lost_page();

// Observations of an ended session were pruned. Jobs are told apart by how many there are: one that
// counted those that are gone would stand in the way when the session goes on.
void recount(db::Connection& db, const Uuid& session, Micros now);

// --- Working it off ------------------------------------------------------------------------------

struct Job {
  Uuid session;
  std::int64_t generation;
  Uuid claim;
  int attempts;                // with this one
  bool is_new_attempt = true;  // not where another worker was killed in the middle
};

// No job is tried more often.
constexpr int most_attempts = 12;

// The next one that is due, from the project that waited longest. Work that began before `stale`
// was given up by a worker that is gone.
std::optional<Job> claim(db::Connection& db, Micros now, Micros stale);

// Whether anything worth a model's time was told since its page was written last: "hi", "/clear"
// and "thanks" are not.
bool has_news(db::Connection& db, const Job& job);

// All of these return false, and change nothing, when somebody else has settled the job meanwhile.
bool complete(db::Connection& db, const Job& job, Micros now);
// Without a time to try again, for good.
bool fail(db::Connection& db, const Job& job, std::string_view error,
          std::optional<Micros> retry_at, Micros now);
// As if it had not been tried. It is due again from then on.
bool release(db::Connection& db, const Job& job, Micros due);

// What failed only because no model could be reached is due again: one has answered just now.
// Returns how many of them, at most `limit`.
int requeue_unreached(db::Connection& db, Micros now, std::int64_t limit);
// That is told by the error.
constexpr std::string_view unreached_errors[] = {
    "consolidation failed: class=http status=none",
    "consolidation failed: class=fallback-transport-unreachable status=none"};

// Nothing waits any longer for another try.
void hurry(db::Connection& db, Micros now);

// --- For operators -------------------------------------------------------------------------------

struct FailedSession {
  std::string session_id;
  std::uint32_t attempts;
  std::int64_t failed_at_us;
  std::string last_error;

  static const record::Table& table();
};

struct Report {
  std::uint64_t pending = 0;
  std::uint64_t running = 0;
  std::uint64_t completed = 0;
  std::uint64_t failed = 0;
  std::vector<FailedSession> failed_sessions;  // the latest
  // While the queue stands still, and why.
  std::optional<std::string> paused_until;
  std::optional<std::string> pause_reason;

  static const record::Table& table();
};
// But for the pause, of which the database knows nothing.
Report report(db::Connection& db);

}  // namespace orvane::consolidation_queue

// Which ended sessions wait for a review, and who is at one. Each is reviewed once after its end,
// and again when somebody has gone on with it; what fails is tried again, a few times (see
// model_work.h).
//
// A session counts as reviewed from the moment that a run names it, see store/proposals.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/sqlite.h"
#include "base/time.h"
#include "core/scope.h"
#include "store/people/ownership.h"

namespace orvane::review_claims {

// For a server that begins to review. Where nothing was reviewed for a month, what has ended by now
// stays as it is: whoever gets a model does not want to pay for a year of old news. Not by a clock
// that may be a month ahead.
void begin(db::Connection& db, Micros now, bool has_calendar = true);
// Each time that it looks for candidates.
void note_round(db::Connection& db, Micros now);

struct Candidate {
  Uuid session;
  Micros ended_at;
};
// Sessions that had ended by `ended_until`, the oldest first. What has failed stands behind those
// that ended before its next turn.
std::vector<Candidate> candidates(db::Connection& db, const Scope& scope, Micros ended_until,
                                  std::int64_t limit, Micros now);

// Returns false when somebody else has taken it, or it has gone on since.
bool claim(db::Connection& db, const Scope& scope, const Candidate& candidate, Micros now);

constexpr int most_attempts = 3;
// Nobody is at it any longer.
void release(db::Connection& db, const Uuid& session);

// Reviews that were under way when the server was killed may have been paid for: a person decides
// whether to begin them again. Returns their sessions, the oldest first.
struct Interrupted {
  Scope scope;
  Uuid session;
};
std::vector<Interrupted> park_interrupted(db::Connection& db, Micros now);

// The session that ended last of those that nobody has reviewed, whenever that was.
std::optional<Uuid> latest_unreviewed(db::Connection& db, const Scope& scope,
                                      const OwnerVisibility& visibility);

// --- Several sessions side by side ---------------------------------------------------------------

// How many have ended since they were compared last.
std::int64_t ended_since_comparison(db::Connection& db, const Scope& scope);
void mark_comparison(db::Connection& db, const Scope& scope, Micros now);

}  // namespace orvane::review_claims

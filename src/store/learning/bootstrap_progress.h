// What a language model has already made of the parts of a repository: a bootstrap that was
// interrupted goes on behind them, and nobody pays twice.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/sqlite.h"
#include "base/time.h"

namespace orvane::bootstrap_progress {

struct Answer {
  std::string pages_json;
  std::string rationale;
};

// Those to the first parts, up to one that is missing. The run is told by all that it reads.
std::vector<Answer> load(db::Connection& db, std::string_view run);
void keep(db::Connection& db, std::string_view run, std::int64_t part, const Answer& answer,
          Micros now);
void clear(db::Connection& db, std::string_view run);

// Of runs that nobody has gone on with. They name no project that could take them along.
void forget_before(db::Connection& db, Micros time);

}  // namespace orvane::bootstrap_progress

// Clears away what agents reported long ago, once it stands in pages. Each call takes little of it,
// so that nobody waits long for the writer.
#pragma once

#include <cstdint>
#include <vector>

#include "base/sqlite.h"
#include "base/time.h"
#include "core/scope.h"

namespace orvane::pruning {

// Observations of sessions that have ended and got a page, whatever became of that page since. Not
// of one that waits to be written up by a model, where there is a model: else it waits for ever.
struct OldObservations {
  Scope scope;
  Micros before;
  bool has_model;
};
std::int64_t count(db::Connection& db, const OldObservations& old);

struct Pruned {
  std::int64_t observations = 0;
  std::vector<Uuid> sessions{};  // that they belonged to
};
// The oldest first.
Pruned prune(db::Connection& db, const OldObservations& old, std::int64_t limit);

// Which tools the calls of a model had to do with, in sessions that have ended. The calls stay.
std::int64_t count_call_tools(db::Connection& db, const Scope& scope, Micros before);
std::int64_t prune_call_tools(db::Connection& db, const Scope& scope, Micros before,
                              std::int64_t limit);

}  // namespace orvane::pruning

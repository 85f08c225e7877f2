// What a session recorded, as one text for a language model, within a budget.
//
// However long the session is, only what may be shown is held in memory: the events are read one
// after the other, and the best of them are kept.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "store/sessions/observations.h"

namespace orvane::knowledge {

// All lengths are in characters.
struct ProjectionOptions {
  std::string_view purpose;  // names the text in its notes
  std::size_t budget = 0;
  std::size_t most_events = 256;
  std::size_t longest_body = 3000;
  // Adds the error lines, paths and so on of what is left out.
  bool keeps_literals = false;
  // Only counts the events of hooks that say nothing, unless all fits as it is.
  bool folds_silent_events = false;
  // Bodies may be as long where the budget has room left.
  std::size_t longest_body_with_room = 0;
};

struct Projection {
  std::string text;
  std::vector<Uuid> covered;  // observations that the text tells something of
  std::int64_t total = 0;
  std::int64_t omitted = 0;
  int cut_bodies = 0;
  bool is_by_tools_alone = false;  // neither people nor agents said anything of what is shown

  bool is_complete() const { return omitted == 0 && cut_bodies == 0; }
};

// Nothing where the project has nothing of the session.
std::optional<Projection> project(db::Connection& db, const observations::Part& part,
                                  const ProjectionOptions& options);

}  // namespace orvane::knowledge

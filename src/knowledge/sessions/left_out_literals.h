// The literals of events that a projection leaves out or cuts, for the end of its text: a model can
// only quote what it has read.
#pragma once

#include <string>
#include <vector>

#include "knowledge/sessions/projected_event.h"

namespace orvane::knowledge {

struct LiteralGroup {
  std::string text;
  Uuid observation;
};

extern const std::string_view literals_heading;

// `shown` are the events of the projection, whose bodies end after `longest_body` characters.
std::vector<LiteralGroup> left_out_literals(db::Connection& db, const observations::Part& part,
                                            const std::vector<const ProjectedEvent*>& shown,
                                            std::size_t longest_body, std::size_t budget);

}  // namespace orvane::knowledge

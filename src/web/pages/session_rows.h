// Sessions as tables list them.
#pragma once

#include <vector>

#include "store/sessions/listing.h"
#include "web/frame/visit.h"

namespace orvane::web {

// [{link, agent, agent_name, name, is_open, started, duration, events, input, output}]; the last two are absent
// while nobody told them.
json::Array session_rows(const Visit& visit, const ResolvedScope& project, const std::vector<sessions::Entry>& found);

}  // namespace orvane::web

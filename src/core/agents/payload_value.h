// Values deep in a payload.
#pragma once

#include <string_view>

#include "base/json.h"

namespace orvane {

// `path` leads through the members of objects: "tool_response.error". Where a list stands on the
// way, all its items are asked, and their answers are a list. Null when there is none.
json::Value value_at(const json::Value& payload, std::string_view path);

}  // namespace orvane

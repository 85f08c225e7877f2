// A tool in few words. A model pays for each definition with every request, and the full ones take more room
// than all that agents bring themselves: three fifths of a request. So clients get the names and types of the
// arguments, and one or two sentences; a call with {"help": true} tells the rest.
#pragma once

#include <string_view>

#include "base/json.h"

namespace orvane::mcp {

// `full` is the definition as Tool has it.
json::Object brief_definition(const json::Object& full, std::string_view description);

}  // namespace orvane::mcp

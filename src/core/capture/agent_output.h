// Files in which coding agents keep what their tools have put out. They may hold the text of a file
// that is excluded, without its name.
#pragma once

#include <string_view>

namespace orvane::capture {

bool may_hold_tool_output(std::string_view place);

}  // namespace orvane::capture

// Tells the server which file of the checkout a tool has worked on, where it cannot look for
// itself.
#pragma once

#include <string_view>

#include "base/json.h"

namespace orvane::capture {

constexpr std::string_view file_record_member = "_orvane_file";

// {"version":1,"path":"src/main.cpp"}, or {"version":1,"skipped":"outside_checkout"}. `file` is as
// the tool names it, `directory` where the agent works; `checkout` is empty when there is none.
json::Object file_record(std::string_view file, std::string_view directory,
                         std::string_view checkout);

}  // namespace orvane::capture

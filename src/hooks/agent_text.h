// The texts that hooks and the bridge pass to agents. Any program may have taken the server's port, and an agent
// does what it reads: only words of an orvane get that far.
#pragma once

#include <string_view>

#include "base/http.h"

namespace orvane::hooks {

void mark_as_ours(http::Headers& headers);

// Servers of earlier versions don't mark them. With `is_known` the server has proved otherwise to be one.
bool is_for_agents(const http::Headers& headers, std::string_view text, bool is_known = false);

}  // namespace orvane::hooks

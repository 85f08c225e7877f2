// An agent's bridge knows in which checkout the agent works, and says so in the headers of each
// request.
#pragma once

#include "base/http_router.h"
#include "base/json.h"

namespace orvane::mcp {

// Lets the arguments of a tool call that say nothing of a project name that of the checkout.
void add_missing_scope(json::Value& arguments, std::string_view workspace,
                       std::string_view project);
void add_missing_scope(json::Value& arguments, const http::Request& request);

void say_fallback_scope(http::Headers& headers, std::string_view workspace,
                        std::string_view project);

}  // namespace orvane::mcp

// An agent's bridge knows in which checkout the agent works, and says so in the headers of each
// request.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/http_router.h"
#include "base/json.h"

namespace orvane::mcp {

// Lets the arguments of a tool call that say nothing of a project name that of the checkout.
void add_missing_scope(json::Value& arguments, std::string_view workspace,
                       std::string_view project);
void add_missing_scope(json::Value& arguments, const http::Request& request);

// What the bridge says of the checkout's place, if the arguments name its project and no other. The
// names are a guess: only the server knows which are taken.
std::optional<std::string> launch_place(const json::Value& arguments, const http::Request& request);

// `place` is the query by which hooks tell it.
void say_fallback_scope(http::Headers& headers, std::string_view workspace,
                        std::string_view project, std::string_view place);

}  // namespace orvane::mcp

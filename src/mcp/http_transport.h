// The Model Context Protocol over HTTP ("Streamable HTTP"): each message is a POST to /mcp.
#pragma once

#include <memory>

#include "base/http_router.h"
#include "mcp/server.h"

namespace orvane::mcp {

enum class Sessions {
  none,  // each request stands alone, and is answered with plain JSON
  kept,  // `initialize` begins a session that later requests name; answers are events
};

http::Router http_routes(Server& server, Sessions sessions);

}  // namespace orvane::mcp

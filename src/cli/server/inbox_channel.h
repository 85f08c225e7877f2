// Tells a running session of Claude Code that messages wait for its project, through its "channels":
// notifications that it shows its agent. Only their number is told; the agent fetches them itself.
//
// The server is asked every few seconds, and less and less often while nothing changes: an idle
// session costs it one short request a minute.
#pragma once

#include <chrono>
#include <functional>
#include <string>
#include <string_view>
#include <thread>

#include "base/http_client.h"
#include "base/json.h"

namespace orvane::cli::inbox_channel {

// Says in the bridge's description of itself that it has the channel.
void announce(json::Object& description);

// Where the server tells what waits. `endpoint` is that of its MCP, `project` what project_query says.
Url notice_url(const Url& endpoint, std::string_view session, std::string_view project);

// Takes a notification for the agent. False while there is nobody who would listen.
using Send = std::function<bool(const json::Value& notification)>;

// Runs until the thread is told to stop, or `send` throws. Before each request, `update` changes what is
// different by then.
std::jthread run(http::Client::Request request, Send send, std::function<void(http::Headers&)> update,
                 std::chrono::milliseconds shortest_wait = std::chrono::seconds(5));

}  // namespace orvane::cli::inbox_channel

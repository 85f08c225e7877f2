// The Model Context Protocol, apart from how messages travel (http_transport.h, stdio_transport.h):
// https://modelcontextprotocol.io/specification
//
// It comes in two generations. Up to 2025-11-25 a client introduces itself with `initialize`, and a
// version is agreed for what follows. From 2026-07-28 on, each request says by itself who sends it
// and which version it speaks; nothing is remembered between two of them. Both are served at once.
#pragma once

#include <vector>

#include "base/http_router.h"
#include "base/json.h"
#include "mcp/call_counter.h"
#include "mcp/message.h"
#include "mcp/tools.h"

namespace orvane::mcp {

class Server {
 public:
  // No client gets to see more than `chosen`, and those that say nothing get that.
  Server(const Services& services, std::optional<ToolProfile> chosen = {});

  // Any number of threads may call this. `gone` fires when nobody waits for the answer any more;
  // `request` is what brought the message, if it came over HTTP.
  Reply receive(const json::Value& message, Peer& peer, const std::stop_token& gone,
                const http::Request* request = nullptr);

  const ToolCounts& counts() const { return calls_.totals(); }
  // Before the store closes.
  void save_counts() { calls_.save(); }
  // For other doors through which pages are read.
  knowledge::RecallNotes& notes() { return notes_; }

 private:
  struct Request;
  json::Object answer(const Request& request);
  json::Object list_tools(const Request& request) const;
  json::Object call_tool(const Request& request);
  ToolContext context_of(const Request& request);
  void find_launch_project(json::Value& arguments, ToolContext& context,
                           const http::Request& request) const;
  std::optional<ToolProfile> profile_for(const Request& request) const;

  const Services services_;
  const std::optional<ToolProfile> chosen_;
  const std::vector<Tool> tools_;
  CallCounter calls_;
  knowledge::RecallNotes notes_;
};

// Whether `initialize` can agree on the version.
bool is_for_sessions(std::string_view version);

// Whether the message belongs to the later generation.
bool speaks_for_itself(const json::Value& message, const http::Request* request = nullptr);
// What HTTP's headers must say of such a message.
http::Headers headers_for(const json::Value& message);

}  // namespace orvane::mcp

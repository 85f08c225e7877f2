// What the commands that speak to a running server's MCP endpoint have in common.
#pragma once

#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "cli/checkout/event_project.h"
#include "cli/line/invocation.h"
#include "cli/server/credentials.h"
#include "mcp/client.h"

namespace orvane::cli {

// "http://host/base/mcp" for "http://host/base/". The URL may already be that of the endpoint.
Url mcp_endpoint(std::string_view server_url);

// Goes with each request.
mcp::Client::Update say_who_asks(const Credential& credential);
mcp::Client::Renewal renewal_of(const Credential& credential);

// Begins to talk, and returns what the server says of itself. One that is just starting gets a few
// seconds. A failure is told as "{doing} {url}" with what is known of its cause, and what to do where the
// server does not let `credential` in.
json::Object connect(mcp::Client& server, const Url& endpoint, std::string_view doing,
                     const Credential& credential, const Localizer& localizer);

// The project that the program was started in. Nothing where the checkout has a server of its own. Some
// programs start their tools anywhere: then a folder that is no checkout says nothing. `is_at_work` says that
// this one runs where the work is.
std::optional<ProjectNames> launch_project(const Invocation& invocation, bool is_at_work);
// Tells the server where that is: the names alone may be those of another project.
void say_launch_project(http::Headers& headers, const ProjectNames& project, const ProcessEnv& env);

// Lets tool calls that name no project mean one.
class DefaultProject {
 public:
  DefaultProject(mcp::Client& server, std::optional<ProjectNames> names)
      : server_(server), names_(std::move(names)) {}

  // Takes the parameters of `tools/call`.
  void add_to(json::Value& call);

 private:
  bool is_taken_by(std::string_view tool);

  mcp::Client& server_;
  const std::optional<ProjectNames> names_;
  std::mutex lock_;
  // Those that take a project, once they are known.
  std::optional<std::set<std::string, std::less<>>> tools_;
};

}  // namespace orvane::cli

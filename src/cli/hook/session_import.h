// Brings a session to the server from what its agent has written down, as the agent's hooks would have told it:
// under the same rules, in the same projects, and with the same events. What the server has already stays as it is,
// whether hooks have told it or an earlier import.
#pragma once

#include <cstddef>
#include <optional>
#include <string>

#include "cli/checkout/event_project.h"
#include "cli/hook/judged_event.h"
#include "cli/line/invocation.h"
#include "cli/server/client.h"
#include "cli/transcripts/forms.h"
#include "cli/transcripts/local_sessions.h"

namespace orvane::cli {

struct ImportOptions {
  const Invocation& invocation;
  ServerClient& server;
  // The name by which the checkout has chosen the server; empty if it has not. Work in checkouts that have chosen
  // another one stays out.
  std::string server_name{};
  // That somebody has named for all of it.
  std::optional<ProjectNames> project{};
  bool leaves_handoff = true;
  bool ends = true;  // the session too, unless its agent is still at work
};

struct ImportedSession {
  std::size_t events = 0;   // of its transcript that the server has now, and
  std::size_t known = 0;    // had before
  std::size_t refused = 0;  // that it will never take: its rules keep them out
  std::size_t skipped = 0;  // records that could not be read
};

// The payload by which the agent's hook would tell of an event.
json::Object payload_of(AgentKind agent, transcripts::Event&& event);
// Whether the rules of the place where something happened let that server have it. `server_name` as above;
// `needs_marker`: only marked checkouts are recorded.
bool is_for_server(const JudgedEvent& judged, std::string_view server_name, bool needs_marker);

// Throws when the server does not have all of it. The rest comes with the next try.
ImportedSession import_session(const transcripts::LocalSession& session, const ImportOptions& options);

}  // namespace orvane::cli

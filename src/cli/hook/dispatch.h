// When the events of hooks are kept, and when they are sent.
//
// Whoever works on the project next should find what was done. So events are sent when a turn begins or ends,
// before the agent forgets a part of it, and in between each time that much has come together or waited long.
#pragma once

#include <chrono>
#include <string_view>

#include "base/json.h"
#include "cli/hook/outbox.h"
#include "cli/hook/patience.h"
#include "cli/line/invocation.h"
#include "core/agent_kind.h"
#include "core/hook_event.h"

namespace orvane::cli {

// What answers at the server's address.
enum class Peer { unknown, orvane, stranger };

class Dispatch {
 public:
  Dispatch(const Invocation& invocation, const Outbox& outbox, Patience& patience)
      : invocation_(invocation), outbox_(outbox), patience_(patience) {}

  // Returns whether it worked. Else the user finds the reason in the agent's log, in the message `failure`.
  bool keep(std::string_view query, const json::Value& payload, std::string_view failure = "cli-hook-not-kept");

  // While the agent waits: what it is told next should follow from all that happened before.
  void send_now(std::chrono::milliseconds limit);
  // Behind its back, if it is time for that.
  void send_later(AgentKind agent, HookEvent kind);

  // As far as it has shown itself until now.
  Peer peer() const { return peer_; }

 private:
  bool is_server_there() const;
  void deliver(std::chrono::milliseconds limit);
  bool is_due(HookEvent kind) const;

  const Invocation& invocation_;
  const Outbox& outbox_;
  Patience& patience_;
  spool::Waiting waiting_{};  // with the event that was kept
  Peer peer_ = Peer::unknown;
};

}  // namespace orvane::cli

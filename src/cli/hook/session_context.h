// What the server has to tell an agent at a step of its session: what others have left for it when
// it begins, and what it was about when its conversation was shortened.
#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <string>

#include "cli/checkout/event_project.h"
#include "cli/hook/agent_event.h"
#include "cli/hook/cut_off_session.h"
#include "cli/hook/dispatch.h"
#include "cli/hook/patience.h"
#include "core/fluent.h"

namespace orvane::cli {

// Whether the agent reads a text that it is given at such an event.
bool takes_context(AgentKind agent, HookEvent kind);

struct ContextSource {
  std::string server;  // its URL, with the base path
  std::string token;
  std::string query;  // of every request: who asks, each parameter with "&" before it
  std::chrono::milliseconds timeout;  // of each request
  Peer peer = Peer::unknown;
  std::optional<EventProject::Workstream> workstream{};  // in which the agent should work
  Patience& patience;
  std::filesystem::path data_dir;
  std::function<void(std::string_view id, const fluent::Arguments&)> warn;
  std::function<void(const CutOffSession&)> end;
  std::function<void()> lose;  // an answer that may have been on its way
};

// Empty when there is nothing to tell. The agent waits for the server here, so it is asked only where
// it can be expected to have something.
std::string session_context(const AgentEvent& event, const EventProject& project,
                            const ContextSource& source);

}  // namespace orvane::cli

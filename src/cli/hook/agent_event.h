// An event as an agent hands it to its hook, with the gaps filled in that some agents leave.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "base/json.h"
#include "base/process_env.h"
#include "core/agent_kind.h"
#include "core/hook_event.h"

namespace orvane::cli {

struct AgentEvent {
  AgentKind agent = AgentKind::other;  // that has run the hook
  bool is_borrowed = false;            // from another agent, whose settings name the hook
  HookEvent kind = HookEvent::other;
  json::Value payload{};
  std::string session{};              // the agent's own id; empty when nobody knows it
  std::filesystem::path directory{};  // where the agent works; empty when nobody knows it
};

// `owner` is the agent that the hook was written for, `input` what it was given. Throws
// json::ParseError.
AgentEvent read_agent_event(AgentKind owner, HookEvent kind, std::string_view input,
                            const std::filesystem::path& data_dir, const ProcessEnv& env);

// Some agents tell no session id. All their events until the next session start are one session, which this ends: the
// one that goes on now, or only if it is `session`.
void forget_own_session_id(AgentKind agent, const std::filesystem::path& data_dir, std::string_view session = {});

// Whether another hook reports the event as well: the agent has us both as a plugin and in its
// settings, or in its own and in those that it borrows.
bool is_reported_twice(const AgentEvent& event, const ProcessEnv& env);

// Where agents keep their settings and transcripts.

}  // namespace orvane::cli

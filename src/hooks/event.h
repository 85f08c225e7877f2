// One event of an agent, as its hook reports it: the payload is the agent's own, the query says
// what the hook knows beside it.
#pragma once

#include <optional>
#include <string>

#include "base/json.h"
#include "core/agent_kind.h"
#include "core/agents/tool_call.h"
#include "core/capture/tool_family.h"
#include "core/hook_event.h"
#include "core/ingest_counts.h"
#include "hooks/query.h"
#include "store/sessions/observations.h"

namespace orvane::hooks {

// What is told of every tool call, also of one whose text is not kept.
struct ToolNote {
  capture::ToolFamily family = capture::ToolFamily::unknown;
  std::string name{};
  std::string call_id{};
  ToolOutcome outcome = ToolOutcome::unknown;
};

// A member of payloads: when those prompts were typed that their user has taken back since.
constexpr std::string_view taken_back_member = "_orvane_taken_back";

struct Event {
  HookEvent kind = HookEvent::other;
  AgentKind agent = AgentKind::other;
  std::string session{};  // the agent's own id; empty while there is none
  work::Place place{};
  json::Value payload{};
  ToolNote tool{};       // of the two events around a tool call
  std::string file{};    // in the checkout, that a tool worked on
  std::uint64_t IngestReport::*file_count = nullptr;  // what is known of it, once that is judged
  std::string answer{};  // an excerpt of what the agent said last, for `stop`
  std::optional<observations::Provenance> provenance{};
  std::optional<Micros> occurred_at{};  // events may wait for days before they are told
  std::optional<std::string> key{};  // see store/ingest_keys.h
  bool is_automated = false;
  bool is_doubtful = false;  // the prompt may be somebody else's: it is told, and nothing is learned of it
  bool drops_subagents = false;      // nothing of them is kept in this project
  bool searches_everywhere = false;  // so do the agent's searches, unless they name a project
  bool reaches_all_owners = false;   // a recovery goes through everybody's sessions
  bool leaves_handoff = true;        // when the session ends
  bool stays_out_of_profile = false;  // with its whole project
  std::optional<Micros> silence{};     // after which it leaves its workstream, see attached_runs.h
  // See Deliveries. Then the event says nothing else.
  std::string unread_answer{};
};

// Throws AliasError; everything else that doesn't fit counts as not said.
Event read_event(const HookQuery& query, json::Value payload);

}  // namespace orvane::hooks

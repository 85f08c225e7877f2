// What becomes of an event, by what stands on this machine's disk: how much of it may be kept, to
// which project it belongs, and which server gets it.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "base/process_env.h"
#include "cli/checkout/event_project.h"
#include "cli/checkout/marker.h"
#include "cli/hook/agent_event.h"
#include "cli/settings/server_profiles.h"
#include "core/capture/decision.h"

namespace orvane::cli {

struct JudgedEvent {
  capture::CaptureRecord record{};
  std::optional<marker::File> marker{};  // of the agent's directory
  EventProject project{};
  std::optional<ServerChoice> server{};  // the checkout's
};

struct JudgeOptions {
  const std::filesystem::path& data_dir;
  const ProcessEnv& env;
  // How the project is found where the marker does not say it.
  std::optional<std::string> project_strategy{};
  // Whether the next hooks shall know of this event. Not when somebody only asks what would happen.
  bool leaves_notes = true;
};

// Takes out of the event's payload what may not be kept, and puts the event where its work was
// done.
JudgedEvent judge_event(AgentEvent& event, const JudgeOptions& options);

// Takes out the middle of long texts. The memory keeps less than that of what people and tools say, but agents report
// whole files, logs and images with it.
constexpr std::size_t longest_event_text = 64 * 1024;
void shorten(json::Value& payload);

// What the request to the server says of the event, as far as every sender of events says it.
std::string event_query(std::string_view name, std::string_view agent, const AgentEvent& event,
                        const JudgedEvent& judged);

// Goes behind the query of an event: "&doubtful=1" for a prompt that its agent may have filled in from a file. That has to be looked for, so whoever brings
// the event to the server asks, and not the hook for which the agent waits.
std::string doubt_query(std::string_view query, const json::Value& payload, const ProcessEnv& env);

}  // namespace orvane::cli

// Agents move from project to project while their session lasts. The server has to hear of it at once: what
// their tools ask and write next, without naming a project, is about the new one.
#pragma once

#include <filesystem>

#include "cli/checkout/event_project.h"
#include "cli/hook/agent_event.h"

namespace orvane::cli {

// Whether this is the session's first event, or belongs to another project than the one before it. Notes that.
bool changes_project(const AgentEvent& event, const EventProject& project,
                     const std::filesystem::path& data_dir);

}  // namespace orvane::cli

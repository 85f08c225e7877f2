// The hooks of some agents never say that a session is over. After a run it is, and what it has left can be handed on.
#pragma once

#include <string>

#include "cli/agents/table.h"
#include "cli/run/launch.h"

namespace orvane::cli {

// Ends the session where its agent doesn't. Its user is told how to do it by hand if that fails.
void end_session(const Launch& launch, const agents::Agent& settings, const std::string& session,
                 const Invocation& invocation);

}  // namespace orvane::cli

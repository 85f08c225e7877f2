// The last conversation in a workstream, for an agent that takes its place: a file that the agent may look things up in,
// where what it is told at its start leaves out most of what tools were given and gave back.
#pragma once

#include <filesystem>
#include <string>

#include "cli/line/invocation.h"
#include "cli/transcripts/local_sessions.h"
#include "store/sessions/managed_runs.h"

namespace orvane::cli {

// The session, where its agent keeps it. Throws where it is gone. `server`: the workstream's, by its URL with the base path;
// `directory`: that of a checkout in which the agent may keep its sessions.
transcripts::LocalSession find_previous(const managed_runs::Session& previous, const std::string& server,
                                        const std::filesystem::path& directory, const Invocation& invocation);

// Empty when there is nothing to show. Takes up to a second for a long one.
std::string history_of(const transcripts::LocalSession& session, const std::filesystem::path& directory,
                       const Invocation& invocation);

}  // namespace orvane::cli

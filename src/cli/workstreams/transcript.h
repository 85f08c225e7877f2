// What was said and done in a session, in the form in which a workstream keeps it.
#pragma once

#include <deque>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "cli/line/invocation.h"
#include "cli/transcripts/local_sessions.h"
#include "store/sessions/workstreams.h"

namespace orvane::cli {

struct Conversation {
  std::string session;
  std::deque<workstreams::NewEvent> events{};
  std::optional<std::string> cursor{};  // the last record
  std::vector<std::string> losses{};
};

// As the agent has written it down, behind the record `after` if that is still there. The rules of the places where
// it happened keep out what they keep from memory. `directory`: where the agent was started. Throws when there is nothing
// to read from.
Conversation read_transcript(const transcripts::LocalSession& session, const std::filesystem::path& directory,
                           const std::optional<std::string>& after, const Invocation& invocation);

}  // namespace orvane::cli

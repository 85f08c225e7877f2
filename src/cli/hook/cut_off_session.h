// A session that ended without a word: its terminal was closed, or its machine went down. The server asks the
// next hook in its project to report the end, since only the transcripts beside the agent tell what tokens the
// session has used.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "base/json.h"
#include "base/process_env.h"
#include "core/agent_kind.h"

namespace orvane::cli {

struct CutOffSession {
  std::string id;
  AgentKind agent = AgentKind::other;
  std::filesystem::path directory{};  // empty when nobody knows it
  std::string last_at{};              // when it did something last: then it ended, and not now
};

// Takes the request out of a text for agents. Only for what the server itself has put together: in any other
// text somebody may have written such a line, to end the session of somebody else.
std::optional<CutOffSession> take_cut_off_session(std::string& text);

// The payload for its end.
json::Value end_of(const CutOffSession& session, const std::filesystem::path& data_dir, const ProcessEnv& env);

}  // namespace orvane::cli

#pragma once

#include <optional>
#include <string>

#include "cli/run/launch.h"
#include "store/sessions/managed_runs.h"

namespace orvane::cli {

// With which of its earlier conversations an agent goes on, and how far the server has read that.
struct EarlierSession {
  PlainWord id;
  std::optional<std::string> source_cursor{};
  std::string_view option{};  // that the agent needs besides
  std::string_view misleading_variable{};  // with which it would look elsewhere
  std::optional<PlainWord> in_background{};  // it runs there by this name, see claude_background.h
};

// The workstream's own; where there is none yet, the latest of an agent that nobody has named, and else the user may choose
// one that was held before. Nothing for a new one, and where the user's own arguments say which. Throws where the agent
// would look for it in another folder than it lies in. `server`: its URL, with the base path.
std::optional<EarlierSession> session_to_resume(const Launch& launch, const Harness& harness,
                                                const managed_runs::Started& started, const std::string& server,
                                                const Invocation& invocation);

}  // namespace orvane::cli

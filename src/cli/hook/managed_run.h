// An agent that `orvane run` has started, and how its hooks tell the launcher in which sessions it works: its
// conversation moves to another one when its user clears or copies it. They do so by a file, so that it also works while
// the server is away.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/process_env.h"
#include "cli/hook/agent_event.h"

namespace orvane::cli {

// What the agent gets in its environment.
struct ManagedRun {
  std::string id;                  // of the server, or nothing where that was away
  std::string server;              // its URL, with the base path
  std::filesystem::path sessions;  // the file

  std::vector<std::string> environment() const;
};

// Whether an agent that `orvane run` has started is around this process.
bool is_managed(const ProcessEnv& env);
// The run to which the event's session belongs, if that is one of the server. What the agent starts beside it, and what
// it leaves running after its end, does not.
std::optional<std::string> join_managed_run(const AgentEvent& event, std::string_view server, const ProcessEnv& env);

// --- For the launcher ----------------------------------------------------------------------------

void expect_sessions(const std::filesystem::path& file, AgentKind agent);
void add_session(const std::filesystem::path& file, const std::string& session);
// In the order in which the agent came to them.
std::vector<std::string> joined_sessions(const std::filesystem::path& file);

// Whether the agent is still there, on its terminal: it may outlive its launcher.
bool is_at_work(const std::filesystem::path& file);

}  // namespace orvane::cli

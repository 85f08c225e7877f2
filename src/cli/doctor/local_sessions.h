// Sessions that agents keep in their own files, whoever recorded them beside that.
#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <map>
#include <vector>

#include "base/process_env.h"
#include "core/agent_kind.h"

namespace orvane::cli {

struct LocalSessions {
  std::uint64_t total = 0;
  std::uint64_t recent = 0;
  std::filesystem::file_time_type latest = std::filesystem::file_time_type::min();
  std::filesystem::path latest_file{};
  // What they are written in, the latest first; one file may hold all sessions of an agent.
  std::vector<std::filesystem::path> files{};
};

// Those of the directory's checkout, in all its working trees; without one, of the directory alone.
// Only agents that have some. Looks at the latest thousand of each agent, and stops at `end`.
std::map<AgentKind, LocalSessions> find_local_sessions(const std::filesystem::path& directory,
                                                       std::filesystem::file_time_type recent_since,
                                                       std::chrono::steady_clock::time_point end,
                                                       const ProcessEnv& env);

}  // namespace orvane::cli

// Where the sessions of workstreams lie on this machine. Who has several accounts with an agent has a folder for each,
// and the agent finds a session only in the one where it began.
#pragma once

#include <filesystem>
#include <optional>
#include <string_view>

#include "core/agent_kind.h"

namespace orvane::cli {

struct StoredSession {
  std::string_view server;  // its URL, with the base path
  AgentKind agent;
  std::string_view id;
};

// Never throws: who has forgotten it looks into the folder of today.
void remember_store(const std::filesystem::path& data_dir, const StoredSession& session,
                    const std::filesystem::path& store);
std::optional<std::filesystem::path> remembered_store(const std::filesystem::path& data_dir,
                                                      const StoredSession& session);

}  // namespace orvane::cli

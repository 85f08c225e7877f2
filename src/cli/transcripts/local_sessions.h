// Sessions that agents keep in their own files, whoever recorded them beside that.
#pragma once

#include <chrono>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/process_env.h"
#include "core/agent_kind.h"

namespace orvane::transcripts {
struct Form;
}

namespace orvane::cli::transcripts {

using orvane::transcripts::Form;

struct LocalSession {
  AgentKind agent;
  std::string id{};              // by which the agent's hooks name it
  std::string directory{};       // where it began
  std::filesystem::path file{};  // says where the session works; one file may hold all of an agent
  std::filesystem::file_time_type changed{};
  const Form* form = nullptr;
};

// Those of the directory's checkout, in all its working trees; without one, of the directory alone. Those of an
// agent stand together, the latest first. Looks at the latest thousand of each agent, and stops at `end`.
std::vector<LocalSession> find_local_sessions(const std::filesystem::path& directory,
                                              std::chrono::steady_clock::time_point end, const ProcessEnv& env);

// Whether the session took place in the directory's checkout.
bool is_of_checkout(const LocalSession& session, const std::filesystem::path& directory);
// Whether it is kept in a checkout: whoever made that may have written it, too.
bool is_in_checkout(const LocalSession& session);

// The folder in which an agent with such an environment keeps them.
std::filesystem::path store_of(AgentKind agent, const ProcessEnv& env);
// The same where its user has named no other place.
std::filesystem::path usual_store_of(AgentKind agent, const ProcessEnv& env);

// Those of one agent, in its folder.
std::vector<LocalSession> find_local_sessions(AgentKind agent, const std::filesystem::path& store,
                                              const std::filesystem::path& directory,
                                              std::chrono::steady_clock::time_point end);
// By the agent's own name for it, wherever it worked. `directory` is that of a checkout in which the agent may keep its
// sessions.
std::optional<LocalSession> find_local_session(AgentKind agent, std::string_view id, const std::filesystem::path& store,
                                               const std::filesystem::path& directory);

}  // namespace orvane::cli::transcripts

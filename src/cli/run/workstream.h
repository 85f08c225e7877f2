// What the launcher and the commands for workstreams say to the server, see hooks/workstream_routes.h.
#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "cli/line/invocation.h"
#include "cli/run/journal.h"
#include "cli/server/client.h"
#include "hooks/workstream_routes.h"

namespace orvane::cli {

// The server of a checkout, as its agents know it: with their key, where their user has another one, or work would belong
// to somebody else than their sessions.
ServerTarget agents_server(const Invocation& invocation, const std::optional<std::filesystem::path>& directory = {},
                           std::chrono::milliseconds patience = std::chrono::seconds(30));

// Whether the rules of a checkout keep its work out of that server's memory.
bool is_kept_out(const std::filesystem::path& directory, AgentKind agent, const Invocation& invocation);

// Which workstreams are those of a checkout. The options name another project than the directory does.
hooks::CheckoutRequest checkout_request(const std::filesystem::path& directory, const ProcessEnv& env,
                                        const std::optional<std::string>& workspace = {},
                                        const std::optional<std::string>& project = {});

// "machine:1234"
std::string lease_owner(const ProcessEnv& env);

// Whether anything was said in it.
bool has_sessions(const RunFolder& run, const ProcessEnv& env);

struct SavedRun {
  std::uint64_t events = 0;  // that the server did not have
  std::string workstream{};
  bool is_heard_of = true;  // by the agent's hooks, or its own files
  bool is_linked = true;    // its hooks have reached the server, too
};
// Whether it does, without waiting for long where it has not lately. Agents wait for that.
bool answers(const ServerTarget& server, const Invocation& invocation);
// Whether nobody has answered, or only a proxy in the server's place.
bool is_server_away(const std::exception& error);

// Brings what was said and done in the run to the server, and ends it there. Where the server was away at its start,
// the run begins now. Removes the folder. Throws when the server does not have all of it: then it can be done again.
SavedRun save_run(RunFolder& run, ServerClient& server, const Invocation& invocation);

// One that its user has started without us, and that works in a workstream all the same: see store/sessions/attached_runs.h.
struct AttachedSession {
  AgentKind agent;
  std::string id;
  std::filesystem::path directory;
  bool has_ended = false;
};
// Brings what was said since the last time.
void save_attached_session(const AttachedSession& attached, ServerClient& server, const Invocation& invocation);

// What earlier runs have left for the server of a checkout. Tells what went wrong, and returns how many still wait.
struct SavedRuns {
  std::size_t saved = 0;
  std::size_t waiting = 0;
};
SavedRuns save_earlier_runs(const Invocation& invocation, const std::optional<std::filesystem::path>& directory = {});

}  // namespace orvane::cli

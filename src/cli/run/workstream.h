// What the launcher and the commands for workstreams say to the server, see hooks/workstream_routes.h.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

#include "cli/line/invocation.h"
#include "cli/run/journal.h"
#include "cli/server/client.h"
#include "hooks/workstream_routes.h"

namespace orvane::cli {

// Which workstreams are those of a checkout. The options name another project than the directory does.
hooks::CheckoutRequest checkout_request(const std::filesystem::path& directory, const ProcessEnv& env,
                                        const std::optional<std::string>& workspace = {},
                                        const std::optional<std::string>& project = {});

// "machine:1234"
std::string lease_owner(const ProcessEnv& env);

struct SavedRun {
  std::uint64_t events = 0;  // that the server did not have
  std::string workstream{};
  bool is_heard_of = true;  // by the agent's hooks, or its own files
};
// Brings what was said and done in the run to the server, and ends it there. Where the server was away at its start,
// the run begins now. Removes the folder. Throws when the server does not have all of it: then it can be done again.
SavedRun save_run(RunFolder& run, ServerClient& server, const Invocation& invocation);

// What earlier runs have left for the server of a checkout. Tells what went wrong, and returns how many still wait.
struct SavedRuns {
  std::size_t saved = 0;
  std::size_t waiting = 0;
};
SavedRuns save_earlier_runs(const Invocation& invocation, const std::optional<std::filesystem::path>& directory = {});

}  // namespace orvane::cli

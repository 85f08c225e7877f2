// The launcher's side of a run on the server: opened before the agent starts, and held while it works.
#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "cli/run/launch.h"
#include "cli/server/client.h"
#include "hooks/workstream_routes.h"

namespace orvane::cli {

// `available`: one of these may take the harness's place, the one that worked there last.
hooks::StartRun run_request(const Launch& launch, AgentKind agent, const std::vector<AgentKind>& available,
                            const ProcessEnv& env);

class HeldRun {
 public:
  HeldRun(const ServerTarget& server, const Invocation& invocation) : server_(server), invocation_(invocation) {}

  // Opens the workstream, and keeps it ours for as long as this lives. Nothing where the server is away, which the user is
  // told of. Throws where it refuses, or has to be there. A workstream that had to be made is the launch's new one then.
  std::optional<managed_runs::Started> open(hooks::StartRun request, Launch& launch);

  // The agent was not started, or what it did can't be kept: nobody has to wait for it. Also from another thread.
  void cancel();

  // Says what went wrong with the server while the screen was the agent's.
  void tell_of_troubles();

 private:
  managed_runs::Started open_or_make(const hooks::StartRun& request, Launch& launch);
  managed_runs::Started open_when_free(hooks::StartRun request);
  managed_runs::Started post(const hooks::StartRun& request);
  void keep_alive(const Uuid& run, const std::stop_token& stop);

  const ServerTarget& server_;
  const Invocation& invocation_;
  std::timed_mutex asking_;  // while a run may come of it
  std::optional<Uuid> run_;
  std::mutex telling_;
  std::vector<std::string> troubles_;
  std::jthread heartbeat_;
};

}  // namespace orvane::cli

// The launcher's side of a run on the server: opened before the agent starts, and held while it works.
#pragma once

#include <optional>
#include <thread>
#include <vector>

#include "cli/run/launch.h"
#include "cli/server/client.h"
#include "hooks/workstream_routes.h"

namespace orvane::cli {

// `available`: one of these may take the harness's place, the one that worked there last.
hooks::StartRun run_request(const Launch& launch, AgentKind agent, const std::vector<AgentKind>& available,
                            const ProcessEnv& env);

// Opens the workstream. Nothing where the server is away, which the user is told of. Throws where it refuses, or has to
// be there.
std::optional<managed_runs::Started> open_run(hooks::StartRun request, const Launch& launch, const ServerTarget& server,
                                              const Invocation& invocation);

// Keeps the workstream ours for as long as this lives.
class HeldRun {
 public:
  HeldRun(Uuid run, const ServerTarget& server, const Localizer& localizer);

  // The agent was not started, or what it did can't be kept: nobody has to wait for it.
  void cancel() const;

 private:
  void post(const std::string& what) const;

  const Uuid run_;
  const ServerTarget& server_;
  const Localizer& localizer_;
  std::jthread heartbeat_;
};

}  // namespace orvane::cli

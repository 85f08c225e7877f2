/*
 * Has the server run a forget sweep over one project and prints its answer. The scope is resolved
 * first, since the request names the workspace and the project's key.
 */
#include "cli/commands/forget_sweep.h"

#include "admin/forget_sweep.h"
#include "cli/server/client.h"
#include "cli/server/command_scope.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

struct ForgetSweepArgs {
  bool dry_run = false;
  std::optional<std::string> workspace;
  std::optional<std::string> project;
};

int run(const ForgetSweepArgs& args, Invocation& invocation) {
  // The first sweep of an old wiki may forget thousands of pages.
  ServerClient server = client_for_checkout(invocation, 24h);
  const CommandScope scope = command_scope(invocation, server, args.workspace, args.project);
  // A dry run is sent to the server as well, with only the flag telling it apart: what would be
  // forgotten is decided there.
  const admin::ForgetSweepRequest request{scope.workspace, scope.key, args.dry_run};
  // The answer is read as plain JSON and printed as it came, so members that the server adds show
  // up without a change here.
  invocation.print_json(about_project(scope, invocation, [&] {
    return server.post_json<json::Value>("/admin/forget-sweep", request);
  }));
  return 0;
}

}  // namespace

Command forget_sweep_command() {
  return Command::of<ForgetSweepArgs>("forget-sweep", run,
                                      {
                                          flag<&ForgetSweepArgs::dry_run>("dry_run"),
                                          option<&ForgetSweepArgs::workspace>("workspace"),
                                          option<&ForgetSweepArgs::project>("project"),
                                      });
}

}  // namespace orvane::cli

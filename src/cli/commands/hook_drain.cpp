#include "cli/commands/hook_drain.h"

#include "base/error.h"
#include "cli/hook/config.h"
#include "cli/hook/delivery.h"
#include "cli/hook/drain.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

struct HookDrainArgs {};

// Nobody waits for it, so it always ends well: what it has to say is for the log.
int run(const HookDrainArgs&, Invocation& invocation) {
  invocation.config = config_for_hooks(invocation);
  const ProcessEnv& env = invocation.env;
  try {
    const DrainReport report =
        drain(invocation, {.all = minutes_or(env, "ORVANE_HOOK_BACKGROUND_DRAIN_BUDGET_MINUTES", 300s),
                           .one_event = minutes_or(env, "ORVANE_HOOK_DRAIN_TIMEOUT_MINUTES", 3s)});
    if (report.busy > 0) invocation.note("cli-hook-drain-busy");
    if ((report.waiting > 0 && report.busy == 0) || report.dropped > 0)
      invocation.note("cli-hook-drain-left", {{"delivered", report.delivered},
                                              {"waiting", report.waiting},
                                              {"dropped", report.dropped}});
    for (const DeliveryTrouble& trouble : report.troubles) tell_of(trouble, invocation);
  } catch (const std::exception& error) {
    invocation.note("cli-hook-drain-failed", {{"error", describe(error)}});
  }
  return 0;
}

}  // namespace

Command hook_drain_command() {
  return Command::of<HookDrainArgs>("hook-drain", run).hidden().needs(Preparation::none);
}

}  // namespace orvane::cli

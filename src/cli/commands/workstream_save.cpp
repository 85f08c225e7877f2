#include "cli/commands/workstream_save.h"

#include "base/error.h"
#include "cli/checkout/checkout.h"
#include "cli/hook/config.h"
#include "cli/workstreams/saving.h"

namespace orvane::cli {
namespace {

struct WorkstreamSaveArgs {
  std::string agent;
  std::string session;
  std::string silence;
  bool ended = false;
};

// Nobody waits for it, so it always ends well.
int run(const WorkstreamSaveArgs& args, Invocation& invocation) {
  try {
    invocation.config = config_for_hooks(invocation);
    const auto directory = working_directory(invocation.env);
    if (!directory) return 0;
    save_attached_session({parse_agent_kind(args.agent), args.session, *directory, args.silence, args.ended}, invocation);
  } catch (const std::exception& error) {
    invocation.note("cli-run-not-saved", {{"error", describe(error)}});
  }
  return 0;
}

}  // namespace

Command workstream_save_command() {
  return Command::of<WorkstreamSaveArgs>("workstream-save", run,
                                         {option<&WorkstreamSaveArgs::agent>("agent").required().hidden(),
                                          option<&WorkstreamSaveArgs::session>("session").required().hidden(),
                                          option<&WorkstreamSaveArgs::silence>("silence").hidden(),
                                          flag<&WorkstreamSaveArgs::ended>("ended").hidden()})
      .hidden()
      .needs(Preparation::none);
}

}  // namespace orvane::cli

#include "cli/commands/compact.h"

#include "admin/compact.h"
#include "base/byte_size.h"
#include "cli/server/client.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

struct CompactArgs {
  bool confirm = false;
};

int run(const CompactArgs& args, Invocation& invocation) {
  if (!args.confirm) throw std::runtime_error(invocation.localizer.text("cli-compact-unconfirmed"));
  ServerClient server = client_for_installation(invocation, 24h);
  const auto report = server.post_json<admin::CompactReport>(
      "/admin/compact", admin::CompactRequest{.confirm = true});
  invocation.say("cli-compact-done", {{"before", byte_size_text(report.bytes_before)},
                                      {"after", byte_size_text(report.bytes_after)},
                                      {"reclaimed", byte_size_text(report.bytes_reclaimed)}});
  if (report.bytes_reclaimed == 0) invocation.say("cli-compact-nothing");
  return 0;
}

}  // namespace

Command compact_command() {
  return Command::of<CompactArgs>("compact", run, {flag<&CompactArgs::confirm>("confirm")});
}

}  // namespace orvane::cli

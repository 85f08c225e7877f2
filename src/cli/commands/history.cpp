#include "cli/commands/history.h"

#include <fmt/format.h>

#include "admin/checkpoints.h"
#include "admin/commit.h"
#include "base/terminal.h"
#include "base/time.h"
#include "cli/server/client.h"

namespace orvane::cli {
namespace {

struct CheckpointsArgs {
  std::uint64_t limit = 20;
  bool json = false;
};

int list_checkpoints(const CheckpointsArgs& args, Invocation& invocation) {
  ServerClient server = client_for_checkout(invocation);
  const auto checkpoints = server.get_json<std::vector<admin::Checkpoint>>(
      "/admin/checkpoints", {{"limit", fmt::to_string(args.limit)}});
  if (args.json) {
    invocation.print_json(record::to_json(checkpoints));
    return 0;
  }
  if (checkpoints.empty()) invocation.say("cli-checkpoints-none");
  std::string text;
  for (const admin::Checkpoint& checkpoint : checkpoints) {
    text += fmt::format("{}  {}  {}\n", terminal_safe_line(checkpoint.short_oid),
                        rfc3339(checkpoint.time * micros_per_second),
                        terminal_safe_line(checkpoint.summary));
  }
  write_stdout(text);
  return 0;
}

struct CommitArgs {
  std::string message = "manual commit";
};

int commit(const CommitArgs& args, Invocation& invocation) {
  ServerClient server = client_for_checkout(invocation);
  const auto answer =
      server.post_json<admin::CommitAnswer>("/admin/commit", admin::CommitRequest{args.message});
  if (answer.committed)
    invocation.say("cli-commit-committed", {{"commit", answer.oid.value_or("(unknown)")}});
  else
    invocation.say("cli-commit-nothing-to-commit");
  for (const auto& [path, reason] : answer.left_out)
    invocation.say("cli-commit-left-out", {{"path", path}, {"reason", reason}});
  return 0;
}

}  // namespace

Command checkpoints_command() {
  return Command::of<CheckpointsArgs>("checkpoints", list_checkpoints,
                                      {
                                          option<&CheckpointsArgs::limit>("limit").shortly('n'),
                                          flag<&CheckpointsArgs::json>("json"),
                                      });
}

Command commit_command() {
  return Command::of<CommitArgs>("commit", commit,
                                 {option<&CommitArgs::message>("message").shortly('m')});
}

}  // namespace orvane::cli

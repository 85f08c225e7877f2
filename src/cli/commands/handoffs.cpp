#include "cli/commands/handoffs.h"

#include <fmt/format.h>

#include "admin/handoffs.h"
#include "base/text.h"
#include "base/time.h"
#include "cli/server/client.h"
#include "cli/server/command_scope.h"

namespace orvane::cli {
namespace {

struct HandoffsArgs {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::uint16_t limit = 50;
  bool json = false;
  bool expire_all = false;
  std::optional<std::uint32_t> older_than_days;
  bool confirm = false;
};

// The same command line with what it lacks.
std::string confirmed(const HandoffsArgs& args, const CommandScope& scope) {
  return fmt::format(
      "orvane handoffs --workspace {} --project {}{} --expire-all --confirm",
      text::shell_quoted(scope.workspace), text::shell_quoted(scope.project),
      args.older_than_days ? fmt::format(" --older-than-days {}", *args.older_than_days) : "");
}

int expire(const HandoffsArgs& args, const CommandScope& scope, ServerClient& server,
           Invocation& invocation) {
  const fluent::Arguments where = {{"workspace", scope.workspace}, {"project", scope.project}};
  if (!args.confirm) {
    const std::string refusal = invocation.localizer.text("cli-handoffs-unconfirmed", where);
    throw std::runtime_error(fmt::format("{}\n\n  {}", refusal, confirmed(args, scope)));
  }
  const admin::ExpireHandoffsRequest request{scope.workspace, scope.key, true,
                                             args.older_than_days};
  const auto answer = about_project(scope, invocation, [&] {
    return server.post_json<admin::ExpireHandoffsAnswer>("/admin/handoffs/expire", request);
  });
  if (answer.expired == 0) {
    invocation.say("cli-handoffs-nothing-to-expire", where);
  } else {
    invocation.say("cli-handoffs-expired", {{"count", answer.expired},
                                            {"workspace", scope.workspace},
                                            {"project", scope.project}});
  }
  return 0;
}

std::string lines_of(const admin::OpenHandoff& handoff, const Localizer& localizer) {
  const std::int64_t age = now_micros() / micros_per_second - handoff.created_at_ms / 1000;
  const std::string entry = localizer.text(
      "cli-handoffs-entry",
      {{"age", localizer.elapsed(age)},
       {"from", handoff.from_agent},
       {"to", handoff.to_agent ? *handoff.to_agent : localizer.text("cli-handoffs-any-agent")}});
  std::string lines =
      fmt::format("  {}\n    id: {}\n", terminal_safe_line(entry), terminal_safe_line(handoff.id));
  if (handoff.cwd) lines += fmt::format("    cwd: {}\n", terminal_safe_line(*handoff.cwd));
  return lines;
}

int run(const HandoffsArgs& args, Invocation& invocation) {
  ServerClient server = client_for_checkout(invocation);
  const CommandScope scope = command_scope(invocation, server, args.workspace, args.project);
  if (args.expire_all) return expire(args, scope, server, invocation);

  const Localizer& localizer = invocation.localizer;
  const QueryPairs query = {{"workspace", scope.workspace},
                            {"project", scope.key},
                            {"limit", fmt::to_string(args.limit)}};
  const auto open = about_project(scope, invocation, [&] {
    return server.get_json<admin::OpenHandoffs>("/admin/handoffs", query).handoffs;
  });
  if (args.json) {
    invocation.print_json(record::to_json(open));
    return 0;
  }
  const fluent::Arguments where = {{"workspace", scope.workspace}, {"project", scope.project}};
  if (open.empty()) {
    invocation.say("cli-handoffs-none", where);
    return 0;
  }
  std::string report = terminal_safe_line(localizer.text("cli-handoffs-heading", where)) + "\n";
  for (const admin::OpenHandoff& handoff : open) report += lines_of(handoff, localizer);
  write_stdout(fmt::format("{}\n{}\n", report, localizer.text("cli-handoffs-hint")));
  return 0;
}

}  // namespace

Command handoffs_command() {
  return Command::of<HandoffsArgs>(
      "handoffs", run,
      {
          option<&HandoffsArgs::workspace>("workspace"),
          option<&HandoffsArgs::project>("project"),
          option<&HandoffsArgs::limit>("limit").between(1, 500),
          flag<&HandoffsArgs::json>("json"),
          flag<&HandoffsArgs::expire_all>("expire_all"),
          option<&HandoffsArgs::older_than_days>("older_than_days"),
          flag<&HandoffsArgs::confirm>("confirm"),
      });
}

}  // namespace orvane::cli

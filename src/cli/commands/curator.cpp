/*
 * Asks the server for a curator report on one project and shows the answer. The project's scope is
 * resolved first, because the request carries its workspace and key. The stage flag then decides
 * three things together: what the request asks for, which type the answer is read as, and which
 * show() prints it. A staged answer is told as text or as JSON, while a plain report ends in JSON
 * either way.
 */
#include "cli/commands/curator.h"

#include <algorithm>
#include <fmt/format.h>

#include "admin/curator.h"
#include "base/terminal.h"
#include "cli/commands/proposal_lines.h"
#include "cli/server/client.h"
#include "cli/server/command_scope.h"

namespace orvane::cli {
namespace {

struct CuratorArgs {
  bool dry_run = false;
  bool stage = false;
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  bool json = false;
};

using Staged = admin::StagedReport<knowledge::CuratorReport>;

// Writes the part meant for people. Its last line announces the machine-readable report, which
// run() prints right after it, so the two have to stay in this order.
void show(const knowledge::CuratorReport& report, const std::string& project,
          const Localizer& localizer) {
  std::string text = localizer.text("cli-curator-curator-dry-run-for-project",
                                    {{"value0", terminal_safe_line(project)}}) +
                     "\n";
  text += localizer.text("cli-auto-improve-report-summary",
                         {{"value0", terminal_safe_text(report.summary)}}) +
          "\n";
  text += finding_lines(report.findings, localizer);
  text += localizer.text("cli-auto-improve-report-machine-readable") + "\n";
  write_stdout(text);
}

void show(const Staged& staged) {
  std::string text =
      fmt::format("Staged curator report run {}\n", terminal_safe_line(staged.run_id));
  // Ids and paths are paired by position and the shorter list sets the end: three ids with two
  // paths give two lines, not a read past the end.
  for (std::size_t i = 0; i < std::min(staged.proposal_ids.size(), staged.sidecar_paths.size());
       ++i)
    text += fmt::format("  - {}: {}\n", terminal_safe_line(staged.proposal_ids[i]),
                        terminal_safe_line(staged.sidecar_paths[i]));
  write_stdout(text + skipped_lines(staged.skipped));
}

int run(const CuratorArgs& args, Invocation& invocation) {
  ServerClient server = client_for_checkout(invocation);
  const CommandScope scope = command_scope(invocation, server, args.workspace, args.project);
  // The two flags are opposites by construction: a run without stage asks for a dry run, and a
  // staged one never does.
  const admin::CuratorRequest request{.workspace = scope.workspace,
                                      .project = scope.key,
                                      .dry_run = !args.stage,
                                      .stage = args.stage};
  // The argument matters only for its type, which tells post_json what to read the answer as.
  const auto ask = [&]<class Answer>(Answer) {
    return about_project(scope, invocation,
                         [&] { return server.post_json<Answer>("/admin/curator", request); });
  };
  if (args.stage) {
    const auto staged = ask(Staged());
    if (args.json)
      invocation.print_json(record::to_json(staged));
    else
      show(staged);
    return 0;
  }
  const auto report = ask(knowledge::CuratorReport());
  // With json set the text is left out, and the report below is printed alone.
  if (!args.json) show(report, scope.project, invocation.localizer);
  invocation.print_json(record::to_json(report));
  return 0;
}

}  // namespace

Command curator_command() {
  using A = CuratorArgs;
  return Command::of<A>("curator", run,
                        {
                            flag<&A::dry_run>("dry_run").excludes({"stage"}),
                            flag<&A::stage>("stage"),
                            option<&A::workspace>("workspace"),
                            option<&A::project>("project"),
                            flag<&A::json>("json"),
                        });
}

}  // namespace orvane::cli

/*
 * Has the server embed pages, for one project, a whole workspace or everything, and reports the
 * counts. The request starts at its widest and is narrowed step by step as the options allow, then
 * sent once. Pages that failed make the command fail, though only after the full answer was
 * printed.
 */
#include "cli/commands/embed.h"

#include <fmt/format.h>

#include "admin/embed.h"
#include "cli/server/client.h"
#include "cli/server/command_scope.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

struct EmbedArgs {
  bool dry_run = false;
  bool force = false;
  bool global = false;
  std::optional<std::string> workspace;
  std::optional<std::string> project;
};

int run(const EmbedArgs& args, Invocation& invocation) {
  // Thousands of pages take a while.
  ServerClient server = client_for_checkout(invocation, 24h);
  // This is the request for global: an empty workspace together with all_projects. Without global,
  // the lines below replace both.
  admin::EmbedRequest request{.workspace = "", .reembed = args.force, .dry_run = args.dry_run, .all_projects = true};
  // Captures the request by reference, so it sends whatever has been filled in by the time it is
  // called.
  const auto ask = [&] { return server.post_json<admin::EmbedAnswer>("/admin/embed", request); };
  const admin::EmbedAnswer answer = [&] {
    if (args.global) return ask();
    const CommandScope scope = command_scope(invocation, server, args.workspace, args.project);
    request.workspace = scope.workspace;
    // Force without a named project covers the whole workspace. With a project named, or without
    // force, the request keeps to the one project of the scope.
    request.all_projects = args.force && !args.project;
    if (request.all_projects) return ask();
    request.project = scope.key;
    return about_project(scope, invocation, ask);
  }();
  if (args.dry_run) {
    invocation.say("cli-embed-dry-run",
                   {{"count", answer.would_embed}, {"skipped", answer.skipped}});
    return 0;
  }
  // Printed before the failure check, so the counts reach standard output even when the command
  // then throws.
  invocation.print_json(record::to_json(answer));
  if (answer.failed == 0) return 0;
  throw std::runtime_error(invocation.localizer.text(
      "cli-embed-failed",
      {{"failed", answer.failed}, {"embedded", answer.embedded}, {"skipped", answer.skipped}}));
}

}  // namespace

Command embed_command() {
  return Command::of<EmbedArgs>("embed", run,
                                {
                                    flag<&EmbedArgs::dry_run>("dry_run"),
                                    flag<&EmbedArgs::force>("force"),
                                    flag<&EmbedArgs::global>("global").excludes({"workspace", "project"}),
                                    option<&EmbedArgs::workspace>("workspace"),
                                    option<&EmbedArgs::project>("project"),
                                });
}

}  // namespace orvane::cli

/*
 * Sends the server one request to restore a page and prints the answer. run() first refuses blank
 * arguments, then finds the server for the checkout, and with that server the workspace and
 * project that the request names. The answer is printed as JSON or as translated lines, while
 * failures leave run() as exceptions.
 */
#include "cli/commands/restore_page.h"

#include "admin/restore_page.h"
#include "base/error.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/commands/write_page.h"
#include "cli/server/client.h"
#include "cli/server/command_scope.h"

namespace orvane::cli {
namespace {

struct RestorePageArgs {
  std::string path;
  std::optional<std::string> from;
  std::optional<std::string> page_id;
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  bool json = false;
};

int run(const RestorePageArgs& args, Invocation& invocation) {
  if (text::is_blank(args.path))
    throw std::runtime_error(invocation.localizer.text("cli-restore-page-blank-path"));
  refuse_blank(args.from, "--from");
  refuse_blank(args.page_id, "--page-id");
  ServerClient server = client_for_checkout(invocation);
  const CommandScope scope = command_scope(invocation, server, args.workspace, args.project);

  // An exception from the request passes through about_project() first and in_context() second, so
  // the project's handling sits closer to the error than the general context does.
  const auto answer = in_context(
      [&] { return invocation.localizer.text("cli-restore-page-context"); },
      [&] {
        const admin::RestorePageRequest request{scope.workspace, scope.key, args.path, args.from,
                                                args.page_id};
        return about_project(scope, invocation, [&] {
          return server.post_json<admin::RestorePageAnswer>("/admin/restore-page", request);
        });
      });
  // Returns before the translated lines, so the JSON isn't mixed with them.
  if (args.json) {
    invocation.print_json(record::to_json(answer));
    return 0;
  }
  invocation.say("cli-restore-page-restored", {{"path", answer.path},
                                               {"workspace", scope.workspace},
                                               {"project", scope.project},
                                               {"source", answer.restored_from},
                                               {"id", short_page_id(answer.page_id)}});
  // Either checkpoint can be absent from the answer. Its line is then left out, and the restore
  // still counts as done.
  if (answer.pre_checkpoint)
    invocation.say("cli-restore-page-before", {{"commit", *answer.pre_checkpoint}});
  if (answer.checkpoint) invocation.say("cli-restore-page-after", {{"commit", *answer.checkpoint}});
  return 0;
}

}  // namespace

Command restore_page_command() {
  return Command::of<RestorePageArgs>(
      "restore-page", run,
      {
          option<&RestorePageArgs::path>("path").required(),
          option<&RestorePageArgs::from>("from").or_else("page_id"),
          option<&RestorePageArgs::page_id>("page_id"),
          option<&RestorePageArgs::workspace>("workspace"),
          option<&RestorePageArgs::project>("project"),
          flag<&RestorePageArgs::json>("json"),
      });
}

}  // namespace orvane::cli

/*
 * Removes one wiki page through the server, or only tells which page that would be. The path is
 * trimmed and checked before a client is made, so a malformed one fails without a request. The
 * scope is then resolved from the path as well as from the options, and the same values go into
 * the request and the messages.
 */
#include "cli/commands/delete_page.h"

#include "admin/delete_page.h"
#include "base/error.h"
#include "base/text.h"
#include "cli/server/client.h"
#include "cli/server/command_scope.h"
#include "core/page_path.h"

namespace orvane::cli {
namespace {

struct DeletePageArgs {
  std::string path;
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  bool dry_run = false;
};

int run(const DeletePageArgs& args, Invocation& invocation) {
  if (text::is_blank(args.path))
    throw std::runtime_error(invocation.localizer.text("cli-delete-page-blank-path"));
  // From here on only the trimmed path is used: " notes/a.md " is checked, sent and shown as
  // "notes/a.md".
  const std::string path(text::trim(args.path));
  if (const auto fault = page_path::form_fault(path)) throw std::runtime_error(*fault);
  ServerClient server = client_for_checkout(invocation);
  const CommandScope scope =
      page_scope(invocation, server, args.workspace, args.project, path);
  const fluent::Arguments where = {
      {"path", path}, {"workspace", scope.workspace}, {"project", scope.project}};
  // A dry run ends here, after the scope is known but before the delete request is built.
  if (args.dry_run) {
    invocation.say("cli-delete-page-would-delete", where);
    return 0;
  }

  const auto answer = in_context(
      [&] { return invocation.localizer.text("cli-delete-page-context"); },
      [&] {
        const admin::DeletePageRequest request{scope.workspace, scope.key, path};
        return about_project(scope, invocation, [&] {
          return server.post_json<admin::DeletePageAnswer>("/admin/delete-page", request);
        });
      });
  // A page that the server did not delete is reported with a message of its own but is no failure:
  // the exit code is 0 both times.
  invocation.say(answer.deleted ? "cli-delete-page-deleted" : "cli-delete-page-nothing", where);
  return 0;
}

}  // namespace

Command delete_page_command() {
  return Command::of<DeletePageArgs>("delete-page", run,
                                     {
                                         option<&DeletePageArgs::path>("path").required(),
                                         option<&DeletePageArgs::workspace>("workspace"),
                                         option<&DeletePageArgs::project>("project"),
                                         flag<&DeletePageArgs::dry_run>("dry_run"),
                                     });
}

}  // namespace orvane::cli

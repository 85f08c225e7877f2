#include "cli/commands/write_page.h"

#include <algorithm>

#include "admin/write_page.h"
#include "base/error.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/server/client.h"
#include "cli/server/command_scope.h"

namespace orvane::cli {
namespace {

struct WritePageArgs {
  std::string path;
  std::string body;
  std::optional<std::string> title;
  std::optional<std::string> kind;
  std::vector<std::string> tags;
  std::string tier = "semantic";
  bool pinned = false;
  std::vector<std::string> applies_to;
  std::optional<std::string> enforced_by;
  std::optional<std::string> workspace;
  std::optional<std::string> project;
};

std::string body_of(const WritePageArgs& args, const Localizer& localizer) {
  const bool is_typed = args.body != "-";
  std::string body = is_typed ? args.body : read_stdin();
  // The program in front of the pipe has failed.
  if (!is_typed && body.empty())
    throw std::runtime_error(localizer.text("cli-write-page-body-missing"));
  if (!text::is_valid_utf8(body))
    throw std::runtime_error(
        localizer.text(is_typed ? "cli-write-page-typed-not-utf8" : "cli-write-page-body-not-utf8"));
  return body;
}

int run(const WritePageArgs& args, Invocation& invocation) {
  const Localizer& localizer = invocation.localizer;
  if (text::is_blank(args.path))
    throw std::runtime_error(localizer.text("cli-write-page-blank-path"));
  admin::WritePageRequest request;
  request.path = args.path;
  request.body = body_of(args, localizer);
  request.title = args.title;
  request.kind = args.kind;
  request.tags = args.tags;
  request.tier = args.tier;
  request.pinned = args.pinned;
  request.applies_to = args.applies_to;
  request.enforced_by = args.enforced_by;
  ServerClient server = client_for_checkout(invocation);
  const CommandScope scope =
      page_scope(invocation, server, args.workspace, args.project, args.path);
  request.workspace = scope.workspace;
  request.project = scope.key;
  if (scope.is_new) request.directory = scope.directory;

  const auto written = in_context(
      [&] { return localizer.text("cli-write-page-context"); },
      [&] { return server.post_json<admin::WritePageAnswer>("/admin/write-page", request); });
  if (written.manifest_warning)
    invocation.note("cli-server-warning", {{"warning", *written.manifest_warning}});
  invocation.say("cli-write-page-wrote", {{"path", written.path},
                                          {"id", short_page_id(written.page_id)},
                                          {"workspace", scope.workspace},
                                          {"project", scope.project}});
  return 0;
}

}  // namespace

std::string short_page_id(std::string_view id) {
  return std::string(id.substr(id.size() - std::min<std::size_t>(id.size(), 8)));
}

Command write_page_command() {
  return Command::of<WritePageArgs>(
      "write-page", run,
      {
          option<&WritePageArgs::path>("path").shown_alias("--p").required(),
          option<&WritePageArgs::body>("body").shown_alias("--b").required(),
          option<&WritePageArgs::title>("title"),
          option<&WritePageArgs::kind>("kind"),
          option<&WritePageArgs::tags>("tag").shortly('t'),
          option<&WritePageArgs::tier>("tier"),
          flag<&WritePageArgs::pinned>("pinned"),
          option<&WritePageArgs::applies_to>("applies_to"),
          option<&WritePageArgs::enforced_by>("enforced_by"),
          option<&WritePageArgs::workspace>("workspace"),
          option<&WritePageArgs::project>("project"),
      });
}

}  // namespace orvane::cli

/*
 * Downloads a project's OKF bundle from the server into a file and tells its size. The transfer,
 * including the backup limits on what may arrive, is left to download(), and the success messages
 * follow only once it has returned.
 */
#include "cli/commands/export_okf.h"

#include "base/error.h"
#include "base/log.h"
#include "cli/server/download.h"
#include "wiki/backup.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

constexpr log::Target log_export{"orvane_cli::commands::export_okf"};

struct ExportOkfArgs {
  // A fixed default: unlike commands that resolve a scope, this one sends workspace and project
  // just as they were given.
  std::string workspace = "default";
  std::string project;
  std::filesystem::path to;
};

int run(const ExportOkfArgs& args, Invocation& invocation) {
  // Takes the configured server rather than one chosen for the checkout, and allows a day for a
  // large bundle.
  ServerClient server(configured_server(invocation), invocation.localizer, 24h);
  const std::uint64_t size = in_context(
      invocation.localizer.text("cli-export-okf-requesting-okf-bundle-from-server"), [&] {
        // The empty callback is there because download() hands over archive members and this
        // command has no use for them.
        return download(server, "/admin/export-okf",
                        {{"workspace", args.workspace}, {"project", args.project}}, args.to,
                        backup::limits, invocation, "cli-export-okf-change",
                        [](const archive::Member&) {});
      });
  log_export.info("OKF bundle exported", {{"dest", display_path(args.to)}, {"bytes", size}});
  invocation.say("cli-export-okf-exported-okf-bundle-to-size-bytes",
                 {{"value0", display_path(args.to)}, {"value1", std::to_string(size)}});
  return 0;
}

}  // namespace

Command export_okf_command() {
  using Args = ExportOkfArgs;
  return Command::of<Args>(
      "export-okf", run,
      {option<&Args::workspace>("workspace"), option<&Args::project>("project").required(),
       option<&Args::to>("to").shortly('o').required()});
}

}  // namespace orvane::cli

#include "cli/commands/backfill_session_summaries.h"

#include "admin/backfill_summaries.h"
#include "cli/server/client.h"
#include "cli/server/command_scope.h"

namespace orvane::cli {
namespace {

using Args = admin::BackfillSummariesRequest;

int run(const Args& args, Invocation& invocation) {
  refuse_blank(args.workspace, "--workspace");
  refuse_blank(args.project, "--project");
  ServerClient server = client_for_checkout(invocation);
  const auto report =
      server.post_json<admin::BackfillSummariesAnswer>("/admin/sessions/backfill-summaries", args);
  write_stdout(json::write(record::to_json(report)) + "\n");
  return 0;
}

}  // namespace

Command backfill_session_summaries_command() {
  return Command::of<Args>(
      "backfill-session-summaries", run,
      {
          option<&Args::ended_before_days>("ended_before_days").at_least(1).required(),
          option<&Args::limit>("limit").between(1, 2000),
          option<&Args::after>("after"),
          option<&Args::workspace>("workspace").only_with("project"),
          option<&Args::project>("project").only_with("workspace"),
          flag<&Args::confirm>("confirm"),
      });
}

}  // namespace orvane::cli

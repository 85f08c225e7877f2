/*
 * Sends one request that either previews or carries out the deletion of ledger versions, then
 * words the report to match. Without `--confirm` the request is a dry run, and if there is
 * something to delete the output ends with the command that would do it. With it, the output ends
 * with the sizes before and after compaction, or with a message about free pages when nothing was
 * compacted.
 */
#include "cli/commands/reclaim_ledger_versions.h"

#include "admin/reclaim_ledger_versions.h"
#include "base/byte_size.h"
#include "cli/server/client.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

struct ReclaimLedgerVersionsArgs {
  bool confirm = false;
  bool drop_latest = false;
  bool compact = false;
};

int run(const ReclaimLedgerVersionsArgs& args, Invocation& invocation) {
  // The client gets 24 hours, since deletion and compaction both happen within this one request.
  ServerClient server = client_for_installation(invocation, 24h);
  // The request is filled by position; its second field is the negation of `confirm`, so the two
  // never agree.
  const auto report = server.post_json<admin::ReclaimLedgerVersionsReport>(
      "/admin/reclaim-ledger-versions",
      admin::ReclaimLedgerVersionsRequest{args.confirm, !args.confirm, args.drop_latest,
                                          args.compact});
  // Serves preview and deletion alike, and returns before any compaction result would be printed.
  if (report.pages_deleted == 0) {
    invocation.say("cli-reclaim-ledger-versions-nothing");
    return 0;
  }
  const std::string_view outcome = args.confirm ? "deleted" : "would-delete";
  invocation.say(fmt::format("cli-reclaim-ledger-versions-{}", outcome),
                 {{"versions", report.pages_deleted},
                  {"latest", report.latest_deleted},
                  {"paths", report.ledger_paths},
                  {"size", byte_size_text(report.bytes_deleted)}});
  // A preview with both other flags suggests `orvane reclaim-ledger-versions --confirm
  // --drop-latest --compact`. The two branches after this one run only for a confirmed deletion.
  if (!args.confirm)
    invocation.say("cli-reclaim-ledger-versions-apply",
                   {{"command", fmt::format("orvane reclaim-ledger-versions --confirm{}{}",
                                            args.drop_latest ? " --drop-latest" : "",
                                            args.compact ? " --compact" : "")}});
  else if (report.compacted)
    invocation.say("cli-compact-done", {{"before", byte_size_text(report.bytes_before)},
                                        {"after", byte_size_text(report.bytes_after)},
                                        {"reclaimed", byte_size_text(report.bytes_reclaimed)}});
  else
    invocation.say("cli-reclaim-ledger-versions-free-pages");
  return 0;
}

}  // namespace

Command reclaim_ledger_versions_command() {
  using A = ReclaimLedgerVersionsArgs;
  return Command::of<A>("reclaim-ledger-versions", run,
                        {
                            flag<&A::confirm>("confirm"),
                            flag<&A::drop_latest>("drop_latest"),
                            flag<&A::compact>("compact"),
                        });
}

}  // namespace orvane::cli

#include "cli/commands/backup.h"

#include "base/byte_size.h"
#include "base/error.h"
#include "base/log.h"
#include "cli/server/download.h"
#include "wiki/backup.h"
#include "wiki/files.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

constexpr log::Target log_backup{"orvane_cli::commands::backup"};

struct BackupArgs {
  std::filesystem::path to;
};

int run(const BackupArgs& args, Invocation& invocation) {
  ServerClient server = client_for_installation(invocation, 24h);
  std::int64_t pages = 0;
  std::uint64_t database = 0;
  bool has_config = false;
  const auto count = [&](const archive::Member& member) {
    pages += member.name.ends_with(".md") && !member.name.ends_with("/_meta.md") && !wiki::has_log_name(member.name);
    if (member.name == "db/memory.sqlite") database = member.size;
    has_config |= member.name == "config.toml";
  };
  const std::uint64_t size =
      in_context(invocation.localizer.text("cli-backup-requesting-backup-from-server"), [&] {
        return download(server, "/admin/backup", {}, args.to, backup::limits, invocation,
                        "cli-backup-left-out", count);
      });
  log_backup.info("backup written", {{"path", display_path(args.to)}, {"bytes", size}});
  invocation.say("cli-backup-wrote-backup-to",
                 {{"value0", display_path(args.to)}, {"value1", byte_size_text(size)}});
  invocation.note("cli-backup-holds", {{"pages", pages}, {"database", byte_size_text(database)}});
  invocation.note(has_config ? "cli-backup-has-config" : "cli-backup-lacks-config");
  return 0;
}

}  // namespace

Command backup_command() {
  return Command::of<BackupArgs>("backup", run,
                                 {option<&BackupArgs::to>("to").shortly('o').required()});
}

}  // namespace orvane::cli

#include "cli/commands/reset.h"

#include <algorithm>

#include "base/error.h"
#include "base/log.h"
#include "cli/commands/memory_lock.h"
#include "cli/hook/spool.h"
#include "cli/settings/config.h"
#include "cli/workstreams/journal.h"
#include "core/data_directory.h"
#include "wiki/restoring.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using data_directory::Content;

constexpr log::Target log_reset{"orvane_cli::commands::reset"};

struct ResetArgs {
  bool confirm = false;
};

// Events that wait for this server would bring back what was wiped. Those for servers on other
// machines are theirs.
std::vector<fs::path> waiting_events(const fs::path& data_dir) {
  std::vector<fs::path> queues;
  if (!fs::exists(spool::directory(data_dir))) return queues;
  spool::sort_into_queues(data_dir);
  for (const fs::path& queue : spool::queues(data_dir)) {
    const std::vector<fs::path> events = spool::list(queue);
    const auto first = events.empty() ? std::nullopt : spool::read(events.front());
    if (first && is_this_machine(first->server())) queues.push_back(queue);
  }
  return queues;
}

int run(const ResetArgs& args, Invocation& invocation) {
  const fs::path& data_dir = invocation.config.data_dir;
  const FileLock lock = lock_memory(invocation, "reset");
  backup::finish_restoring(data_dir);
  std::vector<fs::path> targets = data_directory::find(data_dir, {Content::memory});
  for (fs::path& queue : waiting_events(data_dir)) targets.push_back(std::move(queue));
  if (!args.confirm) {
    for (const fs::path& path : targets)
      invocation.say("cli-reset-would-remove", {{"value0", display_path(path)}});
    invocation.say("cli-reset-dry-run-pass-confirm-to-wipe");
    return 0;
  }
  // An empty database takes it over: nothing of it comes back, should the rest fail.
  fs::remove(data_dir / data_directory::kept_tables);
  // Then the database: the next start has what is left in the wiki, and no pages without files.
  std::ranges::stable_partition(
      targets, [](const fs::path& path) { return path.filename() == data_directory::database; });
  for (const fs::path& path : targets) {
    in_context([&] { return "removing " + display_path(path); },
               [&] { data_directory::wipe(path); });
    log_reset.info("reset", {{"path", display_path(path)}});
  }
  for (RunFolder& run : RunFolder::left_behind(data_dir))
    if (is_this_machine(run.entry().server)) run.remove();
  for (const fs::path& path :
       data_directory::find(data_dir, {Content::bearings, Content::unfinished}))
    fs::remove_all(path);
  log_reset.info("reset complete");
  invocation.note("cli-reset-done", {{"path", display_path(data_dir)}});
  return 0;
}

}  // namespace

Command reset_command() {
  return Command::of<ResetArgs>("reset", run, {flag<&ResetArgs::confirm>("confirm")});
}

}  // namespace orvane::cli

/*
 * Tries to lock servers out of the data directory and hands the lock to the caller, whose holding
 * it keeps them out. If that fails it throws, adding the stop command where stop_command returns
 * one.
 */
#include "cli/commands/memory_lock.h"

#include "cli/doctor/servers.h"
#include "cli/line/error_report.h"
#include "cli/server/serve_lock.h"

namespace orvane::cli {

FileLock lock_memory(const Invocation& invocation, std::string_view command) {
  if (auto lock = lock_out_servers(invocation.config.data_dir)) return *std::move(lock);
  const std::string stop = stop_command(invocation);
  throw FinishedReport(invocation.localizer.text(
      stop.empty() ? "cli-memory-in-use" : "cli-memory-in-use-stop",
      {{"command", command}, {"path", display_path(invocation.config.data_dir)}, {"stop", stop}}));
}

}  // namespace orvane::cli

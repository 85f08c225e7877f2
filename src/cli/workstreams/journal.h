// The runs of `orvane run` whose work is not on the server yet: those that last, and those that were cut off. A folder
// for each in the data directory is made before the agent starts and goes when the server has all, so that neither an
// outage nor a kill loses a conversation. One that was started by hand gets its folder when its end can't be told.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/file_lock.h"
#include "base/record.h"
#include "base/time.h"
#include "cli/line/invocation.h"
#include "core/agent_kind.h"

namespace orvane::cli {

struct RunEntry {
  std::string server;             // its URL, with the base path
  std::optional<Uuid> run_id{};   // on the server; nothing where that was away
  std::optional<std::string> workstream{};  // that its user named, or the server
  AgentKind agent = AgentKind::other;
  std::string directory;
  std::string store;  // in which the agent keeps its sessions
  std::string place;  // what tells its project
  Micros started_at = 0;
  // Of the session that the agent went on with.
  std::optional<std::string> session{};
  std::optional<std::string> source_cursor{};
  std::optional<std::int32_t> exit_code{};
  bool was_refused = false;  // by the server: somebody has to look after that
  bool is_attached = false;  // without a launcher: see store/sessions/attached_runs.h

  static const record::Table& table();
};

// Held by this process. Its folder stays when this ends, unless it is removed.
class RunFolder {
 public:
  static RunFolder create(const std::filesystem::path& data_dir, const RunEntry& entry);
  // Those that neither a launcher nor its agent holds any more, the oldest first. After a month nobody waits for them, and the agent has its
  // own record still.
  static std::vector<RunFolder> left_behind(const std::filesystem::path& data_dir);

  // Takes over what ended runs in this directory have left in the data directory of a sandbox. Their agent may have written
  // anything there: only conversations of this checkout are read for it. `place` tells its project.
  static void take_over(const std::filesystem::path& sandbox, const std::string& directory, const std::string& place,
                        const Invocation& invocation);

  const RunEntry& entry() const { return entry_; }
  void write(const RunEntry& entry);
  std::filesystem::path sessions() const { return folder_ / "sessions"; }
  // For what only its agent needs, and nobody keeps for longer than that runs.
  std::filesystem::path context() const { return folder_ / "context"; }
  void remove();

 private:
  RunFolder(std::filesystem::path folder, FileLock lock) : folder_(std::move(folder)), lock_(std::move(lock)) {}

  std::filesystem::path folder_;
  FileLock lock_;
  RunEntry entry_;
};

}  // namespace orvane::cli

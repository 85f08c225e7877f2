// Where agents were started from this machine. The server knows that, too, but not on which machine it was, and it may be
// away.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "cli/server/client.h"

namespace orvane::cli {

class KnownCheckouts {
 public:
  // Those whose work is on this server.
  KnownCheckouts(const std::filesystem::path& data_dir, const ServerTarget& server);

  // Never throws: an agent starts all the same.
  void add(const std::filesystem::path& directory) const;
  void forget(const std::filesystem::path& directory) const;
  bool has(const std::filesystem::path& directory) const;
  // How the server has known a directory that lay elsewhere when somebody last worked there. Nothing for all others.
  std::optional<std::string> former_tree(const std::filesystem::path& directory) const;
  // That are still there, the latest first.
  std::vector<std::filesystem::path> list() const;

 private:
  std::vector<std::filesystem::path> notes() const;
  std::optional<std::filesystem::path> former_note(const std::filesystem::path& directory) const;
  std::filesystem::path note_on(const std::filesystem::path& directory) const;

  const std::filesystem::path folder_;
  const std::string server_;
};

}  // namespace orvane::cli

// Where agents were started from this machine. The server knows that, too, but not on which machine it was, and it may be
// away.
#pragma once

#include <filesystem>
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
  // That are still there, the latest first.
  std::vector<std::filesystem::path> list() const;

 private:
  std::filesystem::path note_on(const std::filesystem::path& directory) const;

  const std::filesystem::path notes_;
  const std::string server_;
};

}  // namespace orvane::cli

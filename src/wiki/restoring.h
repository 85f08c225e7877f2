// Brings a backup back (wiki/backup.h):
//
//   backup::Restoring restoring(data_dir);
//   restoring.unpack(archive, backup::Origin::backup);
//   ... looks at Store(restoring.data_dir()) and changes what should not come back ...
//   restoring.put_in_place(with_config);
//
// Until the last step nothing changes that a server would read, and a kill in the midst of that one
// is made good by `finish_restoring`. Whoever does any of it keeps servers out meanwhile.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/content_swap.h"

namespace orvane::backup {

enum class Origin {
  backup,
  whole_directory,  // a packed data directory, of which most is not brought back
};

class Restoring {
 public:
  explicit Restoring(const std::filesystem::path& data_dir);
  // Removes what did not get in place.
  ~Restoring();
  Restoring(const Restoring&) = delete;
  Restoring& operator=(const Restoring&) = delete;

  struct Unpacked {
    std::uint64_t skipped = 0;  // what is no memory
    // Of the history: what git could run or follow. Its settings are made anew.
    std::vector<std::string> left_out{};
  };
  // `look` is told how many files there are so far. Throws archive::Error for what no backup holds.
  Unpacked unpack(const std::filesystem::path& archive, Origin origin,
                  const std::function<void(std::uint64_t files)>& look);

  // The unpacked memory, laid out like a data directory.
  std::filesystem::path data_dir() const { return data_dir_; }
  const std::optional<std::string>& config() const { return config_; }

  // The former memory is gone when this returns, and back in its place when it throws. config.toml
  // is replaced on request.
  void put_in_place(bool with_config);

 private:
  const std::filesystem::path target_;
  files::ContentSwap wiki_;
  files::ContentSwap database_;
  std::filesystem::path data_dir_;
  std::optional<std::string> config_;
};

// For whoever is about to use the memory: ends what a killed restore has begun, and clears away what a killed backup
// has left. Returns whether the memory is another one since.
bool finish_restoring(const std::filesystem::path& data_dir);

}  // namespace orvane::backup

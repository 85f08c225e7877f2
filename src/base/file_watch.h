// Tells which files change below a directory, whoever changes them.
#pragma once

#include <chrono>
#include <filesystem>
#include <stop_token>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace orvane::files {

class Watch {
 public:
  struct Change {
    // Relative to the root, with "/". Of a file, or of a directory: then anything below it may have
    // changed. An empty path means that changes were missed anywhere.
    std::string path;
    std::string moved_from{};  // the path until now, if it had one below the root
    bool is_gone = false;      // there is nothing at the path any more
  };

  // Directories called `ignored` are left out, with all that is below them. Where the system does
  // not let us watch, that is logged: changes there are never told.
  Watch(std::filesystem::path root, std::string ignored);
  ~Watch();
  Watch(const Watch&) = delete;
  Watch& operator=(const Watch&) = delete;

  // Returns as soon as something changed; with nothing at `deadline`, or when asked to stop. One
  // change may come several times.
  std::vector<Change> wait(std::chrono::steady_clock::time_point deadline,
                           const std::stop_token& stop);

  // Watches what was missed: after changes were lost, while the system allowed no more watches, or
  // when the root was not there. Does nothing most of the time; call it before you look for changes
  // yourself.
  void repair();

 private:
  void open();
  void add(const std::string& directory);
  void forget(const std::string& directory);
  std::vector<Change> read_changes();

  const std::filesystem::path root_;
  const std::string ignored_;
  int notifications_ = -1;
  int wake_up_;
  std::unordered_map<int, std::string> directories_;  // by the number that notifications name
  bool is_incomplete_ = false;
  bool has_told_limit_ = false;
};

}  // namespace orvane::files

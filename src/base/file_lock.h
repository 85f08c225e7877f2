// A lock on a whole file that only one process can hold. The system takes it back when the process
// ends, however it ends; children do not inherit it.
#pragma once

#include <chrono>
#include <filesystem>
#include <optional>
#include <utility>

namespace orvane {

class FileLock {
 public:
  // Creates the file when it is missing. Nothing when another process holds the lock; throws
  // std::system_error when the file can't be opened or its system knows no locks.
  static std::optional<FileLock> try_lock(const std::filesystem::path& path);
  // The same, but waits for the lock until `end`: its holder may have been stopped for good.
  static std::optional<FileLock> lock_before(std::chrono::steady_clock::time_point end,
                                             const std::filesystem::path& path);

  FileLock(FileLock&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
  FileLock& operator=(FileLock&& other) noexcept { std::swap(descriptor_, other.descriptor_); return *this; }
  ~FileLock();

 private:
  explicit FileLock(int descriptor) : descriptor_(descriptor) {}
  int descriptor_;
};

}  // namespace orvane

// Who delivers the events of a queue just now. Turns only save double work, since the server knows an event
// that comes twice. So nobody waits for ever: a holder that has been stopped (by Ctrl-Z, a debugger, a frozen
// container) loses its turn, and so does a lock file that another user has left behind.
#pragma once

#include <chrono>
#include <filesystem>
#include <optional>

#include "base/file_lock.h"

namespace orvane::cli {

class DeliveryTurn {
 public:
  // Nothing when another process has it, and still had it after `patience`.
  static std::optional<DeliveryTurn> take(const std::filesystem::path& queue, std::chrono::milliseconds patience);

  // To be told before each step that may last: whoever is not heard of again by then has been stopped.
  void extend(std::chrono::milliseconds time) const;

 private:
  DeliveryTurn(std::filesystem::path file, FileLock lock) : file_(std::move(file)), lock_(std::move(lock)) {}

  std::filesystem::path file_;  // its time tells by when the holder will have gone on
  FileLock lock_;
};

// Whether somebody has had the turn within `time`.
bool was_delivered_lately(const std::filesystem::path& queue, std::chrono::seconds time);

}  // namespace orvane::cli

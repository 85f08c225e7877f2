#include "base/pause.h"

#include <condition_variable>
#include <mutex>

namespace orvane {

bool pause_for(std::chrono::milliseconds time, const std::stop_token& stop) {
  std::mutex nobody;
  std::unique_lock lock(nobody);
  std::condition_variable_any().wait_for(lock, stop, time, [] { return false; });
  return !stop.stop_requested();
}

}  // namespace orvane

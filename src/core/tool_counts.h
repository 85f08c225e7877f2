// How agents have used the tools since the server started: for operators.
#pragma once

#include <chrono>
#include <cstdint>
#include <mutex>

#include "core/latency_histogram.h"

namespace orvane {

struct ToolReport {
  std::uint64_t reads = 0;
  std::uint64_t writes = 0;
  LatencyHistogram queries;  // of memory_query alone
};

// Any number of threads may use it.
class ToolCounts {
 public:
  void add_call(bool is_read) {
    const std::lock_guard lock(lock_);
    ++(is_read ? report_.reads : report_.writes);
  }
  void add_query(std::chrono::microseconds time) {
    const std::lock_guard lock(lock_);
    report_.queries.add(time);
  }
  ToolReport report() const {
    const std::lock_guard lock(lock_);
    return report_;
  }

 private:
  mutable std::mutex lock_;
  ToolReport report_;
};

}  // namespace orvane

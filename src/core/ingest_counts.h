// How the events that agents report have fared since the server started: for operators, who wonder why
// something is not remembered.
#pragma once

#include <cstdint>
#include <mutex>
#include <optional>

#include "base/record.h"

namespace orvane {

struct IngestReport {
  std::uint64_t accepted = 0;  // to be stored; what became of them stands below
  std::uint64_t dropped_unauthorized = 0;
  std::uint64_t stored = 0;
  std::uint64_t replayed = 0;
  std::uint64_t resumed = 0;
  std::uint64_t ignored_end = 0;
  std::uint64_t dropped_collision = 0;
  std::uint64_t dropped_invalid = 0;
  std::uint64_t failed = 0;
  std::uint64_t dropped_by_policy = 0;
  std::uint64_t shed_saturated = 0;  // to come again, as are those below
  std::uint64_t shed_rate_limited = 0;
  std::optional<std::uint64_t> last_persisted_ms{};

  static const record::Table& table();
};

// Any number of threads may use it.
class IngestCounts {
 public:
  void add(std::uint64_t IngestReport::*count);
  IngestReport report() const;

 private:
  mutable std::mutex lock_;
  IngestReport report_;
};

}  // namespace orvane

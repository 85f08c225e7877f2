// How the events that agents report have fared since the server started: for operators, who wonder why
// something is not remembered.
#pragma once

#include <cstdint>
#include <mutex>
#include <optional>

#include "base/record.h"
#include "core/latency_histogram.h"

namespace orvane {

struct IngestReport {
  std::uint64_t accepted = 0;  // to be stored; what became of them stands below
  std::uint64_t dropped_by_policy = 0;
  std::uint64_t dropped_unauthorized = 0;
  std::uint64_t dropped_invalid = 0;
  std::uint64_t shed_saturated = 0;  // to come again, as are those below
  std::uint64_t shed_rate_limited = 0;

  std::uint64_t stored = 0;
  std::uint64_t replayed = 0;
  std::uint64_t resumed = 0;
  std::uint64_t ignored_end = 0;
  std::uint64_t dropped_collision = 0;
  std::uint64_t failed = 0;
  std::optional<std::uint64_t> last_persisted_ms{};
  std::optional<std::uint64_t> last_failed_ms{};

  // Hooks send again what could not be stored. Once others were stored for a while, it has arrived.
  bool is_failing() const;

  // Of the stored calls of file tools: whether their file is known, or why not. All but the first
  // two are counted where `[ingest] index_file_paths` is on.
  std::uint64_t file_path_invalid_claim = 0;  // the hook said something else than the call shows
  std::uint64_t file_path_metadata_only = 0;  // the checkout's rules hold it back
  std::uint64_t file_path_no_file = 0;
  std::uint64_t file_path_multi_file = 0;
  std::uint64_t file_path_field_absent = 0;
  std::uint64_t file_path_unknown_version = 0;
  std::uint64_t file_path_skipped_outside_checkout = 0;
  std::uint64_t file_path_skipped_no_checkout = 0;
  std::uint64_t file_path_skipped_refused = 0;
  std::uint64_t file_path_skipped_other = 0;
  std::uint64_t file_path_server_rejected = 0;
  std::uint64_t file_path_indexed = 0;
  std::uint64_t started_ms = 0;  // when the server did

  static const record::Table& table();
};

// Any number of threads may use it.
class IngestCounts {
 public:
  IngestCounts();

  void add(std::uint64_t IngestReport::*count);
  IngestReport report() const;

  // How long the senders of single events waited for their answer.
  void add_answer(std::chrono::microseconds time);
  LatencyHistogram answers() const;

 private:
  mutable std::mutex lock_;
  IngestReport report_;
  LatencyHistogram answers_;
};

}  // namespace orvane

// GET and POST /admin/compact
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>

#include "admin/operation.h"
#include "base/http_response.h"
#include "base/workers.h"

namespace orvane::admin {

struct CompactRequest {
  bool confirm = false;
  bool background = false;  // answers at once; GET tells how it goes

  static const record::Table& table();
};

struct CompactReport {
  std::uint64_t bytes_before = 0;
  std::uint64_t bytes_after = 0;
  std::uint64_t bytes_reclaimed = 0;

  static const record::Table& table();
};

// The one that runs, or else the last one since the server began.
struct CompactJob {
  std::optional<std::string> job_id;
  std::string state = "idle";  // "running", "succeeded", "failed"
  std::optional<std::string> started_at;
  std::optional<std::string> finished_at;
  std::optional<std::uint64_t> elapsed_ms;
  std::optional<std::uint64_t> database_bytes_at_start;
  std::optional<std::uint64_t> reclaimable_bytes_at_start;
  std::optional<std::uint64_t> previous_duration_ms;  // of the last that succeeded
  std::optional<CompactReport> report;
  std::optional<std::string> error;

  static const record::Table& table();
};

// Compacts the database, once at a time. Whoever asked for it may hang up: it goes on.
class Compaction {
 public:
  explicit Compaction(Store& store) : store_(store) {}

  CompactJob job() const;
  // Nothing while another one runs.
  std::optional<CompactJob> start(std::uint64_t database_bytes, std::uint64_t reclaimable_bytes);
  CompactJob wait(const std::string& job_id);

 private:
  using Clock = std::chrono::steady_clock;
  void run();

  Store& store_;
  mutable std::mutex lock_;  // never held while the database is compacted
  std::condition_variable ended_;
  CompactJob job_;
  Clock::time_point started_;
  std::uint64_t count_ = 0;
  Workers worker_{"orvane-compact", 1};  // uses all of the above
};

http::Response compact(const CompactRequest& request, const Context& context);
CompactJob compact_job(const Context& context);

}  // namespace orvane::admin

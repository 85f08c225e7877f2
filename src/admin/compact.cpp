/*
 * Compacts the database as a job on a worker thread, one at a time, and lets requests follow it. A
 * request must confirm, then the free disk space is checked, and only then is the job started. The
 * job's record is shared between request threads and the worker under one mutex, and a condition
 * variable tells waiting requests that it has ended. A background request gets the started job at
 * once; another waits for the report. The job doesn't depend on the request that began it.
 */
#include "admin/compact.h"

#include "base/byte_size.h"
#include "base/error.h"
#include "store/space.h"
#include "store/statistics.h"

namespace orvane::admin {

const record::Table& CompactRequest::table() {
  using R = CompactRequest;
  static const auto table =
      record::Table::of<R>("CompactRequest", {
                                                 record::defaulted<&R::confirm>("confirm"),
                                                 record::defaulted<&R::background>("background"),
                                             });
  return table;
}

const record::Table& CompactReport::table() {
  using R = CompactReport;
  static const auto table = record::Table::of<R>(
      "CompactReport", {
                           record::required<&R::bytes_before>("bytes_before"),
                           record::required<&R::bytes_after>("bytes_after"),
                           record::required<&R::bytes_reclaimed>("bytes_reclaimed"),
                       });
  return table;
}

const record::Table& CompactJob::table() {
  using J = CompactJob;
  static const auto table = record::Table::of<J>(
      "CompactJobSnapshot",
      {
          record::optional<&J::job_id>("job_id"),
          record::required<&J::state>("state"),
          record::optional<&J::started_at>("started_at"),
          record::optional<&J::finished_at>("finished_at"),
          record::optional<&J::elapsed_ms>("elapsed_ms"),
          record::optional<&J::database_bytes_at_start>("database_bytes_at_start"),
          record::optional<&J::reclaimable_bytes_at_start>("reclaimable_bytes_at_start"),
          record::optional<&J::previous_duration_ms>("previous_duration_ms"),
          record::optional<&J::report>("report"),
          record::optional<&J::error>("error"),
      });
  return table;
}

// --- The job -------------------------------------------------------------------------------------

namespace {

// Uses the steady clock, so a change of the system time can't make a duration negative.
std::uint64_t milliseconds_since(std::chrono::steady_clock::time_point start) {
  const auto elapsed = std::chrono::steady_clock::now() - start;
  return static_cast<std::uint64_t>(
      std::chrono::duration_cast<std::chrono::milliseconds>(elapsed).count());
}

}  // namespace

// Hands out a copy made under the lock, so the caller can read it while the worker goes on.
CompactJob Compaction::job() const {
  const std::lock_guard guard(lock_);
  CompactJob job = job_;
  // The stored value is 0 until the job ends, so the time of a running job is worked out at each
  // call. Once it has ended, the final figure stays as it is.
  if (job.state == "running") job.elapsed_ms = milliseconds_since(started_);
  return job;
}

// Checks and claims the job under one lock, so of two requests at the same moment just one gets a
// job and the other gets nothing.
std::optional<CompactJob> Compaction::start(std::uint64_t database_bytes,
                                            std::uint64_t reclaimable_bytes) {
  const std::lock_guard guard(lock_);
  if (job_.state == "running") return std::nullopt;
  // The new record is complete before it replaces the old one, so previous_duration_ms can still
  // be read from job_. Fields not named here, such as report and error, fall back to empty and
  // don't carry over from the last job.
  job_ = {.job_id = fmt::format("compact-{}", ++count_),
          .state = "running",
          .started_at = rfc3339(now_micros()),
          .elapsed_ms = 0,
          .database_bytes_at_start = database_bytes,
          .reclaimable_bytes_at_start = reclaimable_bytes,
          .previous_duration_ms = job_.previous_duration_ms};
  started_ = Clock::now();
  // The worker needs lock_ to record its end, and it is held here until the return, so the copy
  // given back still says "running".
  worker_.run([this] { run(); });
  return job_;
}

// Works without the lock and takes it only to record the end, so job() can answer during a long
// compaction. A std::exception becomes the job's error text.
void Compaction::run() {
  std::optional<CompactReport> report;
  std::string error;
  try {
    report = store_.write_outside_transaction("compact", [](db::Connection& db) {
      const std::uint64_t before = space::database_bytes(db);
      space::compact(db);
      const std::uint64_t after = space::database_bytes(db);
      // The sizes are unsigned, so the smaller one is subtracted: 100 before and 60 after give 40,
      // but 100 and 120 give 0 and not a huge number.
      return CompactReport{before, after, before - std::min(before, after)};
    });
  } catch (const std::exception& failure) {
    error = describe(failure);
  }
  const std::lock_guard guard(lock_);
  job_.elapsed_ms = milliseconds_since(started_);
  job_.finished_at = rfc3339(now_micros());
  job_.state = report ? "succeeded" : "failed";
  job_.report = report;
  // A failed job leaves the previous duration alone, so that it keeps telling of the last success.
  if (report)
    job_.previous_duration_ms = job_.elapsed_ms;
  else
    job_.error = error;
  ended_.notify_all();
}

CompactJob Compaction::wait(const std::string& job_id) {
  std::unique_lock lock(lock_);
  // Tested under the lock, so an end that came before the wait isn't missed. The id is compared
  // too: if another job has already taken this one's place, the wait ends instead of lasting for
  // that one as well.
  ended_.wait(lock, [&] { return job_.job_id != job_id || job_.state != "running"; });
  return job_;
}

// --- The routes ----------------------------------------------------------------------------------

CompactJob compact_job(const Context& context) {
  return context.compaction->job();
}

http::Response compact(const CompactRequest& request, const Context& context) {
  if (!request.confirm)
    throw Refusal(400,
                  "compact rewrites the whole database under an exclusive lock; pass confirm: true "
                  "to proceed");
  // If the free space isn't known, the database's own size stands in for it and the request goes
  // on. The refusal can therefore read data_dir_free_bytes, as it is reached only when that has a
  // value.
  const auto storage = context.store.read(
      [&](db::Connection& db) { return statistics::storage(db, context.config.data_dir); });
  // The new file is written beside the old one.
  if (storage.data_dir_free_bytes.value_or(storage.database_bytes) < storage.database_bytes)
    throw Refusal(
        507, fmt::format("compacting needs {} of free disk space below {}, and there are {}; free "
                         "some and try again",
                         byte_size_text(storage.database_bytes), context.config.data_dir.string(),
                         byte_size_text(*storage.data_dir_free_bytes)));
  // Nothing comes back if a job is running; the 409 then shows that job, read anew, so it may have
  // ended by then.
  const auto started = context.compaction->start(storage.database_bytes, storage.reclaimable_bytes);
  if (!started)
    return http::Response::json({{"error", "a compaction is already running"},
                                 {"job", record::to_json(context.compaction->job())}},
                                409);
  if (request.background) return http::Response::json(record::to_json(*started), 202);
  // Holds the request until the job ends. A job without a report becomes a 500 with its error.
  const CompactJob job = context.compaction->wait(*started->job_id);
  if (!job.report) throw Refusal(500, job.error.value_or("compaction stopped before it reported"));
  return http::Response::json(record::to_json(*job.report));
}

}  // namespace orvane::admin

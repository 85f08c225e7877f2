#include "core/ingest_counts.h"

#include "base/time.h"

namespace orvane {
namespace {

std::uint64_t now_ms() { return static_cast<std::uint64_t>(now_micros() / 1000); }

}  // namespace

const record::Table& IngestReport::table() {
  using R = IngestReport;
  static const auto table = record::Table::of<R>("IngestReport", {
      record::required<&R::accepted>("accepted"),
      record::required<&R::dropped_by_policy>("dropped_by_policy"),
      record::defaulted<&R::dropped_unauthorized>("dropped_unauthorized"),
      record::defaulted<&R::dropped_invalid>("dropped_invalid"),
      record::required<&R::shed_saturated>("shed_saturated"),
      record::required<&R::shed_rate_limited>("shed_rate_limited"),
      record::defaulted<&R::stored>("stored"),
      record::defaulted<&R::replayed>("replayed"),
      record::defaulted<&R::resumed>("resumed"),
      record::defaulted<&R::ignored_end>("ignored_end"),
      record::defaulted<&R::dropped_collision>("dropped_collision"),
      record::defaulted<&R::failed>("failed"),
      record::optional<&R::last_persisted_ms>("last_persisted_ms"),
      record::optional<&R::last_failed_ms>("last_failed_ms").left_out(),
      record::defaulted<&R::file_path_invalid_claim>("file_path_invalid_claim"),
      record::defaulted<&R::file_path_metadata_only>("file_path_metadata_only"),
      record::defaulted<&R::file_path_no_file>("file_path_no_file"),
      record::defaulted<&R::file_path_multi_file>("file_path_multi_file"),
      record::defaulted<&R::file_path_field_absent>("file_path_field_absent"),
      record::defaulted<&R::file_path_unknown_version>("file_path_unknown_version"),
      record::defaulted<&R::file_path_skipped_outside_checkout>("file_path_skipped_outside_checkout"),
      record::defaulted<&R::file_path_skipped_no_checkout>("file_path_skipped_no_checkout"),
      record::defaulted<&R::file_path_skipped_refused>("file_path_skipped_refused"),
      record::defaulted<&R::file_path_skipped_other>("file_path_skipped_other"),
      record::defaulted<&R::file_path_server_rejected>("file_path_server_rejected"),
      record::defaulted<&R::file_path_indexed>("file_path_indexed"),
      record::defaulted<&R::started_ms>("started_ms"),
  });
  return table;
}

bool IngestReport::is_failing() const {
  constexpr std::uint64_t a_while = 60'000;
  return last_failed_ms && last_persisted_ms.value_or(0) < *last_failed_ms + a_while;
}

IngestCounts::IngestCounts() : report_{.started_ms = now_ms()} {}

void IngestCounts::add(std::uint64_t IngestReport::*count) {
  const std::lock_guard lock(lock_);
  ++(report_.*count);
  if (count == &IngestReport::stored) report_.last_persisted_ms = now_ms();
  if (count == &IngestReport::failed) report_.last_failed_ms = now_ms();
}

IngestReport IngestCounts::report() const {
  const std::lock_guard lock(lock_);
  return report_;
}

void IngestCounts::add_answer(std::chrono::microseconds time) {
  const std::lock_guard lock(lock_);
  answers_.add(time);
}

LatencyHistogram IngestCounts::answers() const {
  const std::lock_guard lock(lock_);
  return answers_;
}

}  // namespace orvane

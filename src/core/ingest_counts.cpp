#include "core/ingest_counts.h"

#include "base/time.h"

namespace orvane {

const record::Table& IngestReport::table() {
  using R = IngestReport;
  static const auto table = record::Table::of<R>("IngestReport", {
      record::required<&R::accepted>("accepted"),
      record::defaulted<&R::dropped_unauthorized>("dropped_unauthorized"),
      record::defaulted<&R::stored>("stored"),
      record::defaulted<&R::replayed>("replayed"),
      record::defaulted<&R::resumed>("resumed"),
      record::defaulted<&R::ignored_end>("ignored_end"),
      record::defaulted<&R::dropped_collision>("dropped_collision"),
      record::defaulted<&R::dropped_invalid>("dropped_invalid"),
      record::defaulted<&R::failed>("failed"),
      record::required<&R::dropped_by_policy>("dropped_by_policy"),
      record::required<&R::shed_saturated>("shed_saturated"),
      record::required<&R::shed_rate_limited>("shed_rate_limited"),
      record::optional<&R::last_persisted_ms>("last_persisted_ms"),
  });
  return table;
}

void IngestCounts::add(std::uint64_t IngestReport::*count) {
  const std::lock_guard lock(lock_);
  ++(report_.*count);
  if (count == &IngestReport::stored)
    report_.last_persisted_ms = static_cast<std::uint64_t>(now_micros() / 1000);
}

IngestReport IngestCounts::report() const {
  const std::lock_guard lock(lock_);
  return report_;
}

}  // namespace orvane

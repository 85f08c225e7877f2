/*
 * Removes old versions of ledger pages from the database and reports what that freed. The size is
 * measured first, then the rows go in one write, then the database is compacted if asked, and the
 * size is measured again. A dry run takes the same path but rolls its write back and never
 * compacts.
 */
#include "admin/reclaim_ledger_versions.h"

#include "store/space.h"

namespace orvane::admin {

const record::Table& ReclaimLedgerVersionsRequest::table() {
  using R = ReclaimLedgerVersionsRequest;
  static const auto table = record::Table::of<R>(
      "ReclaimLedgerVersionsRequest", {
                                          record::defaulted<&R::confirm>("confirm"),
                                          record::defaulted<&R::dry_run>("dry_run"),
                                          record::defaulted<&R::drop_latest>("drop_latest"),
                                          record::defaulted<&R::compact>("compact"),
                                      });
  return table;
}

const record::Table& ReclaimLedgerVersionsReport::table() {
  using R = ReclaimLedgerVersionsReport;
  static const auto table = record::Table::of<R>(
      "ReclaimLedgerVersionsReport", {
                                         record::required<&R::ledger_paths>("ledger_paths"),
                                         record::required<&R::pages_deleted>("pages_deleted"),
                                         record::required<&R::latest_deleted>("latest_deleted"),
                                         record::required<&R::bytes_deleted>("bytes_deleted"),
                                         record::required<&R::bytes_reclaimed>("bytes_reclaimed"),
                                         record::required<&R::dropped_latest>("dropped_latest"),
                                         record::required<&R::bytes_before>("bytes_before"),
                                         record::required<&R::bytes_after>("bytes_after"),
                                         record::required<&R::compacted>("compacted"),
                                     });
  return table;
}

ReclaimLedgerVersionsReport reclaim_ledger_versions(const ReclaimLedgerVersionsRequest& request,
                                                    const Context& context) {
  // One of the two flags is needed. With both set the request passes as a dry run, because the
  // steps below look at dry_run and not at confirm.
  if (!request.confirm && !request.dry_run)
    throw Refusal(
        400,
        "reclaim-ledger-versions deletes page rows; run it without --confirm first to see what it "
        "would remove, then pass confirm: true");
  const auto bytes = [&] { return context.store.read(space::database_bytes); };
  ReclaimLedgerVersionsReport report{.bytes_before = bytes()};
  const auto found = context.store.write("reclaim_ledger_versions", [&](db::Connection& db) {
    // The removal still runs in full, so the counts of a dry run come from real deletions that are
    // then undone.
    if (request.dry_run) db.roll_back_at_end();
    return space::remove_ledger_versions(db, request.drop_latest, wiki::looks_like_log_page);
  });
  report.ledger_paths = found.paths;
  report.pages_deleted = found.versions;
  report.latest_deleted = found.latest;
  report.bytes_deleted = found.bytes;
  // Tells what happened, not what was asked: with drop_latest set but no latest version found,
  // this stays false.
  report.dropped_latest = found.latest > 0;
  // Compaction is skipped when nothing was removed, even if it was requested.
  report.compacted = request.compact && !request.dry_run && found.versions > 0;
  // Must come after the write above has ended, and before the size is taken again.
  if (report.compacted) context.store.write_outside_transaction("compact", space::compact);
  report.bytes_after = bytes();
  // Without compaction bytes_reclaimed stays 0, whatever bytes_deleted says. The sizes are
  // unsigned, so min keeps the difference from wrapping: 100 before and 60 after gives 40, while
  // 100 before and 120 after gives 0.
  if (report.compacted)
    report.bytes_reclaimed =
        report.bytes_before - std::min(report.bytes_before, report.bytes_after);
  return report;
}

}  // namespace orvane::admin

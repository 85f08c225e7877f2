/*
 * Describes the report of a sweep and its entries as records, by tying each member to the name it
 * has there. Each table is built on the first call, kept in a static and handed out by reference,
 * so later calls cost nothing and the reference stays good. `SweepReport` holds lists of the other
 * four types, which is why each of them has a table of its own.
 */
#include "knowledge/upkeep/sweep.h"

namespace orvane::knowledge {

using record::optional;
using record::required;

// The names are written out as strings, so renaming a member in C++ leaves the record as it was.
// `deleted` is false in a preview as well as after a failure.
const record::Table& EvictedPage::table() {
  using P = EvictedPage;
  static const auto table =
      record::Table::of<P>("EvictedPage", {
                                              required<&P::id>("id"),
                                              required<&P::path>("path"),
                                              required<&P::retention>("retention"),
                                              required<&P::age_days>("age_days"),
                                              required<&P::access_count>("access_count"),
                                              required<&P::deleted>("deleted"),
                                          });
  return table;
}

// `new_id` is optional because `Sweep::compact` sets it together with `compacted`; an entry that
// was skipped or failed has none.
const record::Table& CompactedPage::table() {
  using P = CompactedPage;
  static const auto table =
      record::Table::of<P>("CompactedPage", {
                                                required<&P::id>("id"),
                                                required<&P::path>("path"),
                                                required<&P::retention>("retention"),
                                                required<&P::age_days>("age_days"),
                                                required<&P::access_count>("access_count"),
                                                required<&P::compacted>("compacted"),
                                                optional<&P::new_id>("new_id").left_out(),
                                            });
  return table;
}

// The record is called "MergedCluster", unlike the type. `merged` holds the paths without that of
// the survivor, and `new_survivor_id` has a value once `applied` is true.
const record::Table& MergedPages::table() {
  using P = MergedPages;
  static const auto table = record::Table::of<P>(
      "MergedCluster", {
                           required<&P::survivor>("survivor"),
                           required<&P::survivor_id>("survivor_id"),
                           required<&P::merged>("merged"),
                           required<&P::eps>("eps"),
                           required<&P::applied>("applied"),
                           optional<&P::new_survivor_id>("new_survivor_id").left_out(),
                       });
  return table;
}

// There is no score and no age here, since expired pages are listed before any scoring.
// `expired_at` is already text, formatted when the page was chosen.
const record::Table& ExpiredPage::table() {
  using P = ExpiredPage;
  static const auto table =
      record::Table::of<P>("ExpiredPage", {
                                              required<&P::id>("id"),
                                              required<&P::path>("path"),
                                              required<&P::expired_at>("expired_at"),
                                              required<&P::deleted>("deleted"),
                                          });
  return table;
}

// Every field is required, so a preview shows its "pruned" counts as 0 rather than lacking them.
// The list is kept by hand: a counter added to the struct has to be added here too.
const record::Table& SweepReport::table() {
  using R = SweepReport;
  static const auto table = record::Table::of<R>(
      "ForgetSweepReport",
      {
          required<&R::dry_run>("dry_run"),
          required<&R::candidates_evaluated>("candidates_evaluated"),
          required<&R::evicted>("evicted"),
          required<&R::compacted>("compacted"),
          required<&R::merged>("merged"),
          required<&R::expired>("expired"),
          required<&R::hard_deleted>("hard_deleted"),
          required<&R::observations_prunable>("observations_prunable"),
          required<&R::observations_pruned>("observations_pruned"),
          required<&R::observation_prune_sessions>("observation_prune_sessions"),
          required<&R::observation_prune_batches>("observation_prune_batches"),
          required<&R::token_call_tools_prunable>("token_call_tools_prunable"),
          required<&R::token_call_tools_pruned>("token_call_tools_pruned"),
          required<&R::token_call_tool_prune_batches>("token_call_tool_prune_batches"),
          required<&R::ledgers_prunable>("ledgers_prunable"),
          required<&R::ledger_bytes_prunable>("ledger_bytes_prunable"),
          required<&R::ledgers_pruned>("ledgers_pruned"),
          required<&R::ledger_bytes_pruned>("ledger_bytes_pruned"),
          required<&R::ledgers_undeleted>("ledgers_undeleted"),
          required<&R::ledger_page_rows_left>("ledger_page_rows_left"),
      });
  return table;
}

}  // namespace orvane::knowledge

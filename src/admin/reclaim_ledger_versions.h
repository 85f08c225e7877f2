// POST /admin/reclaim-ledger-versions
#pragma once

#include "admin/operation.h"

namespace orvane::admin {

struct ReclaimLedgerVersionsRequest {
  bool confirm = false;
  bool dry_run = false;
  bool drop_latest = false;  // of each ledger, too
  bool compact = false;      // afterwards, so that the disk has the space again

  static const record::Table& table();
};

struct ReclaimLedgerVersionsReport {
  std::uint64_t ledger_paths = 0;
  std::uint64_t pages_deleted = 0;
  std::uint64_t latest_deleted = 0;  // among them
  std::uint64_t bytes_deleted = 0;
  std::uint64_t bytes_reclaimed = 0;
  bool dropped_latest = false;
  std::uint64_t bytes_before = 0;  // of the database
  std::uint64_t bytes_after = 0;
  bool compacted = false;

  static const record::Table& table();
};

ReclaimLedgerVersionsReport reclaim_ledger_versions(const ReclaimLedgerVersionsRequest& request,
                                                    const Context& context);

}  // namespace orvane::admin

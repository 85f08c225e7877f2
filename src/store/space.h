// Gives disk space back. Deleted rows leave free pages in the database's file, which new rows fill.
#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

#include "base/sqlite.h"
#include "store/store.h"

namespace orvane::space {

std::uint64_t database_bytes(db::Connection& db);

// Builds the search indexes anew and writes the whole file again without free pages. Everybody who
// wants to write waits meanwhile; readers don't. Each step stands or falls alone, so that a kill
// does no harm. For `Store::write_outside_transaction`.
void compact(db::Connection& db);

// The search indexes, and the log of the latest writes, hold words of deleted texts for a while. Takes them out, in
// steps between which others write.
void forget_deleted_words(Store& store);

// Ledgers of events were once stored as pages, with a new version for each event.
struct LedgerVersions {
  std::uint64_t paths = 0;  // of all projects
  std::uint64_t versions = 0;
  std::uint64_t latest = 0;  // among them
  std::uint64_t bytes = 0;   // of text
};
// Deletes the former versions, and on request the latest one too. People may give a page such a
// name: `is_ledger` tells by the beginning of the text.
LedgerVersions remove_ledger_versions(db::Connection& db, bool with_latest,
                                      const std::function<bool(std::string_view)>& is_ledger);

}  // namespace orvane::space

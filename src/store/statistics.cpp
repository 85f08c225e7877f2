/*
 * Gathers figures about the database for a status report: how many rows it holds, and how much of
 * its file is in use or free. The tables give the fields their names in the report and are built
 * once, at the first call. Sizes are worked out from SQLite's own page counts, and from them
 * follows whether compacting pays.
 */
#include "store/statistics.h"

namespace orvane::statistics {

const record::Table& Counts::table() {
  static const auto table = record::Table::of<Counts>(
      "StatusCounts", {
                          record::required<&Counts::pages_latest>("pages_latest"),
                          record::required<&Counts::pages_all>("pages_all"),
                          record::required<&Counts::sessions>("sessions"),
                          record::required<&Counts::observations>("observations"),
                          record::required<&Counts::evidence_rows>("evidence_rows"),
                      });
  return table;
}

// Each count is a statement of its own, so they fit together only if the caller holds one read
// transaction around them.
Counts all_counts(db::Connection& db) {
  const auto count = [&](std::string_view sql) { return db.value<std::uint64_t>(sql); };
  // SQLite counts a whole table without reading its rows: 0.1 ms for 100,000 of them, where a
  // condition takes 15 ms. The search index has a row for each present page.
  return {
      .pages_latest = count("SELECT COUNT(*) FROM pages_fts_docsize"),
      .pages_all = count("SELECT COUNT(*) FROM pages"),
      .sessions = count("SELECT COUNT(*) FROM sessions"),
      .observations = count("SELECT COUNT(*) FROM observations"),
      .evidence_rows = count("SELECT COUNT(*) FROM page_evidence"),
  };
}

// Both conditions must hold: at least 64 MiB free, and at least a fifth of the file. With 100 MiB
// free, a file of 400 MiB qualifies (500 >= 400), one of 600 MiB does not (500 < 600).
bool Storage::is_worth_compacting() const {
  constexpr std::uint64_t least_bytes = 64 << 20, share = 5;
  return reclaimable_bytes >= least_bytes && reclaimable_bytes * share >= database_bytes;
}

const record::Table& Storage::table() {
  static const auto table = record::Table::of<Storage>(
      "StorageStatus", {
                           record::required<&Storage::page_size>("page_size"),
                           record::required<&Storage::page_count>("page_count"),
                           record::required<&Storage::freelist_count>("freelist_count"),
                           record::required<&Storage::database_bytes>("database_bytes"),
                           record::required<&Storage::reclaimable_bytes>("reclaimable_bytes"),
                           record::optional<&Storage::data_dir_free_bytes>("data_dir_free_bytes"),
                       });
  return table;
}

Storage storage(db::Connection& db, const std::filesystem::path& data_dir) {
  Storage storage{.page_size = db.value<std::uint64_t>("PRAGMA page_size"),
                  .page_count = db.value<std::uint64_t>("PRAGMA page_count"),
                  .freelist_count = db.value<std::uint64_t>("PRAGMA freelist_count")};
  // Free pages are part of the page count, so the reclaimable bytes are contained in this figure
  // and not added to it.
  storage.database_bytes = storage.page_size * storage.page_count;
  storage.reclaimable_bytes = storage.page_size * storage.freelist_count;
  // With an error code the call does not throw: if the disk cannot be asked, the field stays
  // empty, which differs from a full disk's 0, and the other figures still arrive.
  std::error_code unknown;
  const std::filesystem::space_info disk = std::filesystem::space(data_dir, unknown);
  if (!unknown) storage.data_dir_free_bytes = disk.available;
  return storage;
}

// One migration with such a name is enough; an empty table gives false.
bool was_wiki_migrated(db::Connection& db) {
  return db.value<bool>("SELECT EXISTS (SELECT 1 FROM wiki_migrations WHERE name LIKE '%okf%')");
}

}  // namespace orvane::statistics

// How much the memory holds.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>

#include "base/record.h"
#include "base/sqlite.h"

namespace orvane::statistics {

struct Counts {
  std::uint64_t pages_latest = 0;
  std::uint64_t pages_all = 0;  // every version
  std::uint64_t sessions = 0;
  std::uint64_t observations = 0;
  std::uint64_t evidence_rows = 0;
  static const record::Table& table();
};

// Of all projects.
Counts all_counts(db::Connection& db);

// What the database takes on the disk, in bytes and in pages of its file.
struct Storage {
  std::uint64_t page_size = 0;
  std::uint64_t page_count = 0;
  std::uint64_t freelist_count = 0;
  std::uint64_t database_bytes = 0;
  std::uint64_t reclaimable_bytes = 0;
  std::optional<std::uint64_t> data_dir_free_bytes;  // for everybody

  // Compacting makes everybody wait: only for a good part of the file.
  bool is_worth_compacting() const;

  static const record::Table& table();
};
Storage storage(db::Connection& db, const std::filesystem::path& data_dir);

// Whether the wiki was brought into its present form, and did not have it from the beginning.
bool was_wiki_migrated(db::Connection& db);

}  // namespace orvane::statistics

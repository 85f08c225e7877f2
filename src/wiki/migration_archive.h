// A new program changes the form of the database, which the one before can't read any more. So it
// packs the memory first (wiki/backup.h), without being asked, for whoever wants to go back:
// `orvane restore` takes it. There is one such archive at a time, and it goes by itself after a
// month.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

#include "base/record.h"
#include "base/time.h"

namespace orvane::backup {

// Lies in the data directory as long as the archive does. Other programs read it.
struct Receipt {
  std::string archive_path;
  std::uint64_t size_bytes = 0;
  std::uint64_t entries = 0;
  std::string created_at;
  std::string label;  // "schema-127": what the memory was before
  std::optional<std::uint64_t> dest_free_bytes;
  std::optional<std::string> database;  // its state: whoever went back to the former program has changed it since

  std::string goes_on() const;  // a date
  static const record::Table& table();
};

// Nothing where there is no archive, or somebody has deleted it. Whatever was purged since then is
// still in it.
std::optional<Receipt> receipt(const std::filesystem::path& data_dir);

// For a server that is about to migrate: returns the archive of what is there now, which an earlier start
// may have made. It takes the place of the one before. `folder` may be missing.
// Throws where it can't be made, and says what to do: then nothing must be migrated.
Receipt pack_before_migration(const std::filesystem::path& data_dir,
                              const std::filesystem::path& folder, const std::string& label);

// To be called now and then.
void drop_old_archive(const std::filesystem::path& data_dir, Micros now = now_micros());

}  // namespace orvane::backup

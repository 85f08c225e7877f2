/*
 * Packs the data directory into one archive before a migration, and describes it in a receipt, a
 * JSON file in that directory. pack_before_migration() returns the archive it has if label and
 * state of the database are still the same. Else it packs under a passing name, renames the
 * result, writes the receipt and removes the former archive last. drop_old_archive() takes away
 * both archive and receipt when their time is over. Both know the present archive by receipt()
 * alone.
 */
#include "wiki/migration_archive.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/archive.h"
#include "base/byte_size.h"
#include "base/digest.h"
#include "base/error.h"
#include "base/files.h"
#include "base/log.h"
#include "base/sqlite.h"
#include "base/terminal.h"
#include "base/text.h"
#include "core/data_directory.h"
#include "wiki/backup.h"

namespace orvane::backup {
namespace {

namespace fs = std::filesystem;

constexpr log::Target log_backup{"orvane_wiki::backup"};

constexpr Micros kept_for = 30 * micros_per_day;
// remove_archive() deletes nothing whose name begins otherwise. With another prefix here, archives
// made before would stay for ever.
constexpr std::string_view beginning_of_names = "orvane-backup-";

fs::path receipt_file(const fs::path& data_dir) {
  return data_dir / data_directory::archive_receipt;
}

// Nothing when the file system gives no answer. That stops nobody: check_room() lets the packing
// go on, and the receipt goes without the number.
std::optional<std::uint64_t> free_bytes(const fs::path& folder) {
  std::error_code unknown;
  const fs::space_info space = fs::space(folder, unknown);
  return unknown ? std::nullopt : std::optional<std::uint64_t>(space.available);
}

// "20270101-124500"
std::string stamp(Micros now) {
  // The first 19 characters are "2027-01-01T12:45:00". Without dashes and colons that is
  // "20270101T124500", and then the T becomes the only dash.
  std::string text = rfc3339(now).substr(0, 19);
  std::erase_if(text, [](char c) { return c == '-' || c == ':'; });
  text[text.find('T')] = '-';
  return text;
}

// The disk is full enough without half an archive after each start.
void check_room(const fs::path& data_dir, const fs::path& folder) {
  std::error_code missing;
  // The size of the database is a rough measure, as the archive is compressed but holds the wiki
  // as well. Exactly as much room as that is enough, and where either number can't be had, nothing
  // is refused.
  const auto needed = fs::file_size(data_dir / data_directory::database / "memory.sqlite", missing);
  const auto free = free_bytes(folder);
  if (missing || !free || *free >= needed) return;
  throw std::runtime_error(fmt::format(
      "{} has {} left, and the database alone has {}. Make room there, or set ORVANE_BACKUP_DIR to a folder that has it",
      display_path(folder), byte_size_text(*free), byte_size_text(needed)));
}

// Another text after each change of the database.
std::string state_of_database(const fs::path& data_dir) {
  const fs::path path = data_dir / data_directory::database / "memory.sqlite";
  // What a program that was killed had stored stands beside the file.
  db::Connection(path, db::Connection::Mode::read_write).script("PRAGMA wal_checkpoint(TRUNCATE)");
  // Has to come after the checkpoint, which writes to this file. Before it, changes that are still
  // in the write-ahead log would leave the fingerprint as it was.
  const files::Fingerprint file = files::fingerprint(path).value();
  // The nanoseconds are filled up to nine digits: 5 seconds and 12 nanoseconds give "5.000000012",
  // not "5.12".
  return fmt::format("{}-{}-{}.{:09}", file.inode, file.length, file.mtime_secs, file.mtime_nanos);
}

// Goes through the whole archive again. If reading it throws, pack_before_migration() ends before
// the rename, and the former archive and its receipt are still there.
std::uint64_t count_members(const fs::path& archive) {
  archive::Reader reader(archive, limits);
  std::uint64_t count = 0;
  while (reader.next()) ++count;
  return count;
}

void remove_archive(const Receipt& receipt) {
  // Only what we have made, whatever the receipt says.
  const fs::path archive = receipt.archive_path;
  // symlink_status doesn't follow a link, so a link with our prefix is left alone. An archive that
  // can't be removed is no error for the callers.
  std::error_code ignored;
  if (archive.filename().string().starts_with(beginning_of_names) &&
      fs::is_regular_file(fs::symlink_status(archive, ignored)))
    fs::remove(archive, ignored);
}

}  // namespace

// A receipt without "database" can still be read, but it equals no present state, so the next
// pack_before_migration() makes a new archive.
const record::Table& Receipt::table() {
  static const auto table = record::Table::of<Receipt>(
      "BackupReceipt", {
                           record::required<&Receipt::archive_path>("archive_path"),
                           record::required<&Receipt::size_bytes>("size_bytes"),
                           record::required<&Receipt::entries>("entries"),
                           record::required<&Receipt::created_at>("created_at"),
                           record::required<&Receipt::label>("label"),
                           record::optional<&Receipt::dest_free_bytes>("dest_free_bytes"),
                           record::optional<&Receipt::database>("database"),
                       });
  return table;
}

// A time that can't be read counts as 0, here as in drop_old_archive(), where the archive is then
// due at once.
std::string Receipt::goes_on() const {
  return utc_date(parse_rfc3339(created_at).value_or(0) + kept_for);
}

std::optional<Receipt> receipt(const fs::path& data_dir) {
  try {
    const auto text = files::read_if_exists(receipt_file(data_dir));
    if (!text) return std::nullopt;
    auto receipt = record::from_json<Receipt>(json::parse(*text));
    return fs::exists(receipt.archive_path) ? std::optional(std::move(receipt)) : std::nullopt;
  } catch (const std::exception&) {
    // A broken receipt counts as none: the next pack_before_migration() makes an archive and
    // writes a new receipt over it.
    return std::nullopt;
  }
}

Receipt pack_before_migration(const fs::path& data_dir, const fs::path& chosen_folder,
                              const std::string& label) {
  const auto former = receipt(data_dir);
  const std::string database = state_of_database(data_dir);
  if (former && former->label == label && former->database == database) return *former;
  files::create_directories(chosen_folder);
  const fs::path folder = files::absolutize(chosen_folder);
  if (folder == files::absolutize(data_dir))
    throw std::runtime_error(
        "the backup destination must not be the data dir root itself; use a subdirectory (e.g. <data_dir>/backups) or a "
        "path outside it");
  // One name for each data directory: what an earlier start was killed at goes first.
  const std::string whose = digest::sha256_hex(files::absolutize(data_dir).native()).substr(0, 8);
  // Lies in the same folder as the final name, so that the rename stays within one file system.
  // The hash keeps data directories that share a folder from removing each other's unfinished
  // work.
  const fs::path unfinished = folder / fmt::format(".orvane-backup-{}.unfinished", whose);
  // Before check_room(), so that the room it took counts as free.
  fs::remove(unfinished);
  check_room(data_dir, folder);
  pack_at_rest(data_dir, unfinished);

  const Micros now = now_micros();
  // The time is cut to the whole second, as stamp() does in the name: 12:45:00.75 becomes
  // 12:45:00.
  Receipt receipt{.entries = count_members(unfinished),
                  .created_at = rfc3339(now - now % micros_per_second),
                  .label = label,
                  .database = database};
  // Empty at first, so the loop runs at least once. If
  // "orvane-backup-schema-127-20270101-124500.tar.gz" is taken, the next try ends in
  // "-124500-1.tar.gz". Even a link that leads nowhere counts as taken, since the rename would
  // replace it.
  fs::path archive;
  for (int n = 0; archive.empty() || fs::exists(fs::symlink_status(archive)); ++n)
    archive = folder / fmt::format("{}{}-{}{}.tar.gz", beginning_of_names, label, stamp(now),
                                   n ? fmt::format("-{}", n) : "");
  fs::rename(unfinished, archive);
  // The new name has to be on the disk before a receipt speaks of it.
  files::Directory(folder).flush();
  receipt.archive_path = archive.string();
  receipt.size_bytes = fs::file_size(archive);
  receipt.dest_free_bytes = free_bytes(folder);
  files::replace(receipt_file(data_dir), json::write_pretty(record::to_json(receipt)));
  // Last, so that a failure before this leaves the former archive in place. It can't hit the new
  // one, because the loop above chose a name that nothing had.
  if (former) remove_archive(*former);
  return receipt;
}

void drop_old_archive(const fs::path& data_dir, Micros now) {
  const auto old = receipt(data_dir);
  // Exactly 30 days after created_at the archive is due already.
  if (!old || parse_rfc3339(old->created_at).value_or(0) + kept_for > now) return;
  remove_archive(*old);
  fs::remove(receipt_file(data_dir));
  log_backup.info("removed the archive from before the last migration",
                  {{"archive", old->archive_path}});
}

}  // namespace orvane::backup

/*
 * Lists what the data directory can hold, finds the entries of chosen kinds on the disk, and
 * empties a path. `find` goes through the list that `entries` returns, and `wipe` works on
 * whatever path it is given, without looking at the list.
 */
#include "core/data_directory.h"

#include <algorithm>

namespace orvane::data_directory {

std::span<const Entry> entries() {
  using enum Content;
  // Static, since the returned span points into it. `find` returns paths in this order and knows
  // of nothing that has no row here, so whatever is newly kept in the data directory needs one.
  static constexpr Entry all[] = {
      {wiki, memory},
      {database, memory},
      {"db-damaged", memory},  // what doctor has people put aside
      {"raw", memory},
      {"hook-spool", on_its_way},
      {"runs", on_its_way},
      {wiki_is_open, bearings},
      {kept_tables, bearings},
      {"wiki.history", bearings},
      {"hook-state", told_before},
      {"session-projects", told_before},
      {"briefed", told_before},
      {"news-due", told_before},
      {"project-brief", told_before},
      {"conversations", told_before},
      {"backfill-state", told_before},
      {"antigravity-usage", told_before},
      {"jails", told_before},  // a small data directory for each checkout: see cli/jail/jail.h
      {unfinished_backup, unfinished},
      {unfinished_restore, unfinished},
      {"auth.json", keys},
      {"auth-tokens", keys},
      {"server-keys", keys},
      {config, settings},
      {config_of_backup, settings},
      {"servers.toml", settings},
      {"capture-mode", settings},
      {"chosen-projects", settings},
      {"jail-choices.json", settings},
      {first_launches, settings},
      {"session-stores", settings},
      {"jail-origins", settings},
      {"models", can_be_fetched},
      {"logs", record},
      {"backups", record},
      {known_checkouts, record},
      {archive_receipt, record},
      {"session-consolidation-cooldown.json", record},
      {".serve.lock", record},
      {".serve.lock.holder", record},
  };
  return all;
}

std::vector<std::filesystem::path> find(const std::filesystem::path& data_dir,
                                        std::initializer_list<Content> contents) {
  std::vector<std::filesystem::path> found;
  for (const Entry& entry : entries()) {
    const std::filesystem::path path = data_dir / entry.name;
    const bool is_wanted = std::ranges::find(contents, entry.content) != contents.end();
    std::error_code unknown;
    // Looks at a link itself, not at its target, so that a link that leads nowhere is found too.
    // The error code keeps a failed look from throwing.
    if (is_wanted && exists(std::filesystem::symlink_status(path, unknown))) found.push_back(path);
  }
  return found;
}

void wipe(const std::filesystem::path& path) {
  // Follows links: a link to a folder is emptied and stays, while a file or a broken link is
  // removed. Where nothing is there, `remove` does nothing.
  if (!std::filesystem::is_directory(path)) {
    std::filesystem::remove(path);
    return;
  }
  // `remove_all` does not follow links, so a link within the folder goes and its target stays. The
  // system's own folder is spared at this level only.
  for (const auto& entry : std::filesystem::directory_iterator(path))
    if (entry.path().filename() != disks_own_folder) std::filesystem::remove_all(entry.path());
}

}  // namespace orvane::data_directory

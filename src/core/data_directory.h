// All that lies in the data directory, and what it has to do with the memory there. Whoever copies,
// replaces or wipes the memory works from this one list. What one of them forgot would bring back
// what was wiped, or make what agents have said since a backup count as known.
#pragma once

#include <filesystem>
#include <initializer_list>
#include <span>
#include <string_view>
#include <vector>

namespace orvane::data_directory {

enum class Content {
  memory,       // what people and agents have said and done. Backups hold it
  on_its_way,   // events that wait for a server, this one or another: newer than any backup
  bearings,     // of the server in this memory: they mean nothing for any other one
  told_before,  // what agents' transcripts have told so far: an older memory does not know all of
                // it
  unfinished,   // what a command was making when it was killed
  keys,
  settings,
  can_be_fetched,  // language models
  record,          // of what the program did: logs, copies of settings that it changed
};

struct Entry {
  std::string_view name;
  Content content;
};
std::span<const Entry> entries();

// The paths of those that are there, in the order of the list.
std::vector<std::filesystem::path> find(const std::filesystem::path& data_dir,
                                        std::initializer_list<Content> contents);

// Removes all that lies there. Folders stay, empty: one may be a link, or a disk of its own.
void wipe(const std::filesystem::path& path);

// --- Names that several modules need -------------------------------------------------------------

constexpr std::string_view wiki = "wiki";
constexpr std::string_view database = "db";  // its folder
constexpr std::string_view kept_tables = "db.kept";  // see store/kept_tables.h
constexpr std::string_view config = "config.toml";
constexpr std::string_view config_of_backup = "config.toml.from-backup";
// Exists while the wiki is open: see Wiki.
constexpr std::string_view wiki_is_open = "wiki.open";
// The system's, at the root of a disk. It belongs to nobody's memory.
constexpr std::string_view disks_own_folder = "lost+found";
constexpr std::string_view unfinished_backup = "backup.unfinished";
constexpr std::string_view unfinished_restore = "restore.unfinished";
constexpr std::string_view first_launches = "autowire-state";  // what `orvane run` has done and learned at them
constexpr std::string_view known_checkouts = "known-checkouts";  // where `orvane run` was called
constexpr std::string_view archive_receipt = "pre-migration-backup.json";

}  // namespace orvane::data_directory

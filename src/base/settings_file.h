// Files that belong to a person or to somebody else's program: settings of agents and editors,
// rules files. All of them are changed here and nowhere else. Links are followed to the real file,
// which is replaced in one step and keeps its mode and owner; what was there stays beside it as a
// copy; a file that would not change is not touched at all. In a checkout a link may have come from
// anybody: one that leads out of it is refused.
//
//   const SettingsChange change = change_settings_file(path, [&](const std::string& old) {
//     jsonc::Document settings(old);       // throws, if the text is not what it should be: nothing
//     is written settings.set({"mcpServers", "orvane"}, entry); return settings.text();
//   });
//   write_stdout(change.line(path) + "\n");  // "✓ updated /home/ana/.claude.json (backup written
//   next to it)"
#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace orvane {

struct SettingsChange {
  enum class Outcome { created, updated, unchanged };
  Outcome outcome;
  std::filesystem::path backup;  // of an updated file; else empty

  // For the person who asked for the change; `new_file` says what was created.
  std::string line(const std::filesystem::path& path, std::string_view new_file = "new file") const;
};

struct SettingsFileOptions {
  // The directory for backups, created private; beside the file if empty. For files in a checkout,
  // where a backup would be committed.
  std::filesystem::path backups{};
  // The new text holds a secret: the file and its backup are then for their owner alone.
  bool holds_secrets = false;
  // Where the real file must be as well, unless empty. For folders of others that git does not know.
  std::filesystem::path within{};
};

// The text of the file; empty when there is none. Throws when it can't be read, or is no text.
std::string read_settings_file(const std::filesystem::path& path);

using SettingsEdit = std::function<std::string(const std::string& old)>;

// What `change_settings_file` would write. For whoever changes several files: all refusals come
// before the first change.
std::string edited_settings(const std::filesystem::path& path, const SettingsEdit& edit);

// `edit` makes the new text from the old one, once more where somebody else changes the file in the
// meantime. Throws, with the file as it was, when it can't be read or written.
SettingsChange change_settings_file(const std::filesystem::path& path, const SettingsEdit& edit,
                                    const SettingsFileOptions& options = {});

// The copy that each of these changes leaves beside the file, for whoever replaces or removes the
// whole file. Returns its path.
std::filesystem::path back_up_file(const std::filesystem::path& path);

// All such copies of the file, newest first.
std::vector<std::filesystem::path> backups_of(const std::filesystem::path& path,
                                              const std::filesystem::path& backups = {});

}  // namespace orvane

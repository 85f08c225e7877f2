/*
 * Changes settings files that belong to other programs without losing what is in them. A change
 * finds the real file behind any links, reads it, refuses to leave the checkout, lets the caller's
 * edit make the new text, backs up the old one and replaces the file only if it still holds what
 * was read. If it doesn't, the whole round starts again from the new content. Errors are wrapped
 * with the path and the step they came from.
 */
#include "base/settings_file.h"

#include <algorithm>
#include <cstdlib>
#include <fmt/format.h>
#include <stdexcept>
#include <system_error>

#include "base/digest.h"
#include "base/error.h"
#include "base/files.h"
#include "base/json.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/time.h"
#include "base/toml.h"

namespace orvane {
namespace {

namespace fs = std::filesystem;

constexpr fs::perms owner_only = fs::perms::owner_read | fs::perms::owner_write;

// Where the links end, also when nothing is there yet.
fs::path real_file(const fs::path& path) {
  constexpr int most_links = 40;
  fs::path file = path;
  for (int links = 0; links < most_links; ++links) {
    // symlink_status doesn't follow the link and reports a missing file instead of throwing, so a
    // path with nothing there is returned as it is. Links that lead in a circle use up the count
    // and end in the throw.
    if (!fs::is_symlink(fs::symlink_status(file))) return file;
    file = file.parent_path() / fs::read_symlink(file);  // an absolute one takes the place of all
  }
  throw std::runtime_error(
      fmt::format("refusing to write through a symlink chain deeper than {}: {}", most_links,
                  display_path(path)));
}

// Nothing when there is no file.
std::optional<std::string> read_text(const fs::path& file) {
  const fs::file_status status = fs::status(file);
  if (!fs::exists(status)) return std::nullopt;
  if (!fs::is_regular_file(status)) throw std::runtime_error("this is no ordinary file");
  std::string text = files::read(file);
  if (!text::is_valid_utf8(text)) throw std::runtime_error("the file is not UTF-8 text");
  return text;
}

std::string reading(const fs::path& path) {
  return "reading " + display_path(path);
}

// Runs the edit and wraps what it throws. A parse error becomes a refusal that names the language;
// the original stays nested inside.
std::string edited(const fs::path& path, const std::string& old, const SettingsEdit& edit) {
  const auto refuse = [&](std::string_view language) {
    std::throw_with_nested(std::runtime_error(fmt::format(
        "existing file {} isn't valid {}; refusing to overwrite. Inspect by hand, rename it, or "
        "delete it before re-running --apply.",
        display_path(path), language)));
  };
  // The handlers for parse errors must stand before the one for std::exception, which would
  // otherwise take errors derived from it.
  try {
    return edit(old);
  } catch (const json::ParseError&) {
    refuse("JSON");
  } catch (const toml::ParseError&) {
    refuse("TOML");
  } catch (const std::exception&) {
    std::throw_with_nested(Context("changing " + display_path(path)));
  }
  return "";  // never reached
}

// "settings.json.bak-" beside the file; the time follows. In a directory for backups of many files
// the name tells where the file was, by the end of its path and a digest of all of it.
fs::path backup_path(const fs::path& path, const fs::path& directory) {
  if (directory.empty()) return path.string() + ".bak-";
  constexpr std::size_t longest = 64;
  const std::string whole = files::normalize(path);
  std::string name;
  // Each run of other characters becomes one dash, and none leads: "/home/u/a b.json" gives
  // "home-u-a-b.json". "/a/b" and "/a-b" both give "a-b", which is why the digest is needed.
  for (const char c : whole) {
    const bool is_plain = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') ||
                          (c >= '0' && c <= '9') || c == '_' || c == '.';
    if (is_plain)
      name += c;
    else if (!name.empty() && name.back() != '-')
      name += '-';
  }
  // Keeps the end, where the file's own name is.
  if (name.size() > longest) name.erase(0, name.size() - longest);
  return directory / fmt::format("{}-{}-", name, digest::sha256_hex(whole).substr(0, 12));
}

// Returns the path of the copy. One that is there already is never overwritten.
fs::path back_up(const fs::path& path, const fs::path& file, const std::string& content,
                 fs::perms mode, const fs::path& backups) {
  // Seconds since the epoch end the name. A second copy within the same second gets "-1", the next
  // "-2".
  const fs::path first =
      backup_path(path, backups).native() + fmt::to_string(now_micros() / micros_per_second);
  return in_context(
      [&] { return fmt::format("backing up {} → {}", display_path(path), display_path(first)); },
      [&] {
        if (!backups.empty()) files::create_private_directories(backups);
        const files::Directory directory(first.has_parent_path() ? first.parent_path() : ".");
        for (int number = 0;; ++number) {
          const std::string name =
              first.filename().string() + (number ? "-" + fmt::to_string(number) : "");
          try {
            directory.write_new(name, content, mode);
            directory.share_owner(name, file);
            return first.parent_path() / name;
          } catch (const std::system_error& error) {
            // Only a name already taken leads to another try; any other failure, such as a full
            // disk, goes to the caller.
            if (error.code() != std::errc::file_exists) throw;
          }
        }
      });
}

}  // namespace

std::string SettingsChange::line(const fs::path& path, std::string_view new_file) const {
  const std::string name = display_path(path);
  switch (outcome) {
    case Outcome::created:
      return fmt::format("✓ created {} ({})", name, new_file);
    case Outcome::unchanged:
      return fmt::format("✓ no-op {} (already up to date)", name);
    case Outcome::updated:
      break;
  }
  // The backup is named after the path as given, so for a link it lies beside the link and not
  // beside the file it leads to.
  if (backup.parent_path() == path.parent_path())
    return fmt::format("✓ updated {} (backup written next to it)", name);
  return fmt::format("✓ updated {} (backup written under {})", name,
                     display_path(backup.parent_path()));
}

// A missing file reads as an empty text, the same as an empty one.
std::string read_settings_file(const fs::path& path) {
  return in_context([&] { return reading(path); },
                    [&] { return read_text(real_file(path)).value_or(""); });
}

// Shows what a change would give, without writing, backing up or looking at checkouts.
std::string edited_settings(const fs::path& path, const SettingsEdit& edit) {
  return edited(path, read_settings_file(path), edit);
}

namespace {

// Every checkout that the path names is asked: a link may lead to another one of the user's.
void refuse_to_leave_checkout(const fs::path& path, const fs::path& file, fs::path within) {
  const auto refuse_outside = [&](const fs::path& directory) {
    // Both sides are resolved before they are compared, so links among the parent directories
    // count too, and a checkout that is itself reached through a link isn't taken for a different
    // place. The file needn't exist yet.
    const fs::path real = fs::weakly_canonical(files::absolutize(file));
    if (files::is_within(real, fs::weakly_canonical(directory))) return;
    throw std::runtime_error(fmt::format("{} leads to {}, outside {}; nothing was written", display_path(path),
                                         display_path(file), display_path(directory)));
  };
  // Comes before the walk, so this limit holds even where the walk ends at once in the home
  // directory.
  if (!within.empty()) refuse_outside(within);
  const char* const home = std::getenv("HOME");
  std::error_code unknown;
  // Walks from the file's directory up to the root. For /home/u/p/.x/s.json with /home/u/p/.git it
  // looks at .x, asks the checkout p and ends at /home/u, if that is HOME.
  for (fs::path directory = files::normalize(path).parent_path(); directory != directory.root_path();
       directory = directory.parent_path()) {
    if (home && directory == files::normalize(home)) return;  // what is in it, its user has linked
    if (fs::exists(directory / ".git", unknown)) refuse_outside(directory);
  }
}

// Nothing when somebody else has changed the file since it was read.
std::optional<SettingsChange> try_change(const fs::path& path, const SettingsEdit& edit,
                                         const SettingsFileOptions& options) {
  using Outcome = SettingsChange::Outcome;
  fs::path file;
  // Sets `file` on the way, because only the text can be returned; the steps below all work on
  // that resolved file.
  const auto old = in_context([&] { return reading(path); },
                              [&] {
                                file = real_file(path);
                                return read_text(file);
                              });
  refuse_to_leave_checkout(path, file, options.within);
  const std::string text = edited(path, old.value_or(""), edit);
  // A missing file equals no text, not even an empty one, so an edit that gives "" still creates
  // the file.
  if (text == old) return SettingsChange{Outcome::unchanged, {}};

  fs::perms mode = old ? fs::status(file).permissions() : fs::perms::unknown;
  // Set before the backup is made, so the copy of a file with secrets is as closed as the file
  // itself.
  if (options.holds_secrets) mode = owner_only;
  files::create_directories(file.parent_path());
  // Must come before the replacement, and saves the text the edit was given rather than reading
  // the file again.
  const fs::path backup = old ? back_up(path, file, *old, mode, options.backups) : fs::path();
  bool is_written = false;
  try {
    is_written = in_context([&] { return "writing " + display_path(path); },
                            [&] { return files::replace_if_still(file, old, text, mode); });
  } catch (...) {
    // What was begun in the file's own place needs its copy.
    if (old && files::read_if_exists(file) == old) fs::remove(backup);
    throw;
  }
  // Nothing was replaced, so the copy serves no one; without this each further try would leave one
  // behind.
  if (!is_written) {
    if (old) fs::remove(backup);
    return std::nullopt;
  }
  return SettingsChange{old ? Outcome::updated : Outcome::created, backup};
}

}  // namespace

// The edit may run up to five times, each time on freshly read text, so it should build its result
// from its argument alone.
SettingsChange change_settings_file(const fs::path& path, const SettingsEdit& edit,
                                    const SettingsFileOptions& options) {
  // Some agents write their settings again and again while they run.
  for (int tries = 0; tries < 5; ++tries)
    if (const auto change = try_change(path, edit, options)) return *change;
  throw std::runtime_error(
      fmt::format("{} was changed by somebody else in the meantime; nothing was written. Run the "
                  "command again",
                  display_path(path)));
}

// Copies the file as it stands, with its permissions, to a place beside it.
fs::path back_up_file(const fs::path& path) {
  return back_up(path, path, files::read(path), fs::status(path).permissions(), {});
}

// Finds copies by the beginning that backup_path gives, so the same `backups` directory must be
// passed as when they were made. The newest comes first.
std::vector<fs::path> backups_of(const fs::path& path, const fs::path& backups) {
  const fs::path beginning = backup_path(path, backups);
  const fs::path folder = beginning.has_parent_path() ? beginning.parent_path() : ".";
  std::vector<std::pair<fs::file_time_type, fs::path>> found;
  std::error_code unreadable;
  // A folder that can't be opened gives an empty list instead of an error.
  for (const fs::directory_entry& entry : fs::directory_iterator(folder, unreadable))
    if (entry.path().filename().native().starts_with(beginning.filename().native()))
      found.emplace_back(entry.last_write_time(unreadable), entry.path());
  std::ranges::sort(found, std::greater());
  std::vector<fs::path> paths;
  for (auto& [time, copy] : found) paths.push_back(std::move(copy));
  return paths;
}

}  // namespace orvane

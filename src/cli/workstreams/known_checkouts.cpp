/*
 * Remembers directories in one note file each, whose path comes from the server and the directory,
 * so that has() need only see whether the file exists. A note also holds a lasting id of the
 * directory, by which former_note recognises one that has been moved. former_tree has to be asked
 * before add, which deletes the former note and writes one for the new place.
 */
#include "cli/workstreams/known_checkouts.h"

#include <algorithm>
#include <functional>
#include <system_error>

#include "base/file_birth.h"
#include "base/files.h"
#include "cli/checkout/checkout.h"
#include "cli/hook/cursor_file.h"
#include "core/data_directory.h"

namespace orvane::cli {

namespace fs = std::filesystem;

KnownCheckouts::KnownCheckouts(const fs::path& data_dir, const ServerTarget& server)
    : folder_(data_dir / data_directory::known_checkouts), server_(display_server_url(server)) {}

fs::path KnownCheckouts::note_on(const fs::path& directory) const {
  return cursor_path(folder_, server_ + "\n" + directory.native());
}

void KnownCheckouts::add(const fs::path& directory) const {
  std::error_code ignored;
  // Before the new note is written, because former_note finds nothing for a directory that has its
  // own.
  if (const auto former = former_note(directory)) fs::remove(*former, ignored);
  write_cursor_file(note_on(directory), {{"server", server_},
                                         {"directory", directory.native()},
                                         {"identity", files::lasting_id(directory)},
                                         {"tree", fingerprints_of(directory).tree}});
}

void KnownCheckouts::forget(const fs::path& directory) const {
  // It may turn up elsewhere.
  const fs::path note = note_on(directory);
  std::error_code ignored;
  // Under the new name has() no longer finds the note, but notes() still does, so former_note can
  // recognise the directory by its id. Without a note the rename fails quietly.
  fs::rename(note, fs::path(note) += ".gone", ignored);
}

bool KnownCheckouts::has(const fs::path& directory) const {
  std::error_code unknown;
  return fs::exists(note_on(directory), unknown);
}

std::vector<fs::path> KnownCheckouts::notes() const {
  std::vector<fs::path> found;
  std::error_code unknown;
  // A folder that does not exist yet gives an empty list, and an error on the way keeps what was
  // found so far.
  for (fs::directory_iterator note(folder_, unknown), end; !unknown && note != end; note.increment(unknown))
    found.push_back(note->path());
  return found;
}

// On the same directory, which no longer stands where it did then.
std::optional<fs::path> KnownCheckouts::former_note(const fs::path& directory) const {
  const std::string identity = has(directory) ? "" : files::lasting_id(directory);
  if (identity.empty()) return std::nullopt;
  for (const fs::path& note : notes()) {
    const json::Value known = read_cursor_file(note);
    // If /a was moved to /b, the note says /a with the id of /b, and /a now has another id or
    // none. Were the id still found at /a, nothing would have moved, and the note would have to
    // stay.
    if (json::text_of(known, "server") == server_ && json::text_of(known, "identity") == identity &&
        files::lasting_id(json::text_of(known, "directory")) != identity)
      return note;
  }
  return std::nullopt;
}

std::optional<std::string> KnownCheckouts::former_tree(const fs::path& directory) const {
  const auto note = former_note(directory);
  return note ? std::optional<std::string>(json::text_of(read_cursor_file(*note), "tree")) : std::nullopt;
}

std::vector<fs::path> KnownCheckouts::list() const {
  std::vector<std::pair<fs::file_time_type, fs::path>> found;
  for (const fs::path& note : notes()) {
    const json::Value known = read_cursor_file(note);
    const fs::path directory = with_names_on_disk(json::text_of(known, "directory"));
    std::error_code gone;
    if (json::text_of(known, "server") == server_ && fs::is_directory(directory, gone))
      found.emplace_back(fs::last_write_time(note, gone), directory);
  }
  // By the time of the note, the newest first; equal times are ordered by path, backwards.
  std::ranges::sort(found, std::greater());
  std::vector<fs::path> directories;
  for (auto& [time, directory] : found) directories.push_back(std::move(directory));
  return directories;
}

}  // namespace orvane::cli

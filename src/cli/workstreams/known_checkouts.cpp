#include "cli/workstreams/known_checkouts.h"

#include <algorithm>
#include <functional>
#include <system_error>

#include "cli/checkout/checkout.h"
#include "cli/hook/cursor_file.h"
#include "core/data_directory.h"

namespace orvane::cli {

namespace fs = std::filesystem;

KnownCheckouts::KnownCheckouts(const fs::path& data_dir, const ServerTarget& server)
    : notes_(data_dir / data_directory::known_checkouts), server_(display_server_url(server)) {}

fs::path KnownCheckouts::note_on(const fs::path& directory) const {
  return cursor_path(notes_, server_ + "\n" + directory.native());
}

void KnownCheckouts::add(const fs::path& directory) const {
  write_cursor_file(note_on(directory), {{"server", server_}, {"directory", directory.native()}});
}

void KnownCheckouts::forget(const fs::path& directory) const {
  std::error_code ignored;
  fs::remove(note_on(directory), ignored);
}

bool KnownCheckouts::has(const fs::path& directory) const {
  std::error_code unknown;
  return fs::exists(note_on(directory), unknown);
}

std::vector<fs::path> KnownCheckouts::list() const {
  std::vector<std::pair<fs::file_time_type, fs::path>> found;
  std::error_code unknown;
  for (fs::directory_iterator note(notes_, unknown), end; !unknown && note != end; note.increment(unknown)) {
    const json::Value known = read_cursor_file(note->path());
    const fs::path directory = with_names_on_disk(json::text_of(known, "directory"));
    std::error_code gone;
    if (json::text_of(known, "server") == server_ && fs::is_directory(directory, gone))
      found.emplace_back(note->last_write_time(gone), directory);
  }
  std::ranges::sort(found, std::greater());
  std::vector<fs::path> directories;
  for (auto& [time, directory] : found) directories.push_back(std::move(directory));
  return directories;
}

}  // namespace orvane::cli

// Hooks run once for each event. In these small files they leave word for the next one how far they
// have read somebody else's file. Losing one costs no more than reading again.
#pragma once

#include <filesystem>
#include <string_view>
#include <utility>
#include <vector>

#include "base/record.h"

namespace orvane::cli {

// "<directory>/<digest of the key>.json"
std::filesystem::path cursor_path(const std::filesystem::path& directory, std::string_view key);

json::Value read_cursor_file(const std::filesystem::path& path);  // null when there is none
// Never throws. Of the files in a directory only the newest ones stay.
void write_cursor_file(const std::filesystem::path& path, const json::Value& cursor, std::size_t most_files = 512);

// A new one when there is none, or none that fits.
template <record::Record Cursor>
Cursor read_cursor(const std::filesystem::path& path) {
  try {
    const json::Value cursor = read_cursor_file(path);
    if (!cursor.is_null()) return record::from_json<Cursor>(cursor);
  } catch (const record::Error&) {
  }
  return {};
}

// How far this hook has read. It counts only once the event with what was read is on the disk: until
// then the next hook has to read it again.
class PendingCursors {
 public:
  void add(std::filesystem::path path, json::Value cursor) {
    cursors_.emplace_back(std::move(path), std::move(cursor));
  }

  void add(PendingCursors others) {
    for (auto& cursor : others.cursors_) cursors_.push_back(std::move(cursor));
  }

  void commit() const {
    for (const auto& [path, cursor] : cursors_) write_cursor_file(path, cursor);
  }

 private:
  std::vector<std::pair<std::filesystem::path, json::Value>> cursors_;
};

}  // namespace orvane::cli

#include "cli/hook/cursor_file.h"

#include <algorithm>
#include <fstream>
#include <functional>
#include <vector>

#include "base/digest.h"
#include "base/files.h"
#include "base/text.h"
#include "base/uuid.h"

namespace orvane::cli {
namespace {

constexpr std::size_t longest_cursor = 256 * 1024;

void remove_oldest(const std::filesystem::path& directory, std::size_t most) {
  std::vector<std::filesystem::directory_entry> entries;
  for (const auto& entry : std::filesystem::directory_iterator(directory))
    if (entry.path().extension() == ".json") entries.push_back(entry);
  if (entries.size() <= most) return;
  std::vector<std::pair<std::filesystem::file_time_type, std::filesystem::path>> files;
  for (const auto& entry : entries) files.emplace_back(entry.last_write_time(), entry.path());
  std::ranges::sort(files, std::greater());
  // Some more than needed: it takes long where there are many.
  for (std::size_t i = most - most / 8; i < files.size(); ++i) std::filesystem::remove(files[i].second);
}

}  // namespace

std::filesystem::path cursor_path(const std::filesystem::path& directory, std::string_view key) {
  return directory / (digest::sha256_hex(key) + ".json");
}

json::Value read_cursor_file(const std::filesystem::path& path) {
  const auto file = files::SharedFile::open(path);
  if (!file || file->size() > longest_cursor) return nullptr;
  return json::parse_or_null(file->read(0, longest_cursor));
}

void write_cursor_file(const std::filesystem::path& path, const json::Value& cursor, std::size_t most_files) {
  // files::replace waits for the disk, which takes longer than all else that a hook does here.
  const std::filesystem::path beside = path.string() + "." + Uuid::generate().text() + ".tmp";
  try {
    const bool is_new = !std::filesystem::exists(path);
    files::create_private_directories(path.parent_path());
    files::create_private_file(beside);
    std::ofstream file(beside, std::ios::binary);
    file.exceptions(std::ios::failbit | std::ios::badbit);
    file << text::to_valid_utf8(json::write(cursor));  // paths may be none
    file.close();
    std::filesystem::rename(beside, path);
    if (is_new) remove_oldest(path.parent_path(), most_files);
  } catch (const std::exception&) {
    std::error_code ignored;
    std::filesystem::remove(beside, ignored);
  }
}

}  // namespace orvane::cli

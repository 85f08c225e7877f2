/*
 * Reads texts that may be missing or unfit, and brings paths into forms that can be compared.
 * `absolutize` asks the disk and follows links, while `normalize` and `is_within` go by the
 * spelling alone. `is_same_file` prefers what the disk says and falls back on `normalize`.
 */
#include "base/files.h"

#include <algorithm>
#include <system_error>

#include "base/text.h"

namespace orvane::files {

std::optional<std::string> read_trimmed(const std::filesystem::path& path) {
  try {
    const auto content = read_if_exists(path);
    if (!content || !text::is_valid_utf8(*content) || text::is_blank(*content)) return std::nullopt;
    return std::string(text::trim(*content));
  } catch (const std::system_error&) {
    return std::nullopt;
  }
}

std::optional<std::string> read_strangers_text(const std::filesystem::path& path, std::size_t most) {
  std::error_code failure;
  const std::filesystem::path file = std::filesystem::canonical(path, failure);
  const auto opened = failure ? std::nullopt : SharedFile::open(file);
  // A file of exactly `most` bytes is still accepted.
  if (!opened || opened->size() > most) return std::nullopt;
  return opened->read(0, most);
}

std::filesystem::path absolutize(const std::filesystem::path& path) {
  std::error_code error;
  // Works only if every part exists. For a new file the folder alone is resolved: with `link`
  // leading to /data, link/new.txt becomes /data/new.txt.
  if (auto whole = std::filesystem::canonical(path, error); !error) return whole;
  // A file that is still to be made.
  if (path.has_parent_path() && path.has_filename()) {
    if (const auto parent = std::filesystem::canonical(path.parent_path(), error); !error)
      return parent / path.filename();
  }
  auto absolute = std::filesystem::absolute(path, error);
  return error ? path : absolute;
}

std::filesystem::path normalize(const std::filesystem::path& path) {
  const std::filesystem::path result = std::filesystem::absolute(path).lexically_normal();
  // "/a/b/../c/" is "/a/c/" by now, and its empty last part is taken off to give "/a/c". The root
  // has no name either, but must stay.
  return result.has_filename() || !result.has_relative_path() ? result : result.parent_path();
}

bool is_same_file(const std::filesystem::path& path, const std::filesystem::path& other) {
  const auto id = file_at(path);
  const auto other_id = file_at(other);
  // Two hard links or two spellings of one file are equal by id. If either has none, only the
  // paths can be compared.
  return id && other_id ? *id == *other_id : normalize(path) == normalize(other);
}

bool is_within(const std::filesystem::path& path, const std::filesystem::path& directory) {
  // Compares whole parts, so "/a/bc" is not within "/a/b", while a directory is within itself. A
  // slash at the end of `directory` would count as an empty part and match nothing below it.
  return std::mismatch(directory.begin(), directory.end(), path.begin(), path.end()).first ==
         directory.end();
}

std::string strip_verbatim_prefix(std::string_view path) {
  constexpr std::string_view prefix = R"(\\?\)";
  if (!path.starts_with(prefix)) return std::string(path);
  const std::string_view rest = path.substr(prefix.size());
  const auto is_letter = [](char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); };
  // `\\?\C:\a` becomes `C:\a`. The size is checked first, as `rest` may be empty.
  if (rest.size() >= 3 && is_letter(rest[0]) && rest.substr(1, 2) == ":\\")
    return std::string(rest);
  // `\\?\UNC\server\share` becomes `\\server\share`.
  if (text::equal_ignoring_ascii_case(rest.substr(0, 4), "UNC\\"))
    return "\\\\" + std::string(rest.substr(4));
  // Other forms have no plain spelling here and keep their prefix.
  return std::string(path);
}

}  // namespace orvane::files

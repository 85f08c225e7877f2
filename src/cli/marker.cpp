/*
 * Looks for `.orvane.toml` in a directory and those above it, and picks single values out of its
 * text. find leaves it to the caller which file will do and goes on upwards past the others. value
 * and quoted share one search by lines, which knows nothing of TOML tables, and differ in how
 * strictly they read what follows the equals sign.
 */
#include "cli/marker.h"

#include <system_error>

#include "base/files.h"
#include "base/text.h"

namespace orvane::cli::marker {
namespace {

namespace fs = std::filesystem;

// A file that cannot be read still counts as found, only without text; is_wanted decides what
// becomes of it.
std::optional<std::string> read_text(const fs::path& file) {
  try {
    return text::to_valid_utf8(files::read(file));
  } catch (const std::system_error&) {
    return std::nullopt;
  }
}

// Gives `read` what stands behind `key =`, until it makes a value of it.
std::optional<std::string> first_value(std::string_view text, std::string_view key,
                                       std::optional<std::string> (*read)(std::string_view rest)) {
  for (std::string_view line : text::split(text, '\n')) {
    while (line.starts_with("\xEF\xBB\xBF")) line.remove_prefix(3);
    line = text::trim(line);
    if (!line.starts_with(key)) continue;
    line = text::trim(line.substr(key.size()));
    // The key must be whole: a search for `project` meets `project_id = 1` too, but there "_id"
    // stands before the equals sign.
    if (!line.starts_with('=')) continue;
    if (auto value = read(text::trim(line.substr(1)))) return value;
  }
  return std::nullopt;
}

}  // namespace

std::optional<File> find(const fs::path& start, const std::optional<fs::path>& home,
                         const fs::path& top, const std::function<bool(const File&)>& is_wanted) {
  // The walk ends at the home directory if it starts within it, otherwise at `top`, and looks into
  // that last directory too. The end is found by comparing paths, so `top` has to be the start or
  // lie above it, written the same way.
  const fs::path last =
      home && files::is_within(start, files::normalize(*home)) ? files::normalize(*home) : top;
  for (fs::path directory = start;; directory = directory.parent_path()) {
    const fs::path path = directory / ".orvane.toml";
    std::error_code missing;
    if (fs::is_regular_file(path, missing)) {
      File file{directory, read_text(path)};
      if (is_wanted(file)) return file;
    }
    if (directory == last) return std::nullopt;
  }
}

// The lenient reading: `key = a # note` gives "a", while a # between quotes is kept. Without a
// closing quote the rest of the line is the value.
std::optional<std::string> value(std::string_view text, std::string_view key) {
  return first_value(text, key, [](std::string_view rest) -> std::optional<std::string> {
    if (rest.starts_with('"')) return std::string(rest.substr(1, rest.find('"', 1) - 1));
    return std::string(text::trim(rest.substr(0, rest.find('#'))));
  });
}

// The strict reading: a bare value or a missing closing quote makes nothing of the line, and the
// search goes on below it.
std::optional<std::string> quoted(std::string_view text, std::string_view key) {
  return first_value(text, key, [](std::string_view rest) -> std::optional<std::string> {
    const std::size_t end = rest.starts_with('"') ? rest.find('"', 1) : rest.npos;
    if (end == rest.npos) return std::nullopt;
    return std::string(rest.substr(1, end - 1));
  });
}

}  // namespace orvane::cli::marker

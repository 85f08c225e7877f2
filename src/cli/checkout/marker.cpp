/*
 * Looks for marker files from a directory upwards and picks single keys out of them line by line,
 * without a TOML parser. find() asks exists_in() for each directory, calls read() where there is a
 * file, and lets the caller's predicate decide whether the search ends there. value() and quoted()
 * share one scan over the lines and differ in what they accept behind the equals sign.
 */
#include "cli/checkout/marker.h"

#include <system_error>

#include "base/files.h"
#include "base/text.h"

namespace orvane::cli::marker {
namespace {

namespace fs = std::filesystem;

// Cloned repositories bring theirs along, and may link it to anything.
constexpr std::size_t most_bytes = 65'536;

// The text in quotes of either kind at the beginning. Nothing without them, or when they don't end.
std::optional<std::string> text_in_quotes(std::string_view rest) {
  const bool is_quoted = rest.starts_with('"') || rest.starts_with('\'');
  // The closing quote has to be of the same kind as the opening one, and no escapes are known. A
  // rest without quotes gets npos too, so one check serves both failures.
  const std::size_t end = is_quoted ? rest.find(rest.front(), 1) : rest.npos;
  if (end == rest.npos) return std::nullopt;
  return std::string(rest.substr(1, end - 1));
}

// Gives `read` what stands behind `key =`, until it makes a value of it.
std::optional<std::string> first_value(std::string_view text, std::string_view key,
                                       std::optional<std::string> (*read)(std::string_view rest)) {
  for (std::string_view line : text::split(text, '\n')) {
    while (line.starts_with("\xEF\xBB\xBF")) line.remove_prefix(3);
    line = text::trim(line);
    // A longer key passes this test as well: for `project`, the line `projects = 1` leaves `s =
    // 1`, which the test for the equals sign turns away.
    if (!line.starts_with(key)) continue;
    line = text::trim(line.substr(key.size()));
    if (!line.starts_with('=')) continue;
    // A line whose form `read` refuses does not end the search, so a later line with the same key
    // may still count.
    if (auto value = read(text::trim(line.substr(1)))) return value;
  }
  return std::nullopt;
}

}  // namespace

bool exists_in(const fs::path& directory) {
  std::error_code failure;
  const fs::file_type type = fs::symlink_status(directory / file_name, failure).type();
  // A status of none means that it could not be determined; of those cases, only a denied
  // permission counts as a file that is there.
  return type != fs::file_type::not_found &&
         (type != fs::file_type::none || failure == std::errc::permission_denied);
}

File read(const fs::path& directory) {
  File file{directory, files::read_strangers_text(directory / file_name, most_bytes)};
  if (file.text) file.text = text::to_valid_utf8(*file.text);
  return file;
}

std::optional<File> find(const fs::path& start, const std::optional<fs::path>& home,
                         const fs::path& top, const std::function<bool(const File&)>& is_wanted) {
  // The loop ends on equality alone, so `top` has to be `start` or one of its parents, spelled the
  // same way.
  const fs::path last =
      home && files::is_within(start, files::normalize(*home)) ? files::normalize(*home) : top;
  for (fs::path directory = start;; directory = directory.parent_path()) {
    if (exists_in(directory)) {
      File file = read(directory);
      if (is_wanted(file)) return file;
    }
    if (directory == last) return std::nullopt;
  }
}

std::optional<std::string> value(std::string_view text, std::string_view key) {
  return first_value(text, key, [](std::string_view rest) -> std::optional<std::string> {
    if (auto quoted = text_in_quotes(rest)) return quoted;
    // Without quotes a # begins a comment: `acme # ours` gives `acme`. A value whose quote never
    // ends arrives here too and keeps that quote.
    return std::string(text::trim(rest.substr(0, rest.find('#'))));
  });
}

std::optional<std::string> quoted(std::string_view text, std::string_view key) {
  return first_value(text, key, text_in_quotes);
}

}  // namespace orvane::cli::marker

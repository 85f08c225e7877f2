/*
 * Keeps one token in two files, plain and as a header line, and changes them together.
 */
#include "cli/server/hook_credentials.h"

#include <fmt/format.h>

#include "base/files.h"

namespace orvane::cli {

namespace fs = std::filesystem;

fs::path hook_token_path(const fs::path& data_dir) {
  return data_dir / "auth-token";
}

std::optional<std::string> read_hook_token(const fs::path& data_dir) {
  return files::read_trimmed(hook_token_path(data_dir));
}

void write_hook_credentials(const fs::path& data_dir, std::string_view token) {
  const fs::path header = data_dir / "auth-header";
  // Read before anything is written: this is what the header goes back to if the token file can't
  // be replaced.
  const std::optional<std::string> old_header = files::read_if_exists(header);
  files::replace(header, fmt::format("Authorization: Bearer {}\n", token));
  try {
    files::replace(hook_token_path(data_dir), token);
  } catch (...) {
    // Where there was no header before, none may stay behind. The first error then goes on to the
    // caller.
    old_header ? files::replace(header, *old_header) : void(fs::remove(header));
    throw;
  }
}

void remove_hook_credentials(const fs::path& data_dir) {
  fs::remove(hook_token_path(data_dir));
  fs::remove(data_dir / "auth-header");
}

}  // namespace orvane::cli

// Files of the user. Whatever this program makes may hold secrets or prompts, so "private" here means:
// only the owner may read it, from the first byte on.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace orvane::files {

// Creates the missing directories of `path`, each with mode 0700. Existing ones stay as they are.
void create_private_directories(const std::filesystem::path& path);

// Creates an empty file with mode 0600; an existing file stays as it is.
void create_private_file(const std::filesystem::path& path);

// The whole file. Throws std::system_error when it cannot be read.
std::string read(const std::filesystem::path& path);

// The whole file, or nothing when there is none. Any other failure throws: an unreadable file is not
// "no file".
std::optional<std::string> read_if_exists(const std::filesystem::path& path);

// The text of a file that holds one value (a token, a setting), without the white space around it.
// Nothing when that leaves nothing, or when the file cannot be read as UTF-8.
std::optional<std::string> read_trimmed(const std::filesystem::path& path);

// Puts `content` in the place of the file, which always holds either the old or the new content,
// whatever happens. A new file gets `mode`, an existing one keeps its own. Missing parent directories
// are created private.
void replace(const std::filesystem::path& path, std::string_view content,
             std::filesystem::perms mode = std::filesystem::perms::owner_read |
                                           std::filesystem::perms::owner_write);

// Adds `content` to the end of the file, in one piece even when other processes do the same. A new file
// gets mode 0600, missing parent directories are created private. Safe where everybody may create files:
// it follows no link, and writes into nothing that another user has put there to read along.
void append(const std::filesystem::path& path, std::string_view content);

// The path from the root, without links as far as it exists. Never fails.
std::filesystem::path absolutize(const std::filesystem::path& path);

// The path from the root, with links in it left as they are and without "/" at its end.
std::filesystem::path normalize(const std::filesystem::path& path);

// Whether the path is the directory or something in it, by the names alone.
bool is_within(const std::filesystem::path& path, const std::filesystem::path& directory);

// Windows writes some paths with a prefix that most programs do not take: \\?\C:\x is C:\x, and
// \\?\UNC\server\share is \\server\share. Every other text stays as it is.
std::string strip_verbatim_prefix(std::string_view path);

}  // namespace orvane::files

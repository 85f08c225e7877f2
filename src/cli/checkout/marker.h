// The file .orvane.toml, by which a checkout says where its memory belongs:
//
//   workspace = "acme"
//   project = "api"
//
// Agents' hooks read it in shell scripts, line by line. So does this, for it to mean the same to
// all.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace orvane::cli::marker {

constexpr std::string_view file_name = ".orvane.toml";

struct File {
  std::filesystem::path directory;
  std::optional<std::string> text;  // nothing when it can't be read
};

// Whether the directory has one, though it may not be readable: a link that leads nowhere also says
// that there are rules. Nobody may take them for none.
bool exists_in(const std::filesystem::path& directory);
// To be called where one exists.
File read(const std::filesystem::path& directory);

// The nearest one that is wanted, from `start` up to the home. Outside the home, where no settings
// of the user are to be expected, up to `top`.
std::optional<File> find(const std::filesystem::path& start,
                         const std::optional<std::filesystem::path>& home,
                         const std::filesystem::path& top,
                         const std::function<bool(const File&)>& is_wanted);

// What the first line `key = ...` says, in quotes or without.
std::optional<std::string> value(std::string_view text, std::string_view key);
// What the first line `key = "..."` or `key = '...'` says. Other forms don't count.
std::optional<std::string> quoted(std::string_view text, std::string_view key);

}  // namespace orvane::cli::marker

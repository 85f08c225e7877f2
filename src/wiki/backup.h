// The whole memory in one packed file, as `orvane backup` fetches it and `orvane restore` brings it
// back:
//
//   wiki/...           its files, with the history in wiki/.git
//   db/memory.sqlite   the database
//   config.toml        where it lies in the data directory
//
// Nobody waits while it is made, and what moves meanwhile is in it as it was before, rows and files alike. A page that
// changes meanwhile may have a newer file than row: a start on the restored memory reads it like one that was killed.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include "base/archive.h"
#include "base/files.h"
#include "wiki/wiki.h"

namespace orvane::backup {

// Years of memory: a page may have a hundred versions, each with two objects in the history.
inline constexpr archive::Limits limits{.members = 1'000'000'000,
                                        .one_member = std::uint64_t(1) << 50,
                                        .all_members = std::uint64_t(1) << 52,
                                        .noun = "backup"};

struct Packed {
  std::uint64_t files = 0;  // of the wiki
  // Below the wiki: links, what the system does not let us read, and names that no archive can
  // hold. People have such things in their folders, and no other file may suffer from it.
  std::vector<std::string> left_out{};
};

// Of a running server, into a file without a name: it takes room in the data directory until
// whoever holds it lets go.
struct Sendable : Packed {
  files::SharedFile archive;
};
Sendable pack(const std::filesystem::path& data_dir, Wiki& wiki);

// Of a memory that no server has open, into a new private file.
Packed pack_at_rest(const std::filesystem::path& data_dir, const std::filesystem::path& archive);

}  // namespace orvane::backup

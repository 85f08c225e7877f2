// Packed files that a server makes for whoever asks: backups and exports.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string_view>

#include "base/archive.h"
#include "cli/line/invocation.h"
#include "cli/server/client.h"

namespace orvane::cli {

// Asks by POST, and puts the answer into a file that only its owner can read. The file is replaced when all of the
// answer is there and whole; until then, and after each failure, it holds what it held. `look` sees each member.
// What the server has left out is noted on standard error. Returns the size of the file.
std::uint64_t download(ServerClient& server, std::string_view route, const QueryPairs& pairs,
                       const std::filesystem::path& to, const archive::Limits& limits, const Invocation& invocation,
                       const std::function<void(const archive::Member&)>& look);

}  // namespace orvane::cli

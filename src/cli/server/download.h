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

// Asks by POST, and puts the answer into a file that only its owner can read. The file is replaced
// when all of the answer is there and whole; until then, and after each failure, it holds what it
// held. What the server has to say of it is noted on standard error by the message `note`. `look`
// sees each member. Returns the size.
std::uint64_t download(ServerClient& server, std::string_view route, const QueryPairs& pairs,
                       const std::filesystem::path& to, const archive::Limits& limits,
                       const Invocation& invocation, std::string_view note,
                       const std::function<void(const archive::Member&)>& look);

}  // namespace orvane::cli

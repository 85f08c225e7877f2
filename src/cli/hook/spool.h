// Events of agents that wait on the disk until the server has them. A hook only writes its event here:
// its agent waits for it, and the server may be slow, or not there. Drains (cli/hook/drain.h) bring the
// events in.
//
//   <data>/hook-spool/1712345678901-018ebd2c-....json
//
// Each file is one event. The names sort by the time of their making; a name that ends in ".tmp" is
// still being written, or was when its writer died. Agents' plugins write such files too, so their form
// must stay.
#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

#include "base/record.h"

namespace orvane::cli::spool {

enum class AuthMode {
  token,  // the one that stands in the entry
  login,  // that of the person who is signed in when the event is sent (cli/stored_login.h)
  none,
};
const record::Names& names_of(AuthMode);

struct Entry {
  std::string url;   // of the `/hook` route, with all that the query says of the event
  std::string body;  // the payload, as JSON
  std::uint64_t created_ms = 0;
  AuthMode auth_mode = AuthMode::none;
  std::optional<std::string> token;
  std::uint32_t attempts = 0;          // that failed because of this event
  std::optional<std::string> profile;  // the server's name, where a checkout has chosen one

  static const record::Table& table();
};

// Keeps the event, whatever happens from here on: it will be stored once, however often it must be
// sent. Returns how many wait now. Nothing when there were too many: then the event is lost, and its
// user should be told. Throws when it can't be written.
std::optional<std::size_t> add(const std::filesystem::path& data_dir, Entry entry);

std::filesystem::path directory(const std::filesystem::path& data_dir);

}  // namespace orvane::cli::spool

// Events of agents that wait on the disk until the server has them. A hook only writes its event here:
// its agent waits for it, and the server may be slow, or not there. Drains (cli/hook/drain.h) bring the
// events in.
//
//   <data>/hook-spool/1712345678901-018ebd2c-....json
//
// Each file is one event. The names sort by the time of their making; one that ends in ".tmp" is still
// being written, or was when its writer died. Agents' plugins write such files too, so their form must
// stay.
#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/record.h"

namespace orvane::cli::spool {

enum class AuthMode {
  token,  // the one in the entry
  login,  // that of the person who is signed in when the event is sent (cli/stored_login.h)
  none,
};
const record::Names& names_of(AuthMode);

struct Entry {
  std::string url;   // of the server's route /hook, with all that the query says of the event
  std::string body;  // the payload, as JSON
  std::uint64_t created_ms = 0;
  AuthMode auth_mode = AuthMode::none;
  std::optional<std::string> token;
  std::uint32_t attempts = 0;          // that failed although the server took other events
  std::optional<std::string> profile;  // the server's name, where the checkout has chosen one

  static const record::Table& table();
};

std::filesystem::path directory(const std::filesystem::path& data_dir);

// Keeps the event, whatever happens from here on, a power cut too: it will be stored once, however often it
// must be sent.
// Returns how many wait now. Nothing when there were too many: then the event is lost, and its user should
// be told. Throws when it can't be written.
std::optional<std::size_t> add(const std::filesystem::path& data_dir, Entry entry);

// --- For drains ----------------------------------------------------------------------------------

// Oldest first. Puts among them what writers that have died left behind.
std::vector<std::filesystem::path> list(const std::filesystem::path& data_dir);
std::size_t count(const std::filesystem::path& data_dir);

// Nothing when the file holds no event that could be sent: it is damaged, or older than a week.
std::optional<Entry> read(const std::filesystem::path& file);

// Counts an attempt. Returns false when that was the last one; 0 attempts are any number.
bool try_again(const std::filesystem::path& file, std::uint32_t most_attempts);

}  // namespace orvane::cli::spool

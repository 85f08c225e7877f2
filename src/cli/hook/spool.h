// Events of agents that wait on the disk until their server has them. A hook only writes its event here:
// its agent waits for it, and the server may be slow, or not there. Drains (cli/hook/drain.h) bring the
// events in.
//
//   <data>/hook-spool/5f1c0a.../1712345678901-018ebd2c-....json
//
// Each file is one event, and each server has a folder of its own: one that takes nothing costs the others
// neither time nor room. Names sort by the time of their making; one that ends in ".tmp" is still being
// written, or was when its writer died. Agents' plugins, which don't know the folders, write such files
// beside them, so their form must stay.
#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"
#include "core/sanitize.h"

namespace orvane::cli::spool {

enum class AuthMode {
  token,  // the one in the entry, which somebody has named for it
  login,  // as `none`: older hooks told them apart
  none,   // what this machine has for the server when the event is sent (cli/server/credentials.h)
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

  std::string_view server() const;  // its URL, with the base path
  static const record::Table& table();
};

std::filesystem::path directory(const std::filesystem::path& data_dir);
// Where the events for a server wait. `profile` is empty where no checkout has chosen it.
std::filesystem::path queue(const std::filesystem::path& data_dir, std::string_view server,
                            std::string_view profile);

// For each server: some weeks of a busy agent. More would fill the disk of somebody who has given orvane up.
constexpr std::size_t most_entries = 10'000;

struct Waiting {
  std::size_t events = 0;
  std::uint64_t oldest_ms = 0;  // when the first of them was made
};
Waiting waiting_in(const std::filesystem::path& queue);
// How often they have been sent in vain.
std::uint64_t attempts_in(const std::filesystem::path& queue);
// For all servers.
std::size_t count(const std::filesystem::path& data_dir);

// Keeps the event, whatever happens from here on, a power cut too: it will be stored once, however often it
// must be sent. Returns what waits for the same server now. Throws when it can't be kept, and says why.
Waiting add(const std::filesystem::path& data_dir, Entry entry);

// Takes over what has waited for one server in the data directory of a sandbox, to be sent with the key that was in there:
// an agent may have written anything. Returns how many events those were.
std::size_t take_over(const std::filesystem::path& sandbox, std::string_view server, const std::string& key,
                      std::string_view profile, const std::filesystem::path& data_dir);

// --- For drains ----------------------------------------------------------------------------------

// The queues of all servers, with what plugins have written in its place. Returns how many files held no
// event that could be sent, and are gone.
std::size_t sort_into_queues(const std::filesystem::path& data_dir);
std::vector<std::filesystem::path> queues(const std::filesystem::path& data_dir);

// Oldest first. Puts among them what writers that have died left behind.
std::vector<std::filesystem::path> list(const std::filesystem::path& queue);

// Nothing when the file holds no event that could be sent.
std::optional<Entry> read(const std::filesystem::path& file);

// Counts an attempt. Returns false when that was the last one; 0 attempts are any number, and so are those of the first
// minutes.
bool try_again(const std::filesystem::path& file, std::uint32_t most_attempts);

// To be told each time that a server has taken nothing, or something. Gives up the events that it did not
// take on seven different days, and returns how many those were. Days on which nobody tried don't count:
// people go on holiday.
std::size_t note_failure(const std::filesystem::path& queue);
void note_success(const std::filesystem::path& queue);

// Takes the secrets out of the events that have to wait. Most of them are with their server in a moment, which does
// the same, and their agent doesn't wait for it.
void clean(const std::filesystem::path& queue, const Sanitizer& sanitizer);

}  // namespace orvane::cli::spool

#include "cli/hook/spool.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <stdexcept>
#include <system_error>

#include "base/files.h"
#include "base/time.h"
#include "base/uuid.h"
#include "core/agents/payload.h"

namespace orvane::cli::spool {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

// Some weeks of a busy agent. More would fill the disk of somebody who has given orvane up.
constexpr std::size_t most_entries = 10'000;
// What the server takes in one request.
constexpr std::size_t most_bytes = 10'485'760;
constexpr std::uint64_t longest_wait_ms = 7 * 24 * 60 * 60 * 1000;
// No hook lives that long.
constexpr auto longest_writing = 5min;

std::uint64_t now_ms() {
  return static_cast<std::uint64_t>(now_micros() / 1000);
}

// A writer has died with its event in a file that has no final name yet. One that is not whole is found
// out when it is read.
void finish(const fs::path& unfinished) {
  std::error_code failure;
  const auto written = fs::last_write_time(unfinished, failure);
  if (failure || fs::file_time_type::clock::now() - written < longest_writing) return;
  const fs::path file = fs::path(unfinished).replace_extension();
  if (file.extension() == ".json" && !fs::exists(file, failure))
    fs::rename(unfinished, file, failure);
  else
    fs::remove(unfinished, failure);
}

}  // namespace

const record::Names& names_of(AuthMode) {
  using enum AuthMode;
  static const record::Names names("SpoolAuthMode",
                                   {{token, "static"}, {login, "oidc"}, {none, "none"}});
  return names;
}

const record::Table& Entry::table() {
  static const auto table = record::Table::of<Entry>("SpoolEntry", {
      record::required<&Entry::url>("url"),
      record::required<&Entry::body>("body"),
      record::required<&Entry::created_ms>("created_ms"),
      record::required<&Entry::auth_mode>("auth_mode"),
      record::optional<&Entry::token>("token").left_out().holds_secrets(),
      record::defaulted<&Entry::attempts>("attempts"),
      record::optional<&Entry::profile>("profile").left_out(),
  });
  return table;
}

fs::path directory(const fs::path& data_dir) {
  return data_dir / "hook-spool";
}

std::optional<std::size_t> add(const fs::path& data_dir, Entry entry) {
  const std::string id = Uuid::generate().text();
  // By this the server knows the event when it comes again.
  if (entry.url.find("ingest_key=") == std::string::npos)
    entry.url += (entry.url.find('?') == std::string::npos ? "?ingest_key=" : "&ingest_key=") + id;
  if (entry.token) entry.auth_mode = AuthMode::token;
  entry.created_ms = now_ms();
  const std::string content = json::write(record::to_json(entry));
  if (content.size() > most_bytes)
    throw std::runtime_error("hook spool entry exceeds its byte limit");

  files::create_private_directories(directory(data_dir));
  const std::size_t waiting = count(data_dir);
  if (waiting >= most_entries) return std::nullopt;
  const files::Directory spool(directory(data_dir));
  const std::string name = fmt::format("{:013}-{}.json", entry.created_ms, id);
  const std::string unfinished = name + ".tmp";
  spool.write_new(unfinished, content, fs::perms::owner_read | fs::perms::owner_write);
  try {
    spool.rename(unfinished, spool, name);
  } catch (...) {
    spool.remove(unfinished);
    throw;
  }
  spool.flush();
  return waiting + 1;
}

std::vector<fs::path> list(const fs::path& data_dir) {
  const auto files = [&] { return fs::directory_iterator(directory(data_dir)); };
  for (const fs::directory_entry& file : files())
    if (file.path().extension() == ".tmp") finish(file.path());
  std::vector<fs::path> entries;
  for (const fs::directory_entry& file : files())
    if (file.path().extension() == ".json") entries.push_back(file.path());
  std::ranges::sort(entries);
  return entries;
}

std::size_t count(const fs::path& data_dir) {
  std::size_t entries = 0;
  if (!fs::exists(directory(data_dir))) return entries;
  for (const fs::directory_entry& file : fs::directory_iterator(directory(data_dir)))
    if (file.path().native().ends_with(".json")) ++entries;
  return entries;
}

std::optional<Entry> read(const fs::path& file) {
  if (fs::file_size(file) > most_bytes) return std::nullopt;
  const std::string content = files::read(file);
  try {
    auto entry = record::from_json<Entry>(json::parse(content));
    if (entry.created_ms + longest_wait_ms < now_ms()) return std::nullopt;
    json::Value payload = parse_payload(entry.body);
    // The agent's whole answer, which plugins leave in. What may be kept of it stands elsewhere.
    if (payload.is_object()) {
      payload.get_object().erase("last_assistant_message");
      payload.get_object().erase("prompt_response");
    }
    entry.body = json::write(payload);
    return entry;
  } catch (const json::ParseError&) {
    return std::nullopt;
  } catch (const record::Error&) {
    return std::nullopt;
  }
}

bool try_again(const fs::path& file, std::uint32_t most_attempts) {
  std::optional<Entry> entry = read(file);
  if (!entry) return false;
  ++entry->attempts;
  if (most_attempts != 0 && entry->attempts >= most_attempts) return false;
  files::replace(file, json::write(record::to_json(*entry)));
  return true;
}

}  // namespace orvane::cli::spool

#include "cli/hook/spool.h"

#include <fmt/format.h>

#include <stdexcept>

#include "base/files.h"
#include "base/time.h"
#include "base/uuid.h"

namespace orvane::cli::spool {
namespace {

namespace fs = std::filesystem;

// Some weeks of a busy agent. More would fill the disk of somebody who has given orvane up.
constexpr std::size_t most_entries = 10'000;
// What the server takes in one request.
constexpr std::size_t most_bytes = 10'485'760;

std::size_t count(const fs::path& spool) {
  std::size_t entries = 0;
  for (const fs::directory_entry& file : fs::directory_iterator(spool))
    if (file.path().extension() == ".json") ++entries;
  return entries;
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
      record::optional<&Entry::token>("token").left_out(),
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
  entry.created_ms = static_cast<std::uint64_t>(now_micros() / 1000);
  // By this the server knows the event when it comes again.
  if (entry.url.find("ingest_key=") == std::string::npos)
    entry.url += (entry.url.find('?') == std::string::npos ? "?ingest_key=" : "&ingest_key=") + id;
  const std::string content = json::write(record::to_json(entry));
  if (content.size() > most_bytes)
    throw std::runtime_error("hook spool entry exceeds its byte limit");

  files::create_private_directories(directory(data_dir));
  const std::size_t waiting = count(directory(data_dir));
  if (waiting >= most_entries) return std::nullopt;
  const files::Directory spool(directory(data_dir));
  const std::string name = fmt::format("{:013}-{}.json", entry.created_ms, id);
  const std::string unfinished = name + ".tmp";
  // What the server has stored may go with a power cut too (store/store.cpp): to wait for the disk would
  // cost the agent half of the time that its hook may take, for nothing.
  spool.write_new(unfinished, content, fs::perms::owner_read | fs::perms::owner_write, false);
  try {
    spool.rename(unfinished, spool, name);
  } catch (...) {
    spool.remove(unfinished);
    throw;
  }
  return waiting + 1;
}

}  // namespace orvane::cli::spool

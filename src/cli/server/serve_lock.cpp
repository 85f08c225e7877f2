/*
 * Lets one server at a time run on a data directory, by a lock on one file and a note about its
 * holder in another. acquire_serve_lock() takes the lock and notes the process id, and
 * announce_server() adds the URL later. The lock alone decides whether a server runs:
 * serving_process(), serving_url() and is_starting() go by the note only while is_served() finds
 * the lock taken.
 */
#include "cli/server/serve_lock.h"

#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <stdexcept>
#include <system_error>

#include "base/disk.h"
#include "base/error.h"
#include "base/files.h"
#include "base/log.h"
#include "base/text.h"

namespace orvane::cli {
namespace {

constexpr log::Target log_serve{"orvane_cli::commands::serve"};

std::filesystem::path lock_path(const std::filesystem::path& data_dir) { return data_dir / ".serve.lock"; }

// Other programs read "pid=..." from its first line; "url=..." may follow. It outlives its server, so it is
// only a hint.
std::filesystem::path holder_path(const std::filesystem::path& data_dir) { return data_dir / ".serve.lock.holder"; }

void write_holder(const std::filesystem::path& data_dir, const std::string& more = "") {
  try {
    // The whole file is replaced, so the pid is written again each time, and a `url=` line that
    // isn't passed in is gone.
    files::replace(holder_path(data_dir), fmt::format("pid={}\n{}", ::getpid(), more));
  } catch (const std::exception&) {
    // The lock counts, not its label.
  }
}

std::optional<std::string> said_by_holder(const std::filesystem::path& data_dir, std::string_view label) {
  const std::string holder = files::read_trimmed(holder_path(data_dir)).value_or("");
  for (const std::string_view line : text::split(holder, '\n'))
    if (line.starts_with(label) && is_served(data_dir)) return std::string(line.substr(label.size()));
  return std::nullopt;
}

// Commands and hooks take the lock for a moment to see whether somebody has it.
constexpr std::chrono::milliseconds longest_look{300};

}  // namespace

std::optional<FileLock> acquire_serve_lock(const std::filesystem::path& data_dir, bool force) {
  // Comes before anything is created, since that would fail on such a disk with a less helpful
  // message.
  if (is_on_read_only_disk(data_dir))
    throw std::runtime_error(fmt::format(
        "the disk of {} is read-only, so nothing can be kept there: Linux makes it so after an error, and `dmesg` says which",
        data_dir.string()));
  in_context([&] { return fmt::format("creating data directory {}", data_dir.string()); },
             [&] { files::create_private_directories(data_dir); });
  const std::filesystem::path path = lock_path(data_dir);
  in_context([&] { return fmt::format("opening serve lock {}", path.string()); },
             [&] { files::create_private_file(path); });

  std::optional<FileLock> lock;
  try {
    // A single try could mistake a passing is_served() in another process for a server, hence the
    // wait of up to 300 ms.
    lock = FileLock::lock_before(std::chrono::steady_clock::now() + longest_look, path);
  } catch (const std::system_error& error) {
    // Here locking itself failed. A lock that somebody else has is no exception but leaves `lock`
    // empty.
    log_serve.warn("cannot lock the data directory; running without the single-instance guard",
                   {{"lock", path.string()}, {"error", error.what()}});
    return std::nullopt;
  }
  if (lock) {
    // Also drops the URL of an earlier server. Until announce_server() is called, serving_url()
    // then finds none.
    write_holder(data_dir);
    log_serve.info("single-instance serve lock held", {{"lock", path.string()}});
    return lock;
  }

  std::string holder = files::read_trimmed(holder_path(data_dir)).value_or("");
  // Keeps the first line, "pid=...". Without a line break find() returns npos, and min() leaves
  // the text whole.
  holder.resize(std::min(holder.find('\n'), holder.size()));
  if (force) {
    log_serve.warn("another process holds the serve lock; continuing unguarded per --force",
                   {{"lock", path.string()}, {"holder", holder}});
    // Nothing is returned here and after a failed lock too, so for the caller an empty result
    // means "run unguarded", not "stop".
    return std::nullopt;
  }
  throw std::runtime_error(fmt::format(
      "another orvane serve process appears to be using {} ({}); two servers on one data directory "
      "corrupt wiki and index state — stop the other process, or pass --force if you are certain it is "
      "gone",
      data_dir.string(), holder.empty() ? "holder unknown" : holder));
}

void announce_server(const std::filesystem::path& data_dir, const std::string& url) {
  write_holder(data_dir, fmt::format("url={}\n", url));
}

// Leaves the holder's note alone, and lets an error from locking reach the caller, where
// acquire_serve_lock() would go on without a lock.
std::optional<FileLock> lock_out_servers(const std::filesystem::path& data_dir) {
  files::create_private_directories(data_dir);
  return FileLock::lock_before(std::chrono::steady_clock::now() + longest_look, lock_path(data_dir));
}

bool is_served(const std::filesystem::path& data_dir) {
  try {
    // Where there is no file, nobody has the lock. One that is gained here is a temporary and is
    // let go at the end of the statement.
    return std::filesystem::exists(lock_path(data_dir)) && !FileLock::try_lock(lock_path(data_dir));
  } catch (const std::system_error&) {
    return true;
  }
}

std::optional<std::string> serving_process(const std::filesystem::path& data_dir) {
  return said_by_holder(data_dir, "pid=");
}

bool is_starting(const std::filesystem::path& data_dir) {
  constexpr std::chrono::minutes longest_start{10};
  std::error_code unknown;
  // The note's age stands for the server's. Written three minutes ago with a pid and no URL, it
  // means "starting"; after ten minutes, or if its time can't be read, it doesn't.
  const auto began = std::filesystem::last_write_time(holder_path(data_dir), unknown);
  return !unknown && std::filesystem::file_time_type::clock::now() - began < longest_start && serving_process(data_dir) &&
         !serving_url(data_dir);
}

std::optional<std::string> serving_url(const std::filesystem::path& data_dir) {
  return said_by_holder(data_dir, "url=");
}

}  // namespace orvane::cli

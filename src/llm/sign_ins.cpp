/*
 * Reads and changes the file of sign-ins, which several processes share. Storing and removing take
 * the file's lock, read the entries afresh and write them back. A renewal takes the entry's lock
 * first, lets the caller's change run, and takes the file's lock just to compare and write. What
 * could not be written is kept in memory for the whole process, and later reads and renewals start
 * from it.
 */
#include "llm/sign_ins.h"

#include <algorithm>
#include <fmt/format.h>
#include <map>
#include <mutex>
#include <system_error>
#include <utility>

#include "base/file_lock.h"
#include "base/files.h"
#include "base/log.h"
#include "llm/error.h"

namespace orvane::llm {
namespace {

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

constexpr log::Target log_sign_ins{"orvane_llm::sign_ins"};

template <class... Values>
[[noreturn]] void refuse(fmt::format_string<Values...> text, Values&&... values) {
  throw LlmError(LlmError::Kind::auth, fmt::format(text, std::forward<Values>(values)...));
}

// A missing file gives null, which later means that nobody has signed in; a file that can't be
// read or parsed is an error.
json::Value read_file(const fs::path& file) {
  try {
    const auto text = files::read_if_exists(file);
    return text ? json::parse(*text) : json::Value();
  } catch (const std::system_error& error) {
    refuse("read auth file {}: {}", file.string(), error.code().message());
  } catch (const json::ParseError& error) {
    refuse("parse auth file {}: {}", file.string(), error.what());
  }
}

json::Object read_entries(const fs::path& file) {
  json::Value entries = read_file(file);
  if (entries.is_null()) return {};
  // Stops a change here, before anything is written over a file of another shape.
  if (!entries.is_object()) refuse("auth file {} must contain a JSON object", file.string());
  return std::move(entries.get_object());
}

void write_entries(const fs::path& file, const json::Object& entries) {
  try {
    // Behind a link the tokens would stay where they are.
    const fs::path real = fs::is_symlink(file) ? fs::weakly_canonical(file) : file;
    // No entries means no file, so the last one to sign out leaves none behind.
    if (entries.empty()) {
      fs::remove(real);
      return;
    }
    files::replace(real, json::write_pretty(entries));
    std::error_code ignored;  // some write it by hand, readable for all
    fs::permissions(real, fs::perms::owner_read | fs::perms::owner_write, ignored);
  } catch (const std::system_error& error) {
    refuse("{} auth file {}: {}", entries.empty() ? "remove" : "write", file.string(),
           error.code().message());
  }
}

// Of the whole file, or of one entry's renewal.
FileLock lock(const fs::path& file, const Waiting& patience, std::string_view entry = "") {
  // For "auth.json" this is "auth.json.lock", and for its entry "a" it is "auth.json.a.lock", so
  // renewals of different entries don't wait for each other.
  const fs::path lock_file =
      fmt::format("{}{}{}.lock", file.string(), entry.empty() ? "" : ".", entry);
  try {
    files::create_private_directories(file.parent_path());
    // Waits in slices of 100 ms to notice a stop in between. The test at the end grants one
    // attempt even if `patience.end` has passed, which value_of relies on.
    do {
      if (patience.stop.stop_requested()) throw Stopped();
      const auto soon = Clock::now() + std::chrono::milliseconds(100);
      if (auto lock = FileLock::lock_before(std::min(soon, patience.end), lock_file))
        return *std::move(lock);
    } while (Clock::now() < patience.end);
  } catch (const std::system_error& error) {
    refuse("lock auth file {}: {}", file.string(), error.code().message());
  }
  throw LlmError(LlmError::Kind::auth,
                 fmt::format("auth file {} is in use by another process", file.string()),
                 {.failure_class = FailureClass::transient});
}

json::Value entry_in(const json::Value& entries, std::string_view name) {
  const json::Value* entry = json::find(entries, name);
  return entry ? *entry : json::Value();
}

// --- What the disk has refused -------------------------------------------------------------------

// All users of one file in this process share it: the old refresh token is worth nothing any more.
class Unsaved {
 public:
  // `stored`, or what has taken its place here. Another process may have stored a newer one.
  json::Value newest(const fs::path& file, std::string_view name, const json::Value& stored) {
    const std::lock_guard guard(lock_);
    const auto found = entries_.find(key(file, name));
    // The first of the pair is what the disk held when saving failed. If "1" was renewed to "12",
    // this gives "12" while the disk still says "1"; once it says "3", that counts.
    return found != entries_.end() && found->second.first == stored ? found->second.second : stored;
  }
  void keep(const fs::path& file, std::string_view name, const json::Value& stored,
            const json::Value& entry) {
    const std::lock_guard guard(lock_);
    entries_.insert_or_assign(key(file, name), std::pair(stored, entry));
  }
  void forget(const fs::path& file, std::string_view name) {
    const std::lock_guard guard(lock_);
    entries_.erase(key(file, name));
  }

 private:
  using Key = std::pair<std::string, std::string>;
  static Key key(const fs::path& file, std::string_view name) {
    return {file.string(), std::string(name)};
  }

  std::mutex lock_;
  std::map<Key, std::pair<json::Value, json::Value>> entries_;
};

Unsaved& unsaved() {
  static Unsaved instance;
  return instance;
}

}  // namespace

void SignIns::refuse_entry(std::string_view name, const record::Error& error) {
  refuse("parse {} auth entry: {}", name, error.what());
}

// Reads without a lock. When memory holds a newer entry, it tries to save it through a renewal
// that changes nothing, with a single attempt at the entry's lock; if that throws, the caller
// still gets the newer entry.
json::Value SignIns::value_of(std::string_view name) const {
  const json::Value stored = entry_in(read_file(file_), name);
  const json::Value newest = unsaved().newest(file_, name, stored);
  if (newest == stored) return stored;
  try {
    return renew_value(name, {.end = Clock::now()}, [](const json::Value& entry) { return entry; });
  } catch (const LlmError&) {
    return newest;
  }
}

void SignIns::store(std::string_view name, const json::Value& entry) const {
  // Held from reading to writing; otherwise an entry that someone else stores in between would be
  // overwritten.
  const FileLock guard = lock(file_, {});
  json::Object entries = read_entries(file_);
  entries[name] = entry;
  write_entries(file_, entries);
}

void SignIns::remove(std::string_view name) const {
  const FileLock guard = lock(file_, {});
  json::Object entries = read_entries(file_);
  if (!entries.contains(name)) return;
  entries.stable_erase(name);
  write_entries(file_, entries);
}

json::Value SignIns::renew_value(std::string_view name, const Waiting& patience,
                                 const Change& change) const {
  const FileLock turn = lock(file_, patience, name);
  // Read after the lock is taken: whoever held it before may have renewed the entry, and its old
  // token would be useless.
  const json::Value stored = entry_in(read_entries(file_), name);
  if (stored.is_null()) return stored;
  // Runs without the file's lock, as it may take long. What it throws goes to the caller, with
  // nothing stored or kept.
  json::Value entry = change(unsaved().newest(file_, name, stored));
  if (entry == stored) return entry;
  try {
    const FileLock guard = lock(file_, {});
    json::Object entries = read_entries(file_);
    // Someone signed in or out during the change. Their entry is returned, null if it is gone, and
    // the renewed one is discarded.
    if (const json::Value latest = entry_in(entries, name); latest != stored) return latest;
    entries[name] = entry;
    write_entries(file_, entries);
    unsaved().forget(file_, name);
  } catch (const LlmError& error) {
    log_sign_ins.warn("a renewed sign-in can't be stored; it is lost when this process ends",
                      {{"entry", name}, {"error", error.detail()}});
    // Paired with what the disk holds, not with the entry that was changed, so a second failure in
    // a row still matches in Unsaved::newest.
    unsaved().keep(file_, name, stored, entry);
  }
  return entry;
}

}  // namespace orvane::llm

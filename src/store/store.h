// The database, and the only ways to it:
//
//   auto page = store.read([&](db::Connection& db) { return pages::latest(db, scope, path); });
//   store.write("delete_page", [&](db::Connection& db) { pages::remove(db, scope, path); });
//
// What is done inside stands in the module of the thing it is about, as functions that take the
// connection. They never call `read` or `write` themselves: four nested reads, or one nested write,
// would wait for each other for ever, so both refuse it.
//
// One thread writes, because SQLite lets only one connection write at a time: with a queue before it no
// caller ever meets "database is locked", and writes keep their order. Readers see the last commit and
// wait for no writer.
#pragma once

#include <condition_variable>
#include <deque>
#include <exception>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <type_traits>
#include <vector>

#include "base/files.h"
#include "base/sqlite.h"
#include "store/access.h"
#include "store/errors.h"
#include "store/kept_tables.h"

namespace orvane {

struct SchemaVersion {
  int applied;    // the last migration that the database has gone through
  int supported;  // the last one that this program knows
};

// Only reads. Empty where no store was ever opened.
std::optional<SchemaVersion> inspect_schema_version(const std::filesystem::path& data_dir);

// What SQLite finds wrong in the file of a database that nobody serves; nothing where it is sound or
// missing. Reads all of it.
std::optional<std::string> find_damage(const std::filesystem::path& data_dir);

class Store {
 public:
  // Opens or creates `<data_dir>/db/memory.sqlite` and brings it up to date.
  explicit Store(const std::filesystem::path& data_dir, AccessMode new_projects = AccessMode::open);
  // Opens a restored backup: one without a database is refused, where the constructor would create it.
  static Store open_snapshot(const std::filesystem::path& data_dir);
  // Finishes what was queued, as `close` does, however long it takes.
  ~Store();
  Store(const Store&) = delete;
  Store& operator=(const Store&) = delete;

  // Runs `body` on the calling thread, inside one read transaction: all its statements see the same
  // state. Waits while four others read.
  template <class Body>
  auto read(Body&& body) {
    return answer_of<Body>([&](const Work& work) { run_read(work); }, body);
  }

  // Runs `body` on the writer thread, inside one immediate transaction, and waits for its answer.
  // An exception undoes all that the body did; so does `db.roll_back_at_end()`, which keeps the answer.
  // `name` is what logs show of a write that fails. What was written survives a power cut once this returns.
  template <class Body>
  auto write(std::string_view name, Body&& body) {
    return answer_of<Body>([&](const Work& work) { run_write(name, work, Kind::lasting); }, body);
  }

  // The same for counts and the like, which nobody relies on: a power cut may take the last of them, and no
  // search waits for the disk.
  template <class Body>
  auto write_note(std::string_view name, Body&& body) {
    return answer_of<Body>([&](const Work& work) { run_write(name, work, Kind::note); }, body);
  }

  // The same without a transaction, for the few statements that SQLite refuses inside one (VACUUM).
  template <class Body>
  auto write_outside_transaction(std::string_view name, Body&& body) {
    return answer_of<Body>([&](const Work& work) { run_write(name, work, Kind::outside_transaction); }, body);
  }

  // Lets the writer finish its queue, empties the write-ahead log and ends the thread; later calls fail.
  // Returns false when that takes longer than `grace`.
  bool close(std::chrono::milliseconds grace);

  // How many writes wait or run.
  std::size_t write_queue() const;
  // Callers wait while this many are queued, so that a burst cannot fill the memory.
  static constexpr std::size_t most_queued_writes = 1024;

  // What SQLite says of a file that a bad disk or another program has damaged; nothing as long as
  // nobody has met such a place.
  std::optional<std::string> damage() const;
  // Looks for them in the whole file, which takes a while.
  void look_for_damage();

  const std::filesystem::path& path() const { return path_; }
  // Whether the database that is open is still the one at its path. What is written to one that was
  // moved, replaced or deleted would be lost with the next start, so writes fail then.
  bool is_in_place() const { return files::file_at(path_) == database_; }
  // Whom projects admit that are created from now on, for the operations that create them.
  AccessMode new_projects() const { return new_projects_; }

 private:
  using Work = std::function<void(db::Connection&)>;
  struct Write;
  enum class Kind { lasting, note, outside_transaction };

  // Carries the body's answer past the type-erased call.
  template <class Body, class Run>
  static auto answer_of(Run&& run, Body& body) {
    using Answer = std::invoke_result_t<Body&, db::Connection&>;
    if constexpr (std::is_void_v<Answer>) {
      run([&](db::Connection& db) { body(db); });
    } else {
      std::optional<Answer> answer;
      run([&](db::Connection& db) { answer.emplace(body(db)); });
      return std::move(*answer);
    }
  }

  // With the store's own errors, of which it remembers the grave ones.
  void attend(const std::function<void()>& work) const;
  void note_damage(std::string_view what) const;

  void run_read(const Work& work);
  void run_write(std::string_view name, const Work& work, Kind kind);
  // The first in the queue, and those behind it that can share its transaction. Each is undone alone when
  // it fails, and answered after the commit, which costs several times what an ordinary write does.
  std::vector<Write*> next_writes() const;
  void run(db::Connection& db, const std::vector<Write*>& writes) const;
  static void run_nested(db::Connection& db, Write& write);
  void write_until_closed(std::unique_ptr<db::Connection> connection);

  std::unique_ptr<db::Connection> take_reader();
  void give_back(std::unique_ptr<db::Connection> reader);

  const std::filesystem::path path_;
  const AccessMode new_projects_;
  std::optional<files::FileId> database_;  // since it was opened
  KeptTables kept_;                        // the writer's

  // Each lock is held for a few instructions only, and never both.
  std::mutex readers_lock_;
  std::condition_variable reader_free_;
  std::vector<std::unique_ptr<db::Connection>> idle_readers_;
  int readers_in_use_ = 0;
  bool readers_closed_ = false;

  mutable std::mutex damage_lock_;
  mutable std::optional<std::string> damage_;

  mutable std::mutex writes_lock_;
  std::condition_variable work_arrived_;  // for the writer: also when closing begins
  std::condition_variable room_;          // for callers before a full queue
  std::condition_variable writer_gone_;
  std::deque<Write*> writes_;  // each lives on the stack of its waiting caller
  bool closing_ = false;
  bool writer_ended_ = false;
  std::thread writer_;
};

}  // namespace orvane

#include "store/store.h"

#include <pthread.h>
#include <sqlite3.h>

#include <algorithm>
#include <chrono>

#include "base/files.h"
#include "base/log.h"
#include "base/text.h"
#include "store/migrations.h"

namespace orvane {
namespace {

constexpr log::Target log_store{"orvane_store"};
constexpr log::Target log_writer{"orvane_store::writer"};

constexpr int most_readers = 4;

// Whether this thread is inside `read` or `write`.
thread_local bool inside_store = false;

struct Inside {
  Inside() {
    if (std::exchange(inside_store, true))
      throw std::logic_error("a store operation must use the connection it was given");
  }
  ~Inside() { inside_store = false; }
};

std::filesystem::path database_of(const std::filesystem::path& data_dir) {
  return data_dir / "db" / "memory.sqlite";
}

void configure(db::Connection& db) {
  db.script(
      "PRAGMA busy_timeout = 5000;"
      "PRAGMA cache_size = -65536;"  // 64 MiB
      "PRAGMA temp_store = MEMORY;");
}

bool tells_damage(const db::Error& error) {
  const int code = error.code() & 0xFF;
  return code == SQLITE_CORRUPT || code == SQLITE_NOTADB;
}

// The database's own failures get the store's name; errors of the operations stay as they are.
void with_store_errors(const std::function<void()>& work) {
  try {
    work();
  } catch (const db::Error& error) {
    throw StoreError(
        tells_damage(error) ? StoreError::Kind::damaged : StoreError::Kind::sqlite, error.what());
  }
}

// There is room for them if there is any for the database. For the whole process, so the first database decides.
void keep_temporary_files_in(const std::filesystem::path& folder) {
  static const bool is_set = [&] {
    sqlite3_temp_directory = sqlite3_mprintf("%s", folder.c_str());
    return true;
  }();
  static_cast<void>(is_set);
}

std::unique_ptr<db::Connection> open_for_writing(const std::filesystem::path& path, KeptTables& kept) {
  if (files::create_private_file(path)) files::Directory(path.parent_path()).flush();
  auto db = std::make_unique<db::Connection>(path, db::Connection::Mode::create);
  db->script("PRAGMA busy_timeout = 5000");  // the first statement below may have to wait already
  db->script(
      "PRAGMA journal_mode = WAL;"
      "PRAGMA journal_size_limit = 67108864;");  // 64 MiB
  configure(*db);
  // What a write can take back (see `run_nested`) would otherwise be a list in memory, which SQLite walks through after
  // every statement: large changes take many times as long.
  keep_temporary_files_in(path.parent_path());
  db->script("PRAGMA temp_store = FILE");
  // Not for readers: each write by another connection makes them map the file anew, and then a search
  // takes ten times as long.
  db->script("PRAGMA mmap_size = 1073741824");  // 1 GiB
  // A rebuilt table would otherwise take along every row that refers to it. Inside the migrations'
  // transactions the setting could not be changed.
  db->script("PRAGMA foreign_keys = OFF");
  const bool is_new = migrations::applied_version(*db) == 0;
  migrations::run(*db);
  if (is_new) kept.take_over(*db);
  db->script(
      "PRAGMA foreign_keys = ON;"
      "PRAGMA analysis_limit = 400;"
      "PRAGMA optimize;");
  migrations::complete_data(*db);
  kept.watch(*db);
  kept.save(*db);
  return db;
}

// Takes the write-ahead log into the data file, as far as no reader needs it any more.
void empty_log(db::Connection& db) {
  try {
    db.script("PRAGMA wal_checkpoint(TRUNCATE)");
  } catch (const db::Error& error) {
    log_writer.warn("write-ahead log was not emptied", {{"error", error.what()}});
  }
}

// SQLite begins its log anew once no reader needs it. With readers that follow closely on each other
// that moment never came: the log grew to 34 GB in ten minutes, and a search took seconds. While the
// log is emptied, new readers do without it.
class LogLimit {
 public:
  explicit LogLimit(const std::filesystem::path& database) : log_(database.string() + "-wal") {}

  void keep(db::Connection& db) {
    if (size() < most_) return;
    db.script("PRAGMA busy_timeout = 100");
    empty_log(db);
    db.script("PRAGMA busy_timeout = 5000");
    // A reader that takes its time, such as a backup, must not hold up each write.
    most_ = std::max(usual, 2 * size());
  }

 private:
  static constexpr std::uintmax_t usual = 16 << 20;

  std::uintmax_t size() const {
    std::error_code error;
    const std::uintmax_t size = std::filesystem::file_size(log_, error);
    return error ? 0 : size;
  }

  const std::filesystem::path log_;
  std::uintmax_t most_ = usual;
};

}  // namespace

struct Store::Write {
  const std::string_view name;
  const Work& work;
  const Kind kind;
  bool done = false;
  std::exception_ptr failure{};
  std::optional<std::string> damage{};  // of the database, that it has met
  std::condition_variable answered{};  // one for each: an answer wakes its caller and nobody else

  // In the handler of `error`.
  void fail(const std::exception& error) {
    failure = std::current_exception();
    log_writer.debug("write failed", {{"op", name}, {"error", error.what()}});
  }
};

std::optional<SchemaVersion> inspect_schema_version(const std::filesystem::path& data_dir) {
  const std::filesystem::path path = database_of(data_dir);
  if (!std::filesystem::is_regular_file(std::filesystem::symlink_status(path))) return std::nullopt;
  int applied = 0;
  with_store_errors([&] {
    db::Connection db(path, db::Connection::Mode::read_only);
    db.script("PRAGMA busy_timeout = 5000");
    applied = migrations::applied_version(db);
  });
  if (applied == 0) return std::nullopt;
  return SchemaVersion{applied, migrations::newest_version()};
}

static std::optional<std::string> find_damage(db::Connection& db) {
  const auto found = db.value<std::string>("PRAGMA quick_check(1)");
  return found == "ok" ? std::nullopt : std::optional(text::collapse_white_space(found));
}

std::optional<std::string> find_damage(const std::filesystem::path& data_dir) {
  const std::filesystem::path path = database_of(data_dir);
  if (!std::filesystem::is_regular_file(std::filesystem::symlink_status(path))) return std::nullopt;
  try {
    db::Connection db(path, db::Connection::Mode::read_only);
    return find_damage(db);
  } catch (const db::Error& error) {
    return tells_damage(error) ? std::optional<std::string>(error.what()) : std::nullopt;
  }
}

Store Store::open_snapshot(const std::filesystem::path& data_dir) {
  if (!inspect_schema_version(data_dir)) throw StoreError(StoreError::Kind::uninitialized_snapshot);
  return Store(data_dir);
}

Store::Store(const std::filesystem::path& data_dir, AccessMode new_projects)
    : path_(database_of(data_dir)), new_projects_(new_projects), kept_(path_) {
  files::create_private_directories(path_.parent_path());
  std::unique_ptr<db::Connection> connection;
  with_store_errors([&] { connection = open_for_writing(path_, kept_); });
  database_ = files::file_at(path_);
  writer_ = std::thread([this, connection = std::move(connection)]() mutable {
    pthread_setname_np(pthread_self(), "orvane-writer");
    write_until_closed(std::move(connection));
  });
}

Store::~Store() {
  close(std::chrono::milliseconds(0));
  writer_.join();
}

bool Store::close(std::chrono::milliseconds grace) {
  {
    const std::lock_guard lock(readers_lock_);
    readers_closed_ = true;
    idle_readers_.clear();
  }
  reader_free_.notify_all();

  std::unique_lock lock(writes_lock_);
  closing_ = true;
  work_arrived_.notify_one();
  room_.notify_all();
  return writer_gone_.wait_for(lock, grace, [&] { return writer_ended_; });
}

std::size_t Store::write_queue() const {
  const std::lock_guard lock(writes_lock_);
  return writes_.size();
}

// --- Damage --------------------------------------------------------------------------------------

std::optional<std::string> Store::damage() const {
  const std::lock_guard lock(damage_lock_);
  return damage_;
}

void Store::look_for_damage() {
  if (const auto found = read([](db::Connection& db) { return orvane::find_damage(db); }))
    note_damage(*found);
}

void Store::attend(const std::function<void()>& work) const {
  with_store_errors([&] {
    try {
      work();
    } catch (const db::Error& error) {
      if (tells_damage(error)) note_damage(error.what());
      throw;
    }
  });
}

void Store::note_damage(std::string_view what) const {
  {
    const std::lock_guard lock(damage_lock_);
    if (std::exchange(damage_, what)) return;
  }
  log_store.error(StoreError(StoreError::Kind::damaged, what).what());
}

// --- Reading -------------------------------------------------------------------------------------

void Store::run_read(const Work& work) {
  const Inside inside;
  attend([&] {
    std::unique_ptr<db::Connection> reader = take_reader();
    try {
      reader->transaction("BEGIN", [&] { work(*reader); });
    } catch (...) {
      give_back(std::move(reader));
      throw;
    }
    give_back(std::move(reader));
  });
}

std::unique_ptr<db::Connection> Store::take_reader() {
  {
    std::unique_lock lock(readers_lock_);
    reader_free_.wait(lock, [&] { return readers_closed_ || readers_in_use_ < most_readers; });
    if (readers_closed_) throw StoreError(StoreError::Kind::reader_closed);
    ++readers_in_use_;
    if (!idle_readers_.empty()) {
      // The one used last has the warmest cache.
      std::unique_ptr<db::Connection> reader = std::move(idle_readers_.back());
      idle_readers_.pop_back();
      return reader;
    }
  }
  try {
    auto reader = std::make_unique<db::Connection>(path_, db::Connection::Mode::read_only);
    configure(*reader);
    return reader;
  } catch (...) {
    give_back(nullptr);
    throw;
  }
}

void Store::give_back(std::unique_ptr<db::Connection> reader) {
  {
    const std::lock_guard lock(readers_lock_);
    --readers_in_use_;
    if (reader && !readers_closed_) idle_readers_.push_back(std::move(reader));
  }
  reader_free_.notify_one();
}

// --- Writing -------------------------------------------------------------------------------------

void Store::run_write(std::string_view name, const Work& work, Kind kind) {
  const Inside inside;
  Write write{.name = name, .work = work, .kind = kind};
  std::unique_lock lock(writes_lock_);
  room_.wait(lock, [&] { return closing_ || writes_.size() < most_queued_writes; });
  if (closing_) throw StoreError(StoreError::Kind::writer_closed);
  writes_.push_back(&write);
  work_arrived_.notify_one();
  write.answered.wait(lock, [&] { return write.done; });
  lock.unlock();
  if (write.failure) std::rethrow_exception(write.failure);
}

std::vector<Store::Write*> Store::next_writes() const {
  // They share one flush, which takes as long as ten or twenty of them. With more, the first would wait longer
  // for the others than for the disk.
  constexpr std::ptrdiff_t most_together = 64;
  const auto first = writes_.begin();
  const auto last = first + std::min(std::ssize(writes_), most_together);
  const auto loner = std::ranges::find(first, last, Kind::outside_transaction, &Write::kind);
  return {first, std::max(loner, first + 1)};
}

void Store::run(db::Connection& db, const std::vector<Write*>& writes) const {
  const Inside inside;
  const auto expect_in_place = [&] {
    if (is_in_place()) return;
    throw StoreError(StoreError::Kind::io,
                     fmt::format("the database is no longer at {}: it was moved or replaced while the "
                                 "server was running. Restart the server",
                                 path_.string()));
  };
  try {
    attend([&] {
      // Whoever gets an answer may forget what they wrote: hooks delete their files. So the commit waits for
      // the disk. With NORMAL a power cut took up to half a minute.
      const bool are_notes = std::ranges::all_of(
          writes, [](const Write* write) { return write->kind == Kind::note; });
      db.script(are_notes ? "PRAGMA synchronous = NORMAL" : "PRAGMA synchronous = FULL");
      if (writes.front()->kind == Kind::outside_transaction) {
        expect_in_place();
        return writes.front()->work(db);
      }
      db.transaction("BEGIN IMMEDIATE", [&] {
        for (Write* write : writes) {
          run_nested(db, *write);
          if (write->damage) note_damage(*write->damage);
        }
        expect_in_place();  // as late as possible
      });
    });
  } catch (const std::exception& error) {
    for (Write* write : writes) write->fail(error);
  }
}

void Store::run_nested(db::Connection& db, Write& write) {
  try {
    with_store_errors([&] {
      try {
        db.nested([&] { write.work(db); });
      } catch (const db::Error& error) {
        if (tells_damage(error)) write.damage = error.what();
        throw;
      }
    });
  } catch (const std::exception& error) {
    // After some errors (a full disk) SQLite undoes the whole transaction, and all in it have failed.
    if (sqlite3_get_autocommit(db.handle()) != 0) throw;
    write.fail(error);
  }
}

void Store::write_until_closed(std::unique_ptr<db::Connection> connection) {
  db::Connection& db = *connection;
  LogLimit log_limit(path_);
  std::unique_lock lock(writes_lock_);
  for (;;) {
    work_arrived_.wait(lock, [&] { return closing_ || !writes_.empty(); });
    if (writes_.empty()) break;
    const std::vector<Write*> writes = next_writes();
    lock.unlock();
    run(db, writes);
    lock.lock();
    writes_.erase(writes_.begin(), writes_.begin() + std::ssize(writes));
    room_.notify_all();
    for (Write* write : writes) {
      write->done = true;
      write->answered.notify_one();  // under the lock: the caller's stack holds it
    }
    lock.unlock();
    kept_.save(db);
    log_limit.keep(db);
    lock.lock();
  }
  lock.unlock();

  empty_log(db);
  connection.reset();
  log_writer.debug("writer thread exiting cleanly");
  lock.lock();
  writer_ended_ = true;
  writer_gone_.notify_all();
}

}  // namespace orvane

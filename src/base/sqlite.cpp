/*
 * Runs statements through SQLite's C interface and turns its error codes into exceptions. A query
 * takes a prepared statement from the connection's cache, binds its values and hands it to a Rows,
 * which steps through it and resets it when destroyed. The cache and the running Rows share
 * ownership of a statement, and the use count tells whether it is free. Transactions and nested
 * savepoints share one flag that asks for a rollback, which each level saves or clears for itself.
 */
#include "base/sqlite.h"

#include <fmt/format.h>
#include <sqlite3.h>

#include <algorithm>
#include <cstring>
#include <utility>

#include "base/fts_relevance.h"

namespace orvane::db {
namespace {

// More texts than any connection uses in turn; beyond it the cache starts anew.
constexpr std::size_t most_kept_statements = 256;

// The connection keeps the code and message of its latest failed call, so this must run before any
// other call on it. Without a connection only the general text for the code is available.
[[noreturn]] void fail(sqlite3* connection, int code) {
  if (!connection) throw Error(code, sqlite3_errstr(code));
  throw Error(sqlite3_extended_errcode(connection), sqlite3_errmsg(connection));
}

[[noreturn]] void refuse_column(sqlite3_stmt* statement, int column, std::string_view wanted) {
  // Indexed by SQLite's type codes, which run from 1 for an integer to 5 for null; the empty entry
  // fills place 0.
  constexpr std::string_view names[] = {"", "Integer", "Real", "Text", "Blob", "Null"};
  throw Error(SQLITE_MISMATCH,
              fmt::format("Invalid column type {} at index: {}, name: {}, expected {}",
                          names[sqlite3_column_type(statement, column)], column,
                          sqlite3_column_name(statement, column), wanted));
}

// Null, or a text that is no id, gives NULL instead of an error, so a comparison with it matches
// no row.
void uuid_function(sqlite3_context* context, int, sqlite3_value** arguments) {
  const auto* text = reinterpret_cast<const char*>(sqlite3_value_text(arguments[0]));
  const auto id = text ? Uuid::parse(text) : std::nullopt;
  if (!id) return sqlite3_result_null(context);
  sqlite3_result_blob(context, id->bytes.data(), static_cast<int>(id->bytes.size()),
                      SQLITE_TRANSIENT);
}

void uuid_text_function(sqlite3_context* context, int, sqlite3_value** arguments) {
  Uuid id;
  // The length is checked before the copy into the fixed array. Null has a length of 0 and so
  // gives NULL as well.
  if (sqlite3_value_bytes(arguments[0]) != static_cast<int>(id.bytes.size()))
    return sqlite3_result_null(context);
  std::memcpy(id.bytes.data(), sqlite3_value_blob(arguments[0]), id.bytes.size());
  const std::string text = id.text();
  sqlite3_result_text(context, text.c_str(), static_cast<int>(text.size()), SQLITE_TRANSIENT);
}

}  // namespace

// --- Rows ----------------------------------------------------------------------------------------

bool Row::is_null(int column) const {
  return sqlite3_column_type(statement_, column) == SQLITE_NULL;
}

std::int64_t Row::integer(int column) const {
  // The type is checked first because SQLite would otherwise convert silently: the text 'abc'
  // would be read as 0.
  if (sqlite3_column_type(statement_, column) != SQLITE_INTEGER)
    refuse_column(statement_, column, "Integer");
  return sqlite3_column_int64(statement_, column);
}

double Row::real(int column) const {
  const int type = sqlite3_column_type(statement_, column);
  // Whole numbers are accepted too: an expression may give the integer 3 where 3.0 is meant.
  if (type != SQLITE_FLOAT && type != SQLITE_INTEGER) refuse_column(statement_, column, "Real");
  return sqlite3_column_double(statement_, column);
}

std::string_view Row::text(int column) const {
  if (sqlite3_column_type(statement_, column) != SQLITE_TEXT)
    refuse_column(statement_, column, "Text");
  const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement_, column));
  // The length is asked for after the text, so that it counts the bytes of the UTF-8 form just
  // fetched.
  return {text, static_cast<std::size_t>(sqlite3_column_bytes(statement_, column))};
}

std::span<const std::uint8_t> Row::blob(int column) const {
  if (sqlite3_column_type(statement_, column) != SQLITE_BLOB)
    refuse_column(statement_, column, "Blob");
  const auto* bytes = static_cast<const std::uint8_t*>(sqlite3_column_blob(statement_, column));
  return {bytes, static_cast<std::size_t>(sqlite3_column_bytes(statement_, column))};
}

Uuid Row::uuid(int column) const {
  const auto bytes = blob(column);
  Uuid id;
  // Null and other types were refused by blob() already; only a wrong length is left to catch.
  if (bytes.size() != id.bytes.size()) {
    throw Error(SQLITE_MISMATCH,
                fmt::format("malformed record in store: invalid uuid bytes: invalid length: expected "
                            "16 bytes, found {}",
                            bytes.size()));
  }
  std::ranges::copy(bytes, id.bytes.begin());
  return id;
}

// row_ reads statement_, not the moved-from parameter. This works because statement_ is declared
// before row_ and so is initialized first.
Rows::Rows(sqlite3* connection, std::shared_ptr<sqlite3_stmt> statement)
    : connection_(connection), statement_(std::move(statement)), row_(statement_.get()) {}

Rows::~Rows() {
  // A Rows that was moved from owns no statement any more.
  if (!statement_) return;
  // Without the reset, a half-read statement would keep its read lock and refuse new values. Its
  // result repeats the error of the last step, which next() has thrown already. Clearing the
  // bindings frees the copied values and keeps them out of the next use.
  sqlite3_reset(statement_.get());
  sqlite3_clear_bindings(statement_.get());
}

// Not to be called again after false: SQLite would then start the statement from the beginning.
bool Rows::next() {
  const int code = sqlite3_step(statement_.get());
  if (code == SQLITE_ROW) return true;
  if (code != SQLITE_DONE) fail(connection_, code);
  return false;
}

// --- The connection ------------------------------------------------------------------------------

Connection::Connection(const std::filesystem::path& path, Mode mode) {
  // SQLite counts the memory that it takes, under a lock that all connections share. Nobody asks.
  [[maybe_unused]] static const int counts_memory = sqlite3_config(SQLITE_CONFIG_MEMSTATUS, 0);
  // NOMUTEX leaves out the connection's own lock, so two threads must not use it at the same time.
  // EXRESCODE makes the calls return extended codes.
  int flags = SQLITE_OPEN_NOMUTEX | SQLITE_OPEN_EXRESCODE;
  if (mode == Mode::read_only) flags |= SQLITE_OPEN_READONLY | SQLITE_OPEN_URI;
  else flags |= SQLITE_OPEN_READWRITE;
  if (mode == Mode::create) flags |= SQLITE_OPEN_CREATE;
  const int code = sqlite3_open_v2(path.c_str(), &handle_, flags, nullptr);
  if (code == SQLITE_OK) {
    // Deterministic lets SQLite compute a call with constant arguments once instead of for each
    // row.
    constexpr int kind = SQLITE_UTF8 | SQLITE_DETERMINISTIC;
    sqlite3_create_function(handle_, "uuid", 1, kind, nullptr, uuid_function, nullptr, nullptr);
    sqlite3_create_function(handle_, "uuid_text", 1, kind, nullptr, uuid_text_function, nullptr,
                            nullptr);
    add_relevance_functions(handle_);
    return;
  }
  // A failed open usually still leaves a handle, which holds the message. The text is copied
  // before the handle is closed, and closed it must be here, as no destructor runs after a
  // constructor that throws.
  const std::string message = handle_ ? sqlite3_errmsg(handle_) : sqlite3_errstr(code);
  sqlite3_close_v2(std::exchange(handle_, nullptr));
  throw Error(code, fmt::format("{}: {}", message, path.string()));
}

Connection::~Connection() {
  // The kept statements are finalized before the connection closes. If a Rows still holds one,
  // sqlite3_close_v2 puts off the real closing until that one is gone.
  statements_.clear();
  sqlite3_close_v2(handle_);
}

std::shared_ptr<sqlite3_stmt> Connection::prepare(std::string_view sql) {
  std::string text(sql);
  // A use count of 1 means that only the cache holds the statement. Inside a loop over the same
  // text it is 2, and a second statement is made.
  const auto kept = statements_.find(text);
  // A statement that is running already (a query inside the loop over the same query) is prepared anew.
  if (kept != statements_.end() && kept->second.use_count() == 1) return kept->second;

  sqlite3_stmt* statement = nullptr;
  const char* rest = nullptr;
  const int code = sqlite3_prepare_v3(handle_, sql.data(), static_cast<int>(sql.size()),
                                      SQLITE_PREPARE_PERSISTENT, &statement, &rest);
  if (code != SQLITE_OK) fail(handle_, code);
  // Owned before the check below; finalizing a null statement does nothing. SQLite reports success
  // with no statement for a text of mere blanks or comments.
  std::shared_ptr<sqlite3_stmt> owner(statement, sqlite3_finalize);
  if (!statement) throw Error(SQLITE_MISUSE, "the statement is empty");
  // A second statement for a text already kept stays out of the cache and is finalized with its
  // last user.
  if (kept == statements_.end()) {
    // This drops only the cache's share: statements that are still running live on in their Rows.
    if (statements_.size() >= most_kept_statements) statements_.clear();
    statements_.emplace(std::move(text), owner);
  }
  return owner;
}

void Connection::script(std::string_view sql) {
  // sqlite3_exec needs a terminating zero, which a view does not promise.
  const std::string text(sql);
  if (const int code = sqlite3_exec(handle_, text.c_str(), nullptr, nullptr, nullptr);
      code != SQLITE_OK)
    fail(handle_, code);
}

// Counts the rows of the latest INSERT, UPDATE or DELETE. Other statements, such as BEGIN or a
// SELECT, leave the old number standing.
int Connection::changes() const { return sqlite3_changes(handle_); }
std::int64_t Connection::last_row_id() const { return sqlite3_last_insert_rowid(handle_); }

void Connection::transaction(const char* begin, const std::function<void()>& body) {
  rolls_back_ = false;
  // Outside the try on purpose: if BEGIN fails because a transaction is open already, that outer
  // one must not be rolled back here.
  run(begin);
  try {
    body();
    // A COMMIT that fails, on a busy database for instance, also reaches the catch and is rolled
    // back.
    run(rolls_back_ ? "ROLLBACK" : "COMMIT");
  } catch (...) {
    // SQLite ends the transaction by itself after some errors (a full disk).
    if (sqlite3_get_autocommit(handle_) == 0) script("ROLLBACK");
    throw;
  }
}

void Connection::nested(const std::function<void()>& body) {
  // The outer request is put aside, so that roll_back_at_end() within this body undoes this body
  // alone. If the outer body had asked before, the flag is true again afterwards and its
  // transaction still rolls back everything, this part included.
  const bool rolls_back_all = std::exchange(rolls_back_, false);
  // The same name serves at every depth, as SQLite takes the most recent savepoint of that name.
  run("SAVEPOINT nested");
  try {
    body();
    // The body has caught an error after which SQLite ends the transaction. What it did since then would stay.
    if (sqlite3_get_autocommit(handle_) != 0)
      throw Error(SQLITE_ABORT_ROLLBACK, "the whole transaction was undone, as it is when the disk is full");
    // ROLLBACK TO undoes the changes but leaves the savepoint open, so the RELEASE below is needed
    // in either case.
    if (rolls_back_) run("ROLLBACK TO nested");
  } catch (...) {
    // Once SQLite has ended the transaction, the savepoint is gone too and naming it would be a
    // new error that hides the first.
    if (sqlite3_get_autocommit(handle_) == 0) script("ROLLBACK TO nested; RELEASE nested");
    rolls_back_ = rolls_back_all;
    throw;
  }
  run("RELEASE nested");
  rolls_back_ = rolls_back_all;
}

void Connection::bind(sqlite3_stmt* statement, int index, std::nullptr_t) {
  if (const int code = sqlite3_bind_null(statement, index); code != SQLITE_OK) fail(handle_, code);
}
void Connection::bind(sqlite3_stmt* statement, int index, std::int64_t value) {
  if (const int code = sqlite3_bind_int64(statement, index, value); code != SQLITE_OK)
    fail(handle_, code);
}
void Connection::bind(sqlite3_stmt* statement, int index, double value) {
  if (const int code = sqlite3_bind_double(statement, index, value); code != SQLITE_OK)
    fail(handle_, code);
}
// Texts and bytes are copied: a statement may outlive the caller's temporary.
void Connection::bind(sqlite3_stmt* statement, int index, std::string_view value) {
  const char* text = value.data() ? value.data() : "";  // a null pointer would bind NULL
  if (const int code = sqlite3_bind_text64(statement, index, text, value.size(), SQLITE_TRANSIENT,
                                           SQLITE_UTF8);
      code != SQLITE_OK)
    fail(handle_, code);
}
void Connection::bind(sqlite3_stmt* statement, int index, std::span<const std::uint8_t> value) {
  // As with texts, an empty span without a pointer is stored as an empty blob, not as NULL.
  const void* bytes = value.data() ? static_cast<const void*>(value.data()) : "";
  if (const int code = sqlite3_bind_blob64(statement, index, bytes, value.size(), SQLITE_TRANSIENT);
      code != SQLITE_OK)
    fail(handle_, code);
}

}  // namespace orvane::db

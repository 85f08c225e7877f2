// One connection to an SQLite database, and statements in the text of their module:
//
//   auto name = db.one<std::string>("SELECT name FROM workspaces WHERE id = ?1", id);
//   for (const db::Row& row : db.query("SELECT id, title FROM pages WHERE project_id = ?1", project))
//     pages.push_back({row.get<Uuid>(0), row.get<std::string>(1)});
//   int changed = db.run("DELETE FROM links WHERE from_page_id = ?1", page);
//
// Values are always bound, never written into the text. Statements are prepared once for each
// connection and kept, so a statement's text should be a constant.
//
// Ids are stored as bytes. Where a text names one, uuid(text) gives it to a statement, or null;
// uuid_text(id) gives the text.
#pragma once

#include <concepts>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <vector>

#include "base/uuid.h"

struct sqlite3;
struct sqlite3_stmt;

namespace orvane::db {

class Error : public std::runtime_error {
 public:
  Error(int code, const std::string& message) : std::runtime_error(message), code_(code) {}
  int code() const { return code_; }  // SQLite's extended result code
  bool is_constraint() const { return (code_ & 0xFF) == 19; }

 private:
  int code_;
};

// Bytes as they are stored, where a text would be read as UTF-8.
using Blob = std::vector<std::uint8_t>;

class Row {
 public:
  // Null becomes an empty optional; any other type that does not fit is an Error.
  template <class T>
  T get(int column) const;

 private:
  friend class Rows;
  friend class Connection;
  explicit Row(sqlite3_stmt* statement) : statement_(statement) {}

  bool is_null(int column) const;
  std::int64_t integer(int column) const;
  double real(int column) const;
  std::string_view text(int column) const;
  std::span<const std::uint8_t> blob(int column) const;
  Uuid uuid(int column) const;

  sqlite3_stmt* statement_;
};

// The rows of a running statement, read one by one. The statement is free for its next use when this
// is destroyed.
class Rows {
 public:
  Rows(sqlite3* connection, std::shared_ptr<sqlite3_stmt> statement);
  Rows(Rows&&) = default;
  Rows& operator=(Rows&&) = default;
  ~Rows();

  // Goes on to the next row; false at the end.
  bool next();
  const Row& row() const { return row_; }

  struct Iterator {
    Rows* rows;
    const Row& operator*() const { return rows->row(); }
    Iterator& operator++() {
      if (!rows->next()) rows = nullptr;
      return *this;
    }
    bool operator==(const Iterator& other) const { return rows == other.rows; }
  };
  Iterator begin() { return {next() ? this : nullptr}; }
  Iterator end() { return {nullptr}; }

 private:
  sqlite3* connection_;
  std::shared_ptr<sqlite3_stmt> statement_;
  Row row_;
};

class Connection {
 public:
  enum class Mode { read_only, read_write, create };

  // `path` may be ":memory:" and, to read only, a URI of SQLite ("file:/a.db?immutable=1").
  Connection(const std::filesystem::path& path, Mode mode);
  ~Connection();
  Connection(const Connection&) = delete;
  Connection& operator=(const Connection&) = delete;

  template <class... Values>
  Rows query(std::string_view sql, const Values&... values) {
    std::shared_ptr<sqlite3_stmt> statement = prepare(sql);
    int index = 0;
    (bind(statement.get(), ++index, values), ...);
    return Rows(handle_, std::move(statement));
  }

  // Runs a statement that gives no rows. Returns how many rows it changed.
  template <class... Values>
  int run(std::string_view sql, const Values&... values) {
    query(sql, values...).next();
    return changes();
  }

  // The first column of the first row, if there is one.
  template <class T, class... Values>
  std::optional<T> one(std::string_view sql, const Values&... values) {
    Rows rows = query(sql, values...);
    return rows.next() ? std::optional<T>(rows.row().template get<T>(0)) : std::nullopt;
  }

  // The first column of the one row that the statement always gives (a count, an EXISTS).
  template <class T, class... Values>
  T value(std::string_view sql, const Values&... values) {
    Rows rows = query(sql, values...);
    if (!rows.next()) throw Error(0, "Query returned no rows");
    return rows.row().template get<T>(0);
  }

  // The first column of every row.
  template <class T, class... Values>
  std::vector<T> all(std::string_view sql, const Values&... values) {
    std::vector<T> result;
    for (const Row& row : query(sql, values...)) result.push_back(row.template get<T>(0));
    return result;
  }

  // Runs several statements, separated by semicolons, without values.
  void script(std::string_view sql);

  int changes() const;
  std::int64_t last_row_id() const;

  // Runs `body` between `begin` ("BEGIN", "BEGIN IMMEDIATE") and COMMIT. An exception undoes all that it
  // did.
  void transaction(const char* begin, const std::function<void()>& body);
  // Inside a transaction: the answer of the body counts, its changes do not (a preview, a lost
  // condition).
  void roll_back_at_end() { rolls_back_ = true; }
  // Inside a transaction: runs `body` like one of its own, whose changes are undone alone.
  void nested(const std::function<void()>& body);

  sqlite3* handle() const { return handle_; }

 private:
  std::shared_ptr<sqlite3_stmt> prepare(std::string_view sql);

  void bind(sqlite3_stmt* statement, int index, std::nullptr_t);
  void bind(sqlite3_stmt* statement, int index, std::int64_t value);
  void bind(sqlite3_stmt* statement, int index, double value);
  void bind(sqlite3_stmt* statement, int index, std::string_view value);
  void bind(sqlite3_stmt* statement, int index, std::span<const std::uint8_t> value);
  void bind(sqlite3_stmt* statement, int index, const Uuid& value) {
    bind(statement, index, std::span<const std::uint8_t>(value.bytes));
  }
  void bind(sqlite3_stmt* statement, int index, const char* value) {
    bind(statement, index, std::string_view(value));
  }
  template <std::integral T>
  void bind(sqlite3_stmt* statement, int index, T value) {
    bind(statement, index, static_cast<std::int64_t>(value));
  }
  template <class T>
  void bind(sqlite3_stmt* statement, int index, const std::optional<T>& value) {
    if (value) bind(statement, index, *value);
    else bind(statement, index, nullptr);
  }

  sqlite3* handle_ = nullptr;
  bool rolls_back_ = false;
  std::unordered_map<std::string, std::shared_ptr<sqlite3_stmt>> statements_;
};

template <class T>
T Row::get(int column) const {
  if constexpr (std::same_as<T, Uuid>) {
    return uuid(column);
  } else if constexpr (std::same_as<T, std::string> || std::same_as<T, std::string_view>) {
    return T(text(column));  // a view lasts until the next row
  } else if constexpr (std::same_as<T, Blob>) {
    const auto bytes = blob(column);
    return Blob(bytes.begin(), bytes.end());
  } else if constexpr (std::same_as<T, bool>) {
    return integer(column) != 0;
  } else if constexpr (std::integral<T>) {
    return static_cast<T>(integer(column));
  } else if constexpr (std::floating_point<T>) {
    return static_cast<T>(real(column));
  } else {  // std::optional
    return is_null(column) ? T() : T(get<typename T::value_type>(column));
  }
}

}  // namespace orvane::db

// The store's record of what was done to pages, projects, sessions, handoffs and messages.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "base/uuid.h"

namespace orvane::audit {

struct Entry {
  std::string_view op;  // "create_page"
  std::optional<Uuid> workspace{};
  std::optional<Uuid> project{};
  std::optional<Uuid> page{};
  std::optional<Uuid> author{};
  std::string_view detail = "{}";  // a JSON object
};

// In the transaction of the change, so that neither stands without the other.
void record(db::Connection& db, const Entry& entry, Micros now);

// As it is read: by the names that things have now. What is gone has none.
struct Event {
  std::int64_t id;
  Micros at;
  std::string op;
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::optional<std::string> page_path;
  std::optional<std::string> author_username;
  std::string detail;

  static const record::Table& table();
};
struct Filter {
  std::optional<std::string> workspace{};
  std::optional<std::string> project{};
  std::optional<std::string> op{};
  std::optional<std::int64_t> before_id{};
};
// The newest first.
std::vector<Event> list(db::Connection& db, const Filter& filter, std::uint64_t limit);

}  // namespace orvane::audit

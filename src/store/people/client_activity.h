// Who uses the memory: the tool calls of each client on each day.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"

namespace orvane::client_activity {

struct Calls {
  std::uint64_t reads = 0;
  std::uint64_t writes = 0;
};

// Counted by client and day (since the Unix epoch, in UTC).
using Counts = std::map<std::pair<std::string, std::int64_t>, Calls>;

// Clients name themselves, so each day keeps so many names; what comes after them is counted as
// "other".
constexpr std::size_t most_clients = 128;
constexpr std::string_view other_clients = "other";

void add(db::Connection& db, const Counts& counts);

struct Total {
  std::string client;
  std::uint64_t reads = 0;
  std::uint64_t writes = 0;
  static const record::Table& table();
};
// Since that day, the busiest first.
std::vector<Total> totals(db::Connection& db, std::int64_t first_day);

}  // namespace orvane::client_activity

// The store's record of what was done to pages, projects, sessions, handoffs and messages.
#pragma once

#include <optional>
#include <string_view>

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

}  // namespace orvane::audit

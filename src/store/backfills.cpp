#include "store/backfills.h"

#include <fmt/format.h>

#include <limits>
#include <optional>

namespace orvane::backfills {

std::int64_t watermark(db::Connection& db, std::string_view name) {
  return db.one<std::int64_t>("SELECT max_rowid FROM backfill_watermarks WHERE name = ?1", name)
      .value_or(std::numeric_limits<std::int64_t>::min());
}

void raise_watermark(db::Connection& db, std::string_view name, std::string_view table) {
  const auto last =
      db.value<std::optional<std::int64_t>>(fmt::format("SELECT MAX(rowid) FROM {}", table));
  if (!last || *last <= watermark(db, name)) return;
  db.run("INSERT OR REPLACE INTO backfill_watermarks (name, max_rowid) VALUES (?1, ?2)", name,
         *last);
}

}  // namespace orvane::backfills

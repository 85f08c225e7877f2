/*
 * Remembers for each pair of page and reader when a reading was last noted, and lets a worker
 * write those that are due to the store.
 */
#include "mcp/reading_notes.h"

#include "base/error.h"
#include "base/log.h"
#include "store/page_readings.h"

namespace orvane::mcp {
namespace {

using namespace std::chrono_literals;

constexpr log::Target log_server{"orvane_mcp::server"};
constexpr auto between_notes = 60s;

}  // namespace

void ReadingNotes::add(const std::vector<Uuid>& pages, const std::optional<std::string>& reader,
                       Clock::time_point now) {
  std::vector<Uuid> due;
  {
    const std::lock_guard guard(lock_);
    // Old entries must go first: try_emplace below succeeds only for a pair that is not in the
    // map. A pair noted 59 seconds ago is left out, one noted 60 seconds ago counts again.
    std::erase_if(last_noted_, [&](const auto& entry) { return now - entry.second >= between_notes; });
    for (const Uuid& page : pages)
      if (last_noted_.try_emplace({page, reader}, now).second) due.push_back(page);
  }
  if (due.empty()) return;
  writing_.run([this, due = std::move(due), reader] {
    // A failed write ends as a warning here. Its pairs stay in the map, so the same readings are
    // not due again within the minute.
    try {
      store_.write("bump_page_access",
                   [&](db::Connection& db) { page_readings::add(db, due, reader); });
    } catch (const std::exception& error) {
      log_server.warn("access bump failed", {{"error", describe(error)}});
    }
  });
}

}  // namespace orvane::mcp

/*
 * Keeps the end of a pause in a JSON file, together with the digest of the route it was for. The
 * constructor takes the time over only if the route is the same; begin() and end() change the
 * state in memory and then replace the file. Trouble with the file is logged and never reaches the
 * caller.
 */
#include "knowledge/stored_pause.h"

#include <algorithm>
#include <vector>

#include "base/error.h"
#include "base/files.h"
#include "base/log.h"
#include "base/record.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_pause{"orvane_consolidate::stored_pause"};

struct Content {
  std::vector<std::uint8_t> route;
  Micros retry_at = 0;

  static const record::Table& table() {
    using C = Content;
    static const auto table = record::Table::of<C>(
        "ConsolidationPause",
        {record::required<&C::route>("route"), record::required<&C::retry_at>("retry_at")});
    return table;
  }
};

}  // namespace

StoredPause::StoredPause(const std::filesystem::path& data_dir, const digest::Sha256& route)
    : file_(data_dir / "session-consolidation-cooldown.json"), route_(route) {
  std::optional<std::string> text;
  try {
    text = files::read_if_exists(file_);
  } catch (const std::exception& error) {
    log_pause.warn("could not read session consolidation cooldown", {{"error", describe(error)}});
  }
  if (!text) return;
  try {
    const auto content =
        record::from_json<Content>(json::parse(*text, json::RepeatedKeys::refused));
    // A digest of another length makes the file invalid; without this check it would pass for a
    // new route.
    if (content.route.size() != route_.size()) throw std::runtime_error("the route is none");
    has_new_route_ = !std::ranges::equal(content.route, route_);
    if (!has_new_route_) until_ = content.retry_at;
  } catch (const std::exception& error) {
    log_pause.warn("invalid session consolidation cooldown state", {{"error", describe(error)}});
  }
}

void StoredPause::begin(Micros until) {
  // A pause never gets shorter here: with 12:00 already set, begin(11:30) keeps 12:00.
  write(std::max(until, until_));
}

void StoredPause::end() {
  const Micros now = now_micros();
  // Writes only if a pause still runs or the file is for another route. Afterwards neither holds,
  // so the worker can call this before each job without touching the file.
  if (until_ > now || has_new_route_) write(now);
}

void StoredPause::write(Micros until) {
  // Memory comes first, so the pause holds in this server even if the file can't be written.
  until_ = until;
  has_new_route_ = false;
  if (file_.empty()) return;
  try {
    files::replace(file_,
                   json::write(record::to_json(Content{{route_.begin(), route_.end()}, until})));
  } catch (const std::exception& error) {
    log_pause.warn("could not persist session consolidation cooldown",
                   {{"error", describe(error)}});
  }
}

}  // namespace orvane::knowledge

#include "wiki/reconciliation.h"

#include <algorithm>

#include "base/error.h"
#include "base/log.h"
#include "core/page_path.h"
#include "store/pages/listing.h"
#include "wiki/page_files.h"

namespace orvane::wiki {
namespace {

constexpr log::Target log_watcher{"orvane_wiki::watcher"};

// A file that changes twice within a moment may look the same after both.
constexpr std::int64_t settled_after_secs = 5;

}  // namespace

Reconciliation::Report Reconciliation::run(Micros now, const std::stop_token& stop) {
  Report report;
  Store& store = wiki_.store();
  const std::int64_t settled_before = now / micros_per_second - settled_after_secs;
  const auto projects = store.read([](db::Connection& db) { return projects::all(db); });
  const auto known = store.read([](db::Connection& db) { return fingerprints::all(db); });
  std::vector<Listing> listings;
  for (const projects::Project& project : projects) listings.push_back(list(project.scope));
  Departures departures = find_departures(listings);

  WikiFileFingerprints present;
  for (const auto& [scope, stored, found] : listings) {
    for (const auto& [page, fingerprint] : found) {
      if (stop.stop_requested()) return report;
      const bool is_settled = fingerprint.ctime_secs < settled_before;
      const auto before = known.find(page);
      if (is_settled && before != known.end() && before->second == fingerprint)
        ++report.skipped_unchanged;
      else if (read(page, departures))
        ++report.indexed;
      else
        continue;
      if (is_settled) present.emplace(page, fingerprint);
    }
    for (const auto& [path, version] : stored)
      if (!page_path::is_page(path)) wiki_.retire_other({scope, path}, version);
    if (!retires_missing_pages_) continue;
    const MissingPages::Outcome missing = missing_pages_.retire(scope, stored, found);
    report.tombstoned_missing += missing.retired;
    report.circuit_broken_scopes += missing.is_suspicious;
  }
  store.write("update_wiki_file_fingerprints",
              [&](db::Connection& db) { fingerprints::update(db, known, present); });
  wiki_.trust_files();
  log_watcher.debug("reconciliation pass complete",
                    {{"indexed", report.indexed},
                     {"tombstoned_missing", report.tombstoned_missing},
                     {"circuit_broken_scopes", report.circuit_broken_scopes},
                     {"skipped_unchanged", report.skipped_unchanged}});
  return report;
}

Reconciliation::Listing Reconciliation::list(const Scope& scope) const {
  // In this order: a page may be written meanwhile, and is not missing then.
  auto stored =
      wiki_.store().read([&](db::Connection& db) { return pages::latest_ids(db, scope); });
  return {scope, std::move(stored),
          find_pages(wiki_.files(), page_file(scope.workspace, scope.project))};
}

// Only where a file turned up somebody has to ask which page it was.
Departures Reconciliation::find_departures(const std::vector<Listing>& listings) const {
  Departures departures(wiki_.store());
  const bool is_any_new = std::ranges::any_of(listings, [](const Listing& listing) {
    return std::ranges::any_of(
        listing.found, [&](const auto& file) { return !listing.stored.contains(file.first.path); });
  });
  if (!is_any_new) return departures;
  for (const auto& [scope, stored, found] : listings)
    for (const auto& [path, version] : stored)
      if (!found.contains({scope, path})) departures.add({scope, path});
  return departures;
}

bool Reconciliation::read(const WikiFile& page, Departures& departures) {
  const Files& files = wiki_.files();
  try {
    wiki_.take_in(page, {}, &departures);
  } catch (const std::exception& error) {
    files.note_fault(file_of(page), describe(error));
  }
  // Those with a fault are read again the next time, so that they are known after a restart too.
  return !files.has_fault(file_of(page));
}

}  // namespace orvane::wiki

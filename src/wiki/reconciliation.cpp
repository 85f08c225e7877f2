#include "wiki/reconciliation.h"

#include "base/log.h"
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
  WikiFileFingerprints present;
  for (const projects::Project& project : projects) {
    const Scope& scope = project.scope;
    const auto expected =
        retires_missing_pages_ ? missing_pages_.expected(scope) : MissingPages::Expected();
    const WikiFileFingerprints found =
        find_pages(wiki_.files(), page_file(scope.workspace, scope.project));
    for (const auto& [page, fingerprint] : found) {
      if (stop.stop_requested()) return report;
      const bool is_settled = fingerprint.ctime_secs < settled_before;
      const auto before = known.find(page);
      if (is_settled && before != known.end() && before->second == fingerprint)
        ++report.skipped_unchanged;
      else if (read(page))
        ++report.indexed;
      else
        continue;
      if (is_settled) present.emplace(page, fingerprint);
    }
    const MissingPages::Outcome missing = missing_pages_.retire(scope, expected, found);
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

bool Reconciliation::read(const WikiFile& page) {
  try {
    wiki_.take_in(page);
    return true;
  } catch (const std::exception& error) {
    log_watcher.warn("reconcile reindex failed", {{"path", page.path}, {"error", error.what()}});
    return false;
  }
}

}  // namespace orvane::wiki

/*
 * Compares the stored pages of a project with the files that were found, and retires a page whose
 * file was missing in two counted passes at the same version. retire() first picks the pages that
 * should have a file, then forgets earlier misses of those that have one, and gives up the pass if
 * too much is missing. missed_ carries the first miss over to a later call, so the same object has
 * to be used for all passes.
 */
#include "wiki/missing_pages.h"

#include <algorithm>

#include "base/log.h"
#include "core/page_path.h"
#include "wiki/deletions.h"

namespace orvane::wiki {
namespace {

constexpr log::Target log_watcher{"orvane_wiki::watcher"};

}  // namespace

MissingPages::Outcome MissingPages::retire(const Scope& scope, const Stored& stored,
                                           const WikiFileFingerprints& found) {
  // Logs and pages of sessions are left out: they are never retired here, and don't count in the
  // total that are_too_many() gets.
  Expected expected;
  for (const auto& [path, version] : stored)
    if (page_path::is_page(path) && !has_log_name(path) && !page_path::session_of(path))
      expected.emplace(WikiFile{scope, path}, version);
  Expected missing;
  // Comes before the check for too many, so a file that was found ends its page's streak even in a
  // suspicious pass.
  for (const auto& [page, version] : expected) {
    if (found.contains(page))
      missed_.erase(page);
    else
      missing.emplace(page, version);
  }
  // Also the way out for a project with no expected pages, where finding no files is not
  // suspicious.
  if (missing.empty()) return {};

  // With no files at all, even one missing page out of one is suspicious. missed_ keeps its
  // earlier misses then, and the next ordinary pass goes on from them.
  if (are_too_many(missing.size(), expected.size()) || found.empty()) {
    log_watcher.warn(
        "reconcile-delete: circuit breaker tripped — treating this as a walk/mount problem rather "
        "than that many genuine deletions in one pass; nothing in this scope is tombstoned or "
        "counted toward a streak this round",
        {{"workspace", scope.workspace.text()},
         {"project", scope.project.text()},
         {"missing", missing.size()},
         {"total_candidates", expected.size()},
         {"empty_walk", found.empty()}});
    return {.is_suspicious = true};
  }

  Outcome outcome;
  for (const auto& [page, version] : missing) {
    // A page missing at version 1, then twice at version 2, is retired in the third pass: another
    // version means that it was written meanwhile, and the count begins anew.
    const auto [missed, is_first_time] = missed_.try_emplace(page, version);
    if (is_first_time || missed->second != version) {
      missed->second = version;
    } else {
      // Erased before the attempt, so a page that is skipped or fails needs two more misses. The
      // iterator is invalid from here on; page and version belong to missing.
      missed_.erase(missed);
      if (try_to_retire(page, version)) ++outcome.retired;
    }
  }
  return outcome;
}

bool MissingPages::try_to_retire(const WikiFile& page, const Uuid& version) {
  const std::string workspace = page.scope.workspace.text();
  const std::string project = page.scope.project.text();
  // Caught for each page, so that one failure doesn't keep the others from their turn.
  try {
    if (wiki_.retire_missing(page, version)) {
      log_watcher.info(
          "reconcile-delete: tombstoned a page whose file was missing on two consecutive reconcile "
          "passes",
          {{"workspace", workspace}, {"project", project}, {"path", page.path}});
      return true;
    }
    log_watcher.debug(
        "reconcile-delete: tombstone candidate skipped (page changed, or its file reappeared "
        "before the final recheck)",
        {{"workspace", workspace}, {"project", project}, {"path", page.path}});
  } catch (const std::exception& error) {
    log_watcher.warn("reconcile-delete: tombstone attempt failed", {{"workspace", workspace},
                                                                    {"project", project},
                                                                    {"path", page.path},
                                                                    {"error", error.what()}});
  }
  return false;
}

}  // namespace orvane::wiki

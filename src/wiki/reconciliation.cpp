/*
 * Brings the database in line with the files, one pass at a time. Each project is listed from both
 * sides; new, changed or recently touched files are read, rows that are no pages are retired, and
 * then deleted and missing files are dealt with. Reading comes first, because a page that moved
 * with its file must not be judged missing at its old path. The fingerprints are stored near the
 * end and spare a file the next reading, so unsettled files and those whose reading failed are
 * left out.
 */
#include "wiki/reconciliation.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <thread>

#include "base/error.h"
#include "base/log.h"
#include "core/page_path.h"
#include "store/pages/listing.h"
#include "store/projects/successor.h"
#include "wiki/page_files.h"

namespace orvane::wiki {
namespace {

constexpr log::Target log_watcher{"orvane_wiki::watcher"};

// A file that changes twice within a moment may look the same after both.
constexpr std::int64_t settled_after_secs = 5;

// Asks by reading: any exception counts as no, whether HEAD lacks the file or the history cannot
// be read.
bool is_committed(const History& history, const std::string& file) {
  try {
    history.read("HEAD", file);
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

}  // namespace

Reconciliation::Report Reconciliation::run(Micros now, const std::stop_token& stop) {
  Report report;
  Store& store = wiki_.store();
  // At second 1000 the limit is 995. A file changed at 994 has settled, one changed at 995 has
  // not, as the comparison below is strict.
  const std::int64_t settled_before = now / micros_per_second - settled_after_secs;
  const auto projects = store.read([](db::Connection& db) { return projects::all(db); });
  const auto known = store.read([](db::Connection& db) { return fingerprints::all(db); });
  std::vector<Listing> listings;
  for (const projects::Project& project : projects) listings.push_back(list(project.scope));
  Departures departures = find_departures(listings);

  WikiFileFingerprints present;
  std::vector<std::pair<WikiFile, bool>> news;  // and whether their files have settled
  for (const auto& [scope, stored, found] : listings) {
    for (const auto& [page, fingerprint] : found) {
      const bool is_settled = fingerprint.ctime_secs < settled_before;
      const auto before = known.find(page);
      // Entered before the file is read and taken out below if that fails. The fingerprint is
      // older than the reading, so a file that changes in between differs the next time and is
      // read again.
      if (is_settled) present.emplace(page, fingerprint);
      if (is_settled && before != known.end() && before->second == fingerprint)
        ++report.skipped_unchanged;
      else
        news.emplace_back(page, is_settled);
    }
  }
  const std::vector<char> are_read = read_all(news, departures, stop);
  // Nothing below may run after an early end: a moved page that was not taken in yet would look
  // missing at its old path.
  if (stop.stop_requested()) return report;
  for (std::size_t i = 0; i < news.size(); ++i) {
    report.indexed += are_read[i];
    if (!are_read[i]) present.erase(news[i].first);
  }
  for (const auto& [scope, stored, found] : listings) {
    // Rows whose paths cannot belong to a page are retired here, since the search for missing
    // files passes over them.
    for (const auto& [path, version] : stored)
      if (!page_path::is_page(path) || wiki_.files().is_log_page(file_of({scope, path})))
        wiki_.retire_other({scope, path}, version);
  }
  // Runs whatever the setting, unlike the loop after it.
  report.deleted_on_purpose = follow_deletions(listings);
  for (const auto& [scope, stored, found] : listings) {
    if (!retires_missing_pages_) break;
    const MissingPages::Outcome missing = missing_pages_.retire(scope, stored, found);
    report.tombstoned_missing += missing.retired;
    report.circuit_broken_scopes += missing.is_suspicious;
  }
  // Comes after all the work, so that a pass that throws leaves the old fingerprints and changed
  // files are read again.
  store.write("update_wiki_file_fingerprints",
              [&](db::Connection& db) { fingerprints::update(db, known, present); });
  wiki_.trust_files();
  log_watcher.debug("reconciliation pass complete",
                    {{"indexed", report.indexed},
                     {"deleted_on_purpose", report.deleted_on_purpose},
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
  // Without a new file nothing can have moved, and an empty result lets read_all use several
  // threads.
  if (!is_any_new) return departures;
  for (const auto& [scope, stored, found] : listings)
    for (const auto& [path, version] : stored)
      if (!found.contains({scope, path})) departures.add({scope, path});
  return departures;
}

// Side by side, so that many share one flush of the database: one by one, 10,000 take over a
// minute.
std::vector<char> Reconciliation::read_all(const std::vector<std::pair<WikiFile, bool>>& pages,
                                           Departures& departures, const std::stop_token& stop) {
  // With 80 files, 80 / 8 = 10, so nine threads join this one. Below 16 files this thread works
  // alone, and from 192 on there are 24 in all.
  constexpr std::size_t most_threads = 24, enough_for_one = 8;
  // Not bool, because a vector of bool packs its elements into shared bits, which threads must not
  // write side by side.
  std::vector<char> are_read(pages.size());
  std::atomic<std::size_t> next = 0;
  const auto work = [&] {
    // The shared counter gives each index to one thread, so each element has a single writer. What
    // a stop leaves undone stays 0.
    for (std::size_t i = next++; i < pages.size() && !stop.stop_requested(); i = next++) {
      wiki_.note_unread_files(pages.size() - i);
      are_read[i] = read(pages[i].first, departures);
    }
  };
  {
    std::vector<std::jthread> others;
    if (departures.is_empty())  // which one thread alone may use
      for (std::size_t i = 1; i < std::min(most_threads, pages.size() / enough_for_one); ++i)
        others.emplace_back(work);
    // This thread takes part, and the end of the block joins the others before the results are
    // used.
    work();
  }
  wiki_.note_unread_files(0);
  return are_read;
}

// Gathers the stored pages without a file, asks the history about all their paths at once, then
// retires or notes each of them.
int Reconciliation::follow_deletions(const std::vector<Listing>& listings) {
  std::map<std::string, std::pair<WikiFile, Uuid>> missing;
  History::Paths files;
  std::map<std::string, std::string> former;  // where they were before their project moved
  for (const auto& [scope, stored, found] : listings) {
    const auto former_places = wiki_.store().read(
        [&](db::Connection& db) { return projects::former_places(db, scope.project); });
    for (const auto& [path, version] : stored) {
      const WikiFile page{scope, path};
      if (!page_path::is_page(path) || has_log_name(path) || found.contains(page)) continue;
      if (wiki_.files().kind(file_of(page)) != files::Kind::missing)
        continue;  // but nobody can read it
      // Asked anew, because read_all has run since the listing was made.
      const auto latest = wiki_.store().read(
          [&](db::Connection& db) { return pages::latest_id(db, page.scope, page.path); });
      if (latest != version) continue;  // the page has moved with its file
      missing.emplace(file_of(page), std::pair(page, version));
      files.insert(file_of(page));
      // For a page now at new/a.md whose project was once at old, the history is asked about
      // old/a.md too, and former leads from there back to new/a.md.
      for (const Scope& place : former_places)
        if (place != scope) former.emplace(*files.insert(file_of({place, path})).first, file_of(page));
    }
  }
  // Has to come before the early return, or the fault of a file that is back would stay once
  // nothing is missing.
  for (const auto& [file, fault] : wiki_.files().faults(""))
    if (fault == file_is_gone && !missing.contains(file)) wiki_.files().forget_fault(file);
  if (missing.empty()) return 0;

  History::Paths on_purpose;
  try {
    // If this fails, on_purpose stays empty and no page is retired here.
    on_purpose = wiki_.history().deleted_on_purpose(std::move(files));
  } catch (const std::exception& error) {
    log_watcher.debug("the history does not tell which files were deleted",
                      {{"error", describe(error)}});
  }
  // Deleted there, and only then moved: the new place has never had it.
  for (const auto& [place, file] : former)
    if (on_purpose.contains(place) && !is_committed(wiki_.history(), file)) on_purpose.insert(file);
  int retired = 0;
  // What the history does not explain gets a fault only if missing pages are kept; otherwise the
  // loop in run sees to it.
  for (const auto& [file, page] : missing) {
    if (on_purpose.contains(file))
      retired += wiki_.retire_missing(page.first, page.second);
    else if (!retires_missing_pages_)
      wiki_.files().note_fault(file, std::string(file_is_gone));
  }
  return retired;
}

// A bad file must not end the pass, so its exception becomes a fault. The result is taken from the
// fault, not from the exception, so one noted in another way counts as well.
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

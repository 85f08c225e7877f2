// The part of Wiki that forgets: pages that nobody reads any more, and old ledgers of events.
#include "core/page_path.h"
#include "store/sessions/consolidation_queue.h"
#include "wiki/page_files.h"
#include "wiki/wiki.h"

namespace orvane {

using wiki::file_of;

// Takes pages and rotated event ledgers out of the wiki, keeping files and database in step. An
// eviction asks admission about the pages, locks their places, and keeps the texts found there in
// the history. It then sets the files aside, retires the versions in one write, and removes or
// puts back each file by the outcome. A retired page can later be deleted for good, unless its
// file has come back. Ledgers are handled as files alone, listed from the project's folder and
// removed under a lock on their name.
std::set<Uuid> Wiki::evict(Scope scope, const std::vector<pages::Retired>& pages) {
  files_.check_presence();
  follow_project(scope);
  const AdmissionContext context = context_of(scope, AdmissionOp::delete_page, {});
  for (const pages::Retired& page : pages) admission_.admit(context, page.path);
  for (;;) {
    std::set<WikiFile> places;
    for (const pages::Retired& page : pages) places.insert({scope, page.path});
    const auto lock = locks_.lock(places);
    if (!follow_project(scope)) return evict_locked(scope, pages, context);
  }
}

// The caller holds the locks of all these places. The result has only the versions that were
// retired; a page that is not in it keeps its file.
std::set<Uuid> Wiki::evict_locked(const Scope& scope, const std::vector<pages::Retired>& pages,
                                  const AdmissionContext& context) {
  std::map<WikiFile, std::string> texts;
  for (const pages::Retired& page : pages) {
    const WikiFile place{scope, page.path};
    if (auto text = files_.read_page(file_of(place))) texts.emplace(place, *std::move(text));
  }
  // Must come before the first move: with the guard set, a text that cannot be read as a page
  // throws here, while all files are still in place.
  keep_edits(texts, "before forgetting", true);

  std::map<WikiFile, std::string> aside;
  std::set<Uuid> gone;
  // Goes by gone, which stays empty until the write has returned. After an exception all files set
  // aside go back; if A, B and C were set aside and only A and C retired, just B does.
  const auto put_back_others = [&] {
    for (const pages::Retired& page : pages)
      if (const auto file = aside.find({scope, page.path});
          file != aside.end() && !gone.contains(page.version))
        put_back(file->first, file->second);
  };
  try {
    std::vector<const pages::Retired*> going;
    for (const pages::Retired& page : pages) {
      const WikiFile place{scope, page.path};
      if (const auto text = texts.find(place); text != texts.end()) {
        // Moved first and compared afterwards, since a save may fall between the reading above and
        // the move. A file with another text stays in aside but not in going, so it is put back. A
        // page that had no file goes straight to the write.
        const auto moved = files_.move_aside(file_of(place));
        if (moved) aside.emplace(place, *moved);
        // Somebody saves it in this very instant.
        if (!moved || files_.read(*moved) != text->second) continue;
      }
      going.push_back(&page);
    }
    gone = store_.write("soft_delete_for_decay", [&](db::Connection& db) {
      std::set<Uuid> retired;
      for (const pages::Retired* page : going) {
        if (!pages::retire(db, scope, page->path, page->version, "soft_delete_for_decay")) continue;
        retired.insert(page->version);
        if (const auto session = page_path::session_of(page->path))
          consolidation_queue::let_go(db, *session, now_micros());
      }
      return retired;
    });
  } catch (...) {
    put_back_others();
    throw;
  }
  put_back_others();
  // Only with the versions retired are the files set aside removed. A page without a file has no
  // entry in aside, but its removal is still notified.
  for (const pages::Retired& page : pages) {
    if (!gone.contains(page.version)) continue;
    if (const auto file = aside.find({scope, page.path}); file != aside.end())
      files_.remove(file->second);
    admission_.notify(context, {.path = page.path});
  }
  return gone;
}

int Wiki::remove_retired(const Scope& scope, const pages::Retired& page, Micros until) {
  const WikiFile place{scope, page.path};
  const std::string file = file_of(place);
  // Somebody may have put the file back while nobody watched. Then the page goes on.
  take_in(place);
  // take_in has released its own lock by now, so the file is looked for once more under this one.
  // If it is there, nothing is deleted and the result is 0.
  const auto lock = locks_.lock({place});
  if (files_.kind(file) != files::Kind::missing) return 0;
  // The next sweep finds what a power cut brings back.
  return store_.write_note("hard_delete_decayed", [&](db::Connection& db) {
    return pages::remove_retired(db, scope, page, until);
  });
}

std::map<std::string, std::uint64_t> Wiki::ledgers(const Scope& scope) const {
  const std::string project = wiki::page_file(scope.workspace, scope.project);
  std::map<std::string, std::uint64_t> found;
  std::error_code failure;
  for (std::filesystem::directory_iterator entry(files_.root() / project, failure), end;
       !failure && entry != end; entry.increment(failure)) {
    const std::string name = entry->path().filename().string();
    std::error_code gone;
    // is_regular_file follows links, so a link to a file would pass without the second question.
    if (!wiki::has_log_name(name) || !entry->is_regular_file(gone) || entry->is_symlink(gone))
      continue;
    if (!files_.is_rotated_ledger(project + "/" + name)) continue;
    const std::uintmax_t size = entry->file_size(gone);
    if (!gone) found.emplace(name, size);
  }
  return found;
}

bool Wiki::remove_ledger(const Scope& scope, const std::string& name) {
  const std::string file = wiki::page_file(scope.workspace, scope.project, name);
  if (!files_.is_rotated_ledger(file)) return false;
  const AdmissionContext context = context_of(scope, AdmissionOp::delete_event_ledger, {});
  admission_.admit(context, name);
  const auto lock = locks_.lock({{scope, name}});
  // Asked again because the file may have changed while admission was deciding and the lock was
  // awaited.
  if (!files_.is_rotated_ledger(file) || !files_.remove(file)) return false;
  admission_.notify(context, {.path = name});
  return true;
}

}  // namespace orvane

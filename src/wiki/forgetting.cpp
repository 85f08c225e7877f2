// The part of Wiki that forgets: pages that nobody reads any more, and old ledgers of events.
#include "store/consolidation_queue.h"
#include "wiki/page_files.h"
#include "wiki/wiki.h"

namespace orvane {

using wiki::file_of;

bool Wiki::evict(const WikiFile& page, const Uuid& version) {
  return take_away(page, {}, version, [&](db::Connection& db) {
    return pages::retire(db, page.scope, page.path, version, "soft_delete_for_decay");
  });
}

int Wiki::remove_retired(const Scope& scope, const pages::Retired& page, Micros until) {
  const WikiFile place{scope, page.path};
  const std::string file = file_of(place);
  // Somebody may have put the file back while nobody watched. Then the page goes on.
  take_in(place);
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
  if (!files_.is_rotated_ledger(file) || !files_.remove(file)) return false;
  admission_.notify(context, {.path = name});
  return true;
}

}  // namespace orvane

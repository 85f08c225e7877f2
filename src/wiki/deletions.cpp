/*
 * Turns notices of vanished paths into retired pages, after a pause in which the files may come
 * back. `note` records when a path went, `due` says when the first of them has settled, and
 * `follow` then looks up the pages stored there and keeps those whose files are still missing.
 * They are judged scope by scope, so that many losses in one don't hold up another.
 */
#include "wiki/deletions.h"

#include <algorithm>

#include "base/error.h"
#include "base/log.h"
#include "store/pages/listing.h"
#include "wiki/git.h"
#include "wiki/page_files.h"

namespace orvane::wiki {
namespace {

using namespace std::chrono_literals;

constexpr log::Target log_watcher{"orvane_wiki::watcher"};

// Programs that change a file may delete it and write it anew, and git does so with many at once.
constexpr auto settling_time = 10s;

}  // namespace

std::vector<std::pair<WikiFile, Uuid>> stored_pages_at(Store& store, const std::string& path) {
  const auto page = page_at(path);
  // The made-up file name lets `page_at` tell the scope of a directory. From `notes/-.md` the
  // prefix `notes/` remains; from a bare `-.md` it is empty, since npos + 1 is 0.
  const auto inside = page ? page : page_at(path + "/-.md");  // any page below the directory
  if (!inside) return {};
  const std::string_view directory =
      std::string_view(inside->path).substr(0, inside->path.rfind('/') + 1);
  std::vector<std::pair<WikiFile, Uuid>> found;
  store.read([&](db::Connection& db) {
    if (page) {
      if (const auto version = pages::latest_id(db, page->scope, page->path))
        found.emplace_back(*page, *version);
      return;
    }
    for (const auto& [stored, version] : pages::latest_ids(db, inside->scope, directory))
      found.push_back({{inside->scope, stored}, version});
  });
  return found;
}

bool are_too_many(std::size_t missing, std::size_t pages) {
  // Of 10 pages 5 may go, but not 6. In small wikis three may always go, even if there are only
  // three.
  return missing > std::max<std::size_t>((pages + 1) / 2, 3);
}

void Deletions::note(std::string path, Clock::time_point now) {
  // A path that is noted again waits the whole time anew.
  gone_[std::move(path)] = now;
}

Deletions::Clock::time_point Deletions::due() const {
  Clock::time_point first = Clock::time_point::max();
  for (const auto& [path, time] : gone_) first = std::min(first, time + settling_time);
  return first;
}

void Deletions::follow(Clock::time_point now) {
  if (now < due()) return;
  if (!git::is_free(wiki_.files().root())) {
    // Somebody merges, or looks at an older state: what is missing now may come back.
    for (auto& [path, time] : gone_) time = now;
    return;
  }
  std::map<Scope, std::map<WikiFile, Uuid>> missing;
  // The iterator moves on before the body runs, because erasing an entry makes its own iterator
  // invalid.
  for (auto next = gone_.begin(); next != gone_.end();) {
    const auto deletion = next++;
    if (now < deletion->second + settling_time) continue;
    // A file that has come back is dropped here. The map counts a page once, even if both its file
    // and its directory were noted.
    for (auto& [page, version] : stored_pages_at(wiki_.store(), deletion->first))
      if (wiki_.files().kind(file_of(page)) == files::Kind::missing)
        missing[page.scope].emplace(std::move(page), version);
    gone_.erase(deletion);
  }
  for (const auto& [scope, pages] : missing) retire(pages);
}

void Deletions::retire(const std::map<WikiFile, Uuid>& pages) {
  const Scope& scope = pages.begin()->first.scope;
  const auto stored =
      wiki_.store().read([&](db::Connection& db) { return pages::latest_ids(db, scope); });
  // The next pass through the tree names them.
  if (are_too_many(pages.size(), stored.size())) return;
  for (const auto& [page, version] : pages) {
    // One page that fails must not keep the others. Its path is already out of `gone_`, so it
    // isn't tried again from here.
    try {
      if (wiki_.retire_missing(page, version))
        log_watcher.info("a page went with its file", {{"path", page.path}});
    } catch (const std::exception& error) {
      log_watcher.warn("a page whose file was deleted could not be retired",
                       {{"path", page.path}, {"error", describe(error)}});
    }
  }
}

}  // namespace orvane::wiki

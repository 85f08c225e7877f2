#include "wiki/watcher.h"

#include <algorithm>
#include <pthread.h>
#include <utility>

#include "base/error.h"
#include "base/log.h"
#include "core/page_path.h"
#include "wiki/git.h"
#include "wiki/lost_projects.h"
#include "wiki/page_files.h"

namespace orvane::wiki {
namespace {

using namespace std::chrono_literals;

constexpr log::Target log_watcher{"orvane_wiki::watcher"};

// Saving a file changes it several times within a moment.
constexpr auto settling_time = 300ms;
constexpr auto time_between_passes = 300s;
// Projects that a git client brings wait until it has done all.
constexpr auto time_for_git = 30s;
constexpr int alarming_failures = 5;

const std::string manifest_name = fmt::format("/{}", page_path::manifest);

}  // namespace

Watcher::Watcher(Wiki& wiki, bool retires_missing_pages)
    : wiki_(wiki),
      reconciliation_(wiki, retires_missing_pages),
      watch_(wiki.files().root(), ".git"),
      departures_(wiki.store()),
      deletions_(wiki),
      thread_([this](const std::stop_token& stop) {
        pthread_setname_np(pthread_self(), "orvane-watcher");
        run(stop);
      }) {}

bool Watcher::stop(std::chrono::milliseconds grace) {
  thread_.request_stop();
  return ended_.get_future().wait_for(grace) == std::future_status::ready;
}

void Watcher::run(const std::stop_token& stop) {
  reconcile(stop);
  while (!stop.stop_requested()) {
    if (Clock::now() >= next_pass_) reconcile(stop);
    note(watch_.wait(next_deadline(), stop));
    follow_settled(stop);
    follow_deletions();
  }
  log_watcher.debug("watcher shutting down");
  ended_.set_value();
}

Watcher::Clock::time_point Watcher::next_deadline() const {
  Clock::time_point next = std::min(next_pass_, deletions_.due());
  for (const auto& [path, change] : pending_) next = std::min(next, change.latest + settling_time);
  return next;
}

void Watcher::note(std::vector<files::Watch::Change> changes) {
  const Clock::time_point now = Clock::now();
  for (files::Watch::Change& change : changes) {
    if (change.path.empty()) next_pass_ = now;  // some were lost
    if (change.path.empty() || is_temporary(change.path)) continue;
    if (change.is_gone) {
      try_to_note_departure(change.path);
      deletions_.note(change.path, now);
    }
    if (!change.moved_from.empty()) {
      // What moved on before anybody looked comes from its first place. That is none where a page
      // was just saved: writers move a new text to its name.
      const auto before = pending_.find(change.moved_from);
      const bool is_second = before != pending_.end() && !before->second.moved_from.empty();
      if (is_second && (page_at(before->second.moved_from) || !page_at(change.moved_from)))
        change.moved_from = std::exchange(before->second.moved_from, {});
    }
    Pending& pending = pending_[change.path];
    pending.latest = now;
    if (!change.moved_from.empty()) pending.moved_from = std::move(change.moved_from);
  }
}

// It only helps to recognise a page that was moved: no database that fails just now ends the thread,
// and the server with it.
void Watcher::try_to_note_departure(const std::string& path) {
  try {
    for (const auto& [page, version] : stored_pages_at(wiki_.store(), path)) departures_.add(page);
  } catch (const std::exception& error) {
    log_watcher.warn("a page that may have moved will be taken for a new one",
                     {{"path", path}, {"error", describe(error)}});
  }
}

void Watcher::follow_deletions() {
  try {
    deletions_.follow(Clock::now());
  } catch (const std::exception& error) {
    log_watcher.warn("pages whose files were deleted wait for the next pass",
                     {{"error", describe(error)}});
  }
}

void Watcher::follow_settled(const std::stop_token& stop) {
  const Clock::time_point settled = Clock::now() - settling_time;
  const bool has_manifest = std::ranges::any_of(pending_, [&](const auto& change) {
    return change.second.latest <= settled && change.first.ends_with(manifest_name);
  });
  if (has_manifest) take_in_projects();
  for (auto next = pending_.begin(); next != pending_.end() && !stop.stop_requested();) {
    const auto change = next++;
    if (change->second.latest > settled) continue;
    follow(change->first, change->second.moved_from, stop);
    pending_.erase(change);
  }
}

void Watcher::follow(const std::string& path, const std::string& moved_from,
                     const std::stop_token& stop) {
  Files& files = wiki_.files();
  try {
    // The ledger changes with every event, and has no history.
    if (files.is_rotated_ledger(path)) return;
    const bool is_directory = files.kind(path) == files::Kind::directory;
    // What is in a new directory is reported file by file.
    if (!is_directory || !moved_from.empty()) wiki_.history().edits().add(path);
    if (is_directory) {
      for (const auto& [page, fingerprint] : find_pages(files, path)) {
        if (stop.stop_requested()) return;
        take_in(page, page_at(moved_from + file_of(page).substr(path.size())));
      }
    } else if (files.is_page(path)) {
      take_in(*page_at(path), page_at(moved_from));
    }
  } catch (const std::exception& error) {
    files.note_fault(path, describe(error));
  }
}

void Watcher::take_in(const WikiFile& page, const std::optional<WikiFile>& moved_from) {
  try {
    if (wiki_.take_in(page, moved_from, &departures_))
      log_watcher.debug("reindexed via watcher", {{"path", page.path}});
  } catch (const std::exception& error) {
    if (!git::is_free(wiki_.files().root())) {
      next_pass_ = std::min(next_pass_, Clock::now() + time_for_git);
      return;
    }
    // A git client may bring pages before the rest of their project, and an editor may still save
    // to where one was.
    if (take_in_lost_project(wiki_, page.scope))
      expect_projects();
    else
      wiki_.files().note_fault(file_of(page), describe(error));
  }
}

// Somebody's git client may have brought some along: their pages are read in the next pass. It brings hundreds at once, and
// this looks at all that there are.
void Watcher::take_in_projects() {
  try {
    if (take_in_lost_projects(wiki_) > 0) expect_projects();
  } catch (const std::exception& error) {
    log_watcher.warn("projects that only their files know wait for the next pass", {{"error", describe(error)}});
  }
}

void Watcher::expect_projects() {
  has_new_projects_ = true;
  next_pass_ = Clock::now();
}

// Files may have moved when projects came. Who shares the wiki by git can pull no more before a commit says so.
void Watcher::keep_moves(const std::stop_token& stop) {
  if (!has_new_projects_ || !git::is_free(wiki_.files().root())) return;
  try {
    wiki_.history().commit("projects from another machine", stop);
    has_new_projects_ = false;
  } catch (const std::exception&) {  // the status tells it, and the next pass tries again
  }
}

void Watcher::reconcile(const std::stop_token& stop) {
  try {
    watch_.repair();
    if (take_in_lost_projects(wiki_) > 0) expect_projects();
    departures_ = Departures(wiki_.store());
    reconciliation_.run(now_micros(), stop);
    keep_moves(stop);
    if (failures_ > 0) {
      log_watcher.info("reconciliation recovered after consecutive failures",
                       {{"prior_failures", failures_}});
    }
    failures_ = 0;
  } catch (const std::exception& error) {
    ++failures_;
    log_watcher.error("reconciliation failed",
                      {{"error", error.what()}, {"consecutive_failures", failures_}});
    if (failures_ == alarming_failures) {
      log_watcher.error(
          "wiki↔store reconciliation has failed 5 times in a row; the disk and SQLite index may "
          "now be out of sync. Investigate disk permissions, DB lock contention, or filesystem "
          "health. The watcher will keep retrying every 300s.",
          {{"event", "watcher_degraded"}, {"consecutive_failures", failures_}});
    }
  }
  // The wiki may just have been cloned anew: nothing tells of its files before a pass has met them.
  const bool is_soon = (failures_ > 0 && failures_ < alarming_failures) || !git::is_free(wiki_.files().root());
  next_pass_ = Clock::now() + (is_soon ? time_for_git : time_between_passes);
}

}  // namespace orvane::wiki

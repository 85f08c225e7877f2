#include "wiki/watcher.h"

#include <algorithm>
#include <pthread.h>

#include "base/log.h"
#include "store/errors.h"
#include "wiki/page_files.h"

namespace orvane::wiki {
namespace {

using namespace std::chrono_literals;

constexpr log::Target log_watcher{"orvane_wiki::watcher"};

// Saving a file changes it several times within a moment.
constexpr auto settling_time = 300ms;
// People save often while they write; and an agent that writes several pages commits them itself.
constexpr auto time_before_commit = 10s;
constexpr auto time_between_passes = 300s;
constexpr int alarming_failures = 5;

}  // namespace

Watcher::Watcher(Wiki& wiki, bool retires_missing_pages)
    : wiki_(wiki),
      reconciliation_(wiki, retires_missing_pages),
      watch_(wiki.files().root(), ".git"),
      thread_([this](const std::stop_token& stop) {
        pthread_setname_np(pthread_self(), "orvane-watcher");
        run(stop);
      }) {}

void Watcher::run(const std::stop_token& stop) {
  while (!stop.stop_requested()) {
    if (Clock::now() >= next_pass_) reconcile(stop);
    if (next_commit_ && Clock::now() >= *next_commit_) commit();
    note(watch_.wait(next_deadline(), stop));
    follow_settled(stop);
  }
  log_watcher.debug("watcher shutting down");
}

Watcher::Clock::time_point Watcher::next_deadline() const {
  Clock::time_point next = std::min(next_pass_, next_commit_.value_or(next_pass_));
  for (const auto& [path, change] : pending_) next = std::min(next, change.latest + settling_time);
  return next;
}

void Watcher::note(std::vector<files::Watch::Change> changes) {
  const Clock::time_point now = Clock::now();
  for (files::Watch::Change& change : changes) {
    if (change.path.empty()) next_pass_ = now;  // some were lost
    if (change.path.empty() || is_temporary(change.path)) continue;
    Pending& pending = pending_[change.path];
    pending.latest = now;
    if (!change.moved_from.empty()) pending.moved_from = std::move(change.moved_from);
  }
}

void Watcher::follow_settled(const std::stop_token& stop) {
  const Clock::time_point settled = Clock::now() - settling_time;
  for (auto next = pending_.begin(); next != pending_.end() && !stop.stop_requested();) {
    const auto change = next++;
    if (change->second.latest > settled) continue;
    follow(change->first, change->second.moved_from, stop);
    pending_.erase(change);
    next_commit_ = Clock::now() + time_before_commit;
  }
}

void Watcher::follow(const std::string& path, const std::string& moved_from,
                     const std::stop_token& stop) {
  Files& files = wiki_.files();
  files.report(path);
  try {
    if (files.kind(path) == files::Kind::directory) {
      for (const auto& [page, fingerprint] : find_pages(files, path)) {
        if (stop.stop_requested()) return;
        take_in(page, page_at(moved_from + file_of(page).substr(path.size())));
      }
    } else if (const auto page = page_at(path); page && !files.is_log_page(path)) {
      take_in(*page, page_at(moved_from));
    }
  } catch (const std::exception& error) {
    log_watcher.warn("watcher reindex failed", {{"path", path}, {"error", error.what()}});
  }
}

void Watcher::take_in(const WikiFile& page, const std::optional<WikiFile>& moved_from) {
  try {
    if (wiki_.take_in(page, moved_from))
      log_watcher.debug("reindexed via watcher", {{"path", page.path}});
  } catch (const std::exception& error) {
    log_watcher.warn("watcher reindex failed", {{"path", page.path}, {"error", error.what()}});
  }
}

void Watcher::reconcile(const std::stop_token& stop) {
  try {
    const Reconciliation::Report report = reconciliation_.run(now_micros(), stop);
    if (report.indexed > 0 || next_commit_) commit();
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
          "now "
          "be out of sync. Investigate disk permissions, DB lock contention, or filesystem health. "
          "The watcher will keep retrying every 300s.",
          {{"event", "watcher_degraded"}, {"consecutive_failures", failures_}});
    }
  }
  next_pass_ = Clock::now() + time_between_passes;
}

void Watcher::commit() {
  next_commit_.reset();
  try {
    wiki_.history().commit("edits by hand");
  } catch (const std::exception& error) {
    log_watcher.warn("wiki checkpoint failed after edits by hand", {{"error", error.what()}});
  }
}

}  // namespace orvane::wiki

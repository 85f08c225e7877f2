/*
 * Keeps a reason for each path that is left out and at most one problem that stops commits, all
 * behind one mutex. The same trouble may be told again and again: the log gets a line when what is
 * stored changes, and after the lock is let go. begin_look() marks the entries as old, leave_out()
 * renews them, and end_look() drops the others.
 */
#include "wiki/history_health.h"

#include <utility>

#include "base/log.h"
#include "base/text.h"

namespace orvane::wiki {
namespace {

constexpr log::Target log_git{"orvane_wiki::git"};

}  // namespace

const record::Table& HistoryHealth::LeftOut::table() {
  static const auto table = record::Table::of<LeftOut>("LeftOutFile", {
      record::required<&LeftOut::path>("path"),
      record::required<&LeftOut::reason>("reason"),
  });
  return table;
}

const record::Table& HistoryHealth::Report::table() {
  static const auto table = record::Table::of<Report>("HistoryReport", {
      record::optional<&Report::problem>("problem").left_out(),
      record::defaulted<&Report::left_out>("left_out"),
  });
  return table;
}

void HistoryHealth::leave_out(const std::string& path, std::string_view reason) {
  {
    const std::lock_guard lock(lock_);
    Reason& known = left_out_[path];
    // Set before the return below, so that an entry whose reason has not changed outlasts
    // end_look(), too.
    known.is_old = false;
    if (known.text == reason) return;
    known.text = reason;
  }
  log_git.warn("left out of the wiki's history", {{"path", path}, {"reason", reason}});
}

void HistoryHealth::begin_look() {
  const std::lock_guard lock(lock_);
  for (auto& [path, reason] : left_out_) reason.is_old = true;
}

void HistoryHealth::end_look() {
  const std::lock_guard lock(lock_);
  std::erase_if(left_out_, [](const auto& entry) { return entry.second.is_old; });
}

void HistoryHealth::take_in(const std::string& path) {
  const std::lock_guard lock(lock_);
  if (!left_out_.empty()) left_out_.erase(path);
}

void HistoryHealth::forget(const std::string& path) {
  const std::lock_guard lock(lock_);
  if (left_out_.empty()) return;
  left_out_.erase(path);
  // In ASCII "0" comes right after "/", so the range holds what begins with path + "/": for "w/p"
  // that is "w/p/a.md", but neither "w/p.md" nor "w/pq".
  left_out_.erase(left_out_.lower_bound(path + "/"), left_out_.lower_bound(path + "0"));
}

void HistoryHealth::failed(std::string_view problem) {
  {
    const std::lock_guard lock(lock_);
    if (problem_ == problem) return;
    problem_ = problem;
  }
  log_git.warn("no commits in the wiki's history for now; what changes is kept for the next one",
               {{"error", problem}});
}

void HistoryHealth::succeeded() {
  {
    const std::lock_guard lock(lock_);
    if (!std::exchange(problem_, std::nullopt)) return;
  }
  log_git.info("the wiki's history goes on");
}

HistoryHealth::Report HistoryHealth::report(std::string_view directory) const {
  const std::lock_guard lock(lock_);
  Report report{problem_, {}};
  // Paths with the same beginning lie side by side in the map, so the walk ends at the first other
  // one. It compares text, not folders: "w/p" finds "w/pq", too.
  for (auto entry = left_out_.lower_bound(std::string(directory));
       entry != left_out_.end() && entry->first.starts_with(directory); ++entry)
    report.left_out.push_back({text::to_valid_utf8(entry->first), entry->second.text});
  return report;
}

}  // namespace orvane::wiki

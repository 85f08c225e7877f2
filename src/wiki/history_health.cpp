#include "wiki/history_health.h"

#include <utility>

#include "base/log.h"

namespace orvane::wiki {
namespace {

constexpr log::Target log_git{"orvane_wiki::git"};

}  // namespace

void HistoryHealth::leave_out(const std::string& path, std::string_view reason) {
  {
    const std::lock_guard lock(lock_);
    std::string& known = left_out_[path];
    if (known == reason) return;
    known = reason;
  }
  log_git.warn("left out of the wiki's history", {{"path", path}, {"reason", reason}});
}

void HistoryHealth::take_in(const std::string& path) {
  const std::lock_guard lock(lock_);
  if (!left_out_.empty()) left_out_.erase(path);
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
  for (auto entry = left_out_.lower_bound(std::string(directory));
       entry != left_out_.end() && entry->first.starts_with(directory); ++entry)
    report.left_out.push_back({entry->first, entry->second});
  return report;
}

}  // namespace orvane::wiki

/*
 * Runs the history's upkeep on one thread. It commits what the last run left, then sleeps until an
 * edit, a waiting commit or the minute's tidying needs it. A failed commit is swallowed in
 * `attempt_commit`, so the loop outlives it.
 */
#include "wiki/history_care.h"

#include <algorithm>
#include <functional>

#include "base/log.h"
#include "wiki/errors.h"

namespace orvane::wiki {
namespace {

using namespace std::chrono_literals;

constexpr log::Target log_git{"orvane_wiki::git"};

constexpr auto between_tidying = 60s;

void attempt_commit(const std::function<void()>& commit) {
  try {
    commit();
  } catch (const WikiError& error) {
    // The history's health tells about it, and the next attempt comes soon.
    if (error.kind() != WikiError::Kind::git_owner) return;
    // Without this the loop would log the same failure at each attempt.
    static std::once_flag once;
    std::call_once(once, [&] {
      log_git.error(
          "wiki git commits are failing libgit2's owner check: the wiki repository is not owned by "
          "the account running orvane. Run the service AS THE OWNING USER — capture continues, but no "
          "wiki checkpoints will be committed until this is fixed.",
          {{"error", error.what()}});
    });
  } catch (const std::exception&) {
  }
}

}  // namespace

void look_after(Wiki& wiki, const std::stop_token& stop) {
  History& history = wiki.history();
  attempt_commit([&] {
    // Asked before the commit, after which the log is no longer empty.
    const bool is_first = history.log(1).empty();
    const auto commit = history.commit_left_changes(stop);
    if (commit && is_first)
      log_git.info("created wiki upgrade baseline checkpoint", {{"checkpoint", *commit}});
  });
  history.tidy(stop);
  auto next_tidying = Edits::Clock::now() + between_tidying;
  while (!stop.stop_requested()) {
    history.edits().wait(next_tidying, stop);
    if (stop.stop_requested()) return;
    const auto now = Edits::Clock::now();
    // The wait also ends for tidying and for commits that need showing, so edits are committed
    // just when they are due.
    if (now >= history.edits().due()) attempt_commit([&] { history.commit_edits(stop); });
    history.show();
    if (now < next_tidying) continue;
    attempt_commit([&] { wiki.finish_relocations(); });
    history.tidy(stop);
    next_tidying = Edits::Clock::now() + between_tidying;
  }
}

}  // namespace orvane::wiki

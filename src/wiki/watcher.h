// Follows what people do to the files of the wiki: a page that somebody saves is known to the
// database a moment later, and noted for git's history.
//
// One thread does it all. It waits for the system's notifications; because some can get lost, it
// also looks through all files when it starts and every five minutes.
#pragma once

#include <chrono>
#include <future>
#include <map>
#include <optional>
#include <string>
#include <thread>

#include "base/file_watch.h"
#include "wiki/deletions.h"
#include "wiki/reconciliation.h"
#include "wiki/wiki.h"

namespace orvane::wiki {

class Watcher {
 public:
  // The wiki has to outlive it. Where the system does not let it watch, there are still the passes.
  Watcher(Wiki& wiki, bool retires_missing_pages);

  // Returns false when that takes longer than `grace`: thousands of changed files take their time.
  bool stop(std::chrono::milliseconds grace);

 private:
  using Clock = std::chrono::steady_clock;

  struct Pending {
    Clock::time_point latest;
    std::string moved_from;
  };

  void run(const std::stop_token& stop);
  Clock::time_point next_deadline() const;
  void note(std::vector<files::Watch::Change> changes);
  void try_to_note_departure(const std::string& path);
  void follow_deletions();
  void follow_settled(const std::stop_token& stop);
  void follow(const std::string& path, const std::string& moved_from, const std::stop_token& stop);
  void take_in(const WikiFile& page, const std::optional<WikiFile>& moved_from);
  void reconcile(const std::stop_token& stop);
  void take_in_projects();
  void expect_projects();
  void keep_moves(const std::stop_token& stop);

  Wiki& wiki_;
  Reconciliation reconciliation_;
  files::Watch watch_;

  // For the thread alone.
  std::map<std::string, Pending> pending_;  // by path
  Departures departures_;                   // since the last pass
  Deletions deletions_;
  Clock::time_point next_pass_ = Clock::now();
  bool has_new_projects_ = false;  // since the last pass
  int failures_ = 0;  // of passes, in a row

  std::promise<void> ended_;
  std::jthread thread_;  // last: it uses all of the above
};

}  // namespace orvane::wiki

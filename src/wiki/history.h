// The history of the wiki's files: a git repository in their root, where people may commit with
// their own client too.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <stop_token>
#include <string>
#include <vector>

#include "wiki/edits.h"
#include "wiki/files.h"
#include "wiki/history_health.h"

namespace orvane::wiki {

class Committer;
struct StoredFiles;

class History {
 public:
  struct Entry {
    std::string commit;
    std::string summary;
    std::int64_t time;  // seconds since the Unix epoch
  };
  using Paths = std::set<std::string>;
  static constexpr const char* no_summary = "(no summary)";
  static constexpr const char* not_in_commit =
      "the page is not in this checkpoint; choose one from before it was deleted";

  // Makes the repository when there is none. One that cannot be used does not stop the wiki:
  // commits fail, and `health` tells why.
  explicit History(Files& files);
  ~History();

  // --- For writers. They wait only for their own files.

  // Before a file is changed: puts what it says now into a commit, if none has it yet. That may be
  // the word of a person, which the next text would end. Returns false when it cannot be done.
  bool keep(const std::set<std::string>& files, const std::string& message);

  // Commits the reported files, and returns the commit's id; nothing when they did not change.
  std::optional<std::string> commit_reported(const std::string& message);

  // The same after pages were changed. That counts, whatever becomes of the commit: the next one
  // takes the changes along. Callers that wait for a commit share the next one: each gets the
  // commit that has its changes.
  std::optional<std::string> checkpoint(const std::string& message);

  // --- Beside the work

  // What others changed is noted here, and committed soon by a HistoryKeeper.
  Edits& edits() { return edits_; }
  std::optional<std::string> commit_edits(const std::stop_token& stop = {});

  // Looks through the whole tree, and commits whatever changed.
  std::optional<std::string> commit(const std::string& message, const std::stop_token& stop = {});

  // For the start of the server: what the last run left uncommitted, what was edited meanwhile, or
  // a tree that never had a history.
  std::optional<std::string> commit_left_changes(const std::stop_token& stop = {});

  // Lets other git clients see the commits that wait until the index is written (see committer.h).
  void show();

  // Takes files or folders out of all commits; a name "*" stands for any. Commit ids that somebody knows may be gone
  // afterwards. Throws while another client is at work.
  void forget(const Paths& paths);

  // Packs what many commits have piled up, and gives memory back once nobody has committed for a
  // while.
  void tidy(const std::stop_token& stop = {});

  const HistoryHealth& health() const { return health_; }

  // --- Reading needs no lock.
  // The newest commits; with a path, of those that changed this file.
  std::vector<Entry> log(std::size_t limit, const std::string& path = {}) const;
  // Of missing files, those that somebody has deleted with a commit, or had us delete. Our commits of
  // edits by hand prove nothing: they record whatever is missing.
  Paths deleted_on_purpose(Paths files) const;
  // The file as it was in a commit, which may be named in each of git's ways.
  std::string read(const std::string& revision, const std::string& path) const;

 private:
  using Clock = std::chrono::steady_clock;

  // Does what takes long without the lock.
  std::optional<std::string> commit_beside(const std::string& message, Paths paths,
                                           const std::stop_token& stop);

  // The next commit takes the changes along.
  void give_up(const Paths& paths, const std::exception& error);

  // For whoever holds the lock:
  std::optional<std::string> commit_now(const std::string& message, const Paths& paths,
                                        const StoredFiles& stored);
  std::optional<std::string> try_commit(const std::string& message, const Paths& paths,
                                        const StoredFiles& stored);

  Files& files_;
  HistoryHealth health_;
  Edits edits_;

  std::mutex packing_lock_;  // held while objects are packed, before the next one

  // Held while a commit runs. The locks of pages are taken before it, the one inside Files after it.
  std::mutex commit_lock_;
  std::unique_ptr<Committer> committer_;
  bool is_prepared_ = false;
  std::optional<std::string> latest_;  // commit that was made here
  Clock::time_point latest_use_;
  bool has_new_commits_ = true;  // since somebody looked whether to pack, or from before the start
  std::uint64_t taken_along_ = 0;         // the last checkpoint whose changes are in it
  std::atomic<std::uint64_t> asked_ = 0;  // checkpoints, counted before they wait for the lock

  std::atomic<Clock::time_point> latest_look_ = Clock::time_point();  // through the whole tree
};

}  // namespace orvane::wiki

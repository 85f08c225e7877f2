// The history of the wiki's files: a git repository in their root, where people may commit with
// their own client too.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "wiki/files.h"

namespace orvane::wiki {

class Committer;

class History {
 public:
  struct Entry {
    std::string commit;
    std::string summary;
    std::int64_t time;  // seconds since the Unix epoch
  };
  static constexpr const char* no_summary = "(no summary)";

  // Makes the repository when there is none. One that cannot be used does not stop the wiki:
  // commits fail.
  explicit History(Files& files);
  ~History();

  // Commits what changed since the last time, and returns the commit's id; nothing when nothing
  // changed. Takes the reported files; the first time, every ten minutes and when nothing was
  // reported, it looks through the whole tree for changes that nobody reported.
  std::optional<std::string> commit(const std::string& message);

  // The same after pages were changed. That counts, whatever becomes of the commit: a failure is
  // logged, and the next commit takes the changes along. Callers that wait for a commit share the next
  // one: each gets the commit that has its changes.
  std::optional<std::string> checkpoint(const std::string& message);

  // For the start of the server: commits what the last run left uncommitted, what was edited
  // meanwhile, or a tree that never had a history.
  std::optional<std::string> commit_left_changes();

  // --- Reading needs no lock.
  // The newest commits; with a path, of those that changed this file.
  std::vector<Entry> log(std::size_t limit, const std::string& path = {}) const;
  // The file as it was in a commit, which may be named in each of git's ways.
  std::string read(const std::string& revision, const std::string& path) const;

 private:
  std::optional<std::string> commit_reported(const std::string& message,
                                             const std::set<std::string>& reported);
  std::optional<std::string> try_commit(const std::string& message,
                                        const std::set<std::string>& reported);

  Files& files_;

  // Held while a commit runs. The lock inside Files is taken after it, never before.
  std::mutex commit_lock_;
  std::unique_ptr<Committer> committer_;
  std::optional<std::string> latest_;     // commit that was made here
  std::uint64_t taken_along_ = 0;         // the last checkpoint whose changes are in it
  std::atomic<std::uint64_t> asked_ = 0;  // checkpoints, counted before they wait for the lock
};

}  // namespace orvane::wiki

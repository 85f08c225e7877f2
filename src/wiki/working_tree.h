// The wiki's files beside the index of its git repository: which of them changed, and their way
// into it. What cannot be read, links, and names that git refuses are left out and reported; they
// hold up no other file.
//
// For one thread at a time. Whoever has much to do makes one of their own, and holds up nobody.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <stop_token>
#include <string>

#include "wiki/file_state.h"
#include "wiki/files.h"
#include "wiki/git.h"
#include "wiki/history_health.h"
#include "wiki/object_pack.h"

namespace orvane::wiki {

// Files whose contents are in the repository's storage already, with their state at that time.
struct StoredFiles : std::map<std::string, git_index_entry> {};

class WorkingTree {
 public:
  WorkingTree(const Files& files, HistoryHealth& health);

  git_repository* repository() const { return repository_.get(); }
  const git_index_entry* entry(const std::string& path) const;

  // Returns whether another client has written it since it was last read or written here.
  bool read_index();
  bool has_conflicts() const { return git_index_has_conflicts(index_.get()); }
  // Fails when one of them has changed it since it was read.
  void write_index();
  // Whether that takes much longer than a commit of a few files.
  bool has_large_index() const;

  // Which of these files, or of those below these directories, differ from the index or from the
  // latest commit. An empty path stands for all files.
  std::set<std::string> changed(const std::set<std::string>& paths) const;

  // Puts their contents into the repository's storage, in one piece.
  StoredFiles store(const std::set<std::string>& paths, ObjectPack& pack,
                    const std::stop_token& stop) const;
  // Puts the file as it is now into the index, or takes it out when it is gone.
  void stage(const std::string& path, const StoredFiles& stored);

 private:
  bool is_ours(const std::string& path) const;
  bool is_changed(const std::string& path, const FileState& state) const;
  bool is_committed(const std::string& path) const;
  bool has_entries_below(const std::string& directory) const;
  void add_changed_below(const std::string& directory, std::set<std::string>& changes) const;
  void add_staged(std::set<std::string>& changes) const;
  std::optional<git_index_entry> store(const std::string& path, const FileState& state) const;

  const Files& files_;
  HistoryHealth& health_;
  const git::Repository repository_;
  git::Index index_;
  std::optional<files::Fingerprint> known_index_;  // its file, when it was read
};

}  // namespace orvane::wiki

// The wiki's files: a directory for each workspace, in it one for each project, in it the pages as
// people and their editors see them.
//
// Every path here is relative to the wiki's root, written with "/", and names one thing in one way:
// no empty, "." or ".." part. No link below the root is followed; whoever put one there gets an
// error that names it. Files are replaced as a whole, so a reader or a commit sees the old or the
// new content and no lock is needed for a single change. Who may change a page when is up to the
// callers.
//
// Failures throw WikiError, and what the system refuses std::system_error.
#pragma once

#include <filesystem>
#include <functional>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/files.h"
#include "base/uuid.h"

namespace orvane::wiki {

// Where a page lies, or without one the project's directory.
std::string page_file(const Uuid& workspace, const Uuid& project, std::string_view page = {});

bool has_markdown_extension(std::string_view path);

// Files and directories of unfinished changes. They are no pages and stay out of the history.
bool is_temporary(std::string_view path);

// Whether a list of events may have this name: "log.md", or "log-2026-01.md" for an ended month. A
// page may have it too.
bool has_log_name(std::string_view path);

// Whether a text is a list of events and not a page: its first line after the frontmatter begins
// one.
bool looks_like_log_page(std::string_view beginning);

class Files {
 public:
  class Staged;
  struct MovedAside {
    std::string path;
    std::string aside;
  };

  // Creates the root when it is missing.
  explicit Files(std::filesystem::path root);

  const std::filesystem::path& root() const { return root_; }

  // --- Reading. A path that cannot belong to the wiki is refused by each of these.
  files::Kind kind(const std::string& path) const;
  std::optional<std::string> read(const std::string& path,
                                  std::size_t most = std::string::npos) const;
  // Visits every file below a directory but git's own, in no order; a missing directory has none.
  // What vanishes meanwhile is passed over.
  enum class Links { refused, passed_over };
  void for_each(const std::string& directory,
                const std::function<void(const std::string& path)>& visit,
                Links links = Links::refused) const;
  // Refuses a tree that holds a link anywhere.
  void check_tree(const std::string& directory = {}) const;

  // The ledgers of events. Their content tells them from pages of such names.
  bool is_log_page(const std::string& path) const;
  bool is_rotated_ledger(const std::string& path) const;
  // Whether commits take the file: neither ledgers, which change with every event, nor temporary
  // files.
  bool has_history(const std::string& path) const;

  // --- Writing. Missing directories are created, and what changes is reported for the next commit.
  void write(const std::string& path, std::string_view content);
  // The same in two steps, for several files of which all or none shall change. What can fail with
  // a full disk fails in the first one.
  Staged stage(const std::string& path, std::string_view content);
  void install(Staged& file);
  // Takes back those that were installed, newest first, after the store refused them. Throws when
  // that fails too, with a text that holds both failures.
  void undo(std::vector<Staged>& files, std::string_view store_failure);
  // For ledgers, which have no history.
  void append(const std::string& path, std::string_view content);

  // Takes the place of what is there. Works for directories too.
  void rename(const std::string& from, const std::string& to);
  // Returns whether there was such a file.
  bool remove(const std::string& path);
  void remove_tree(const std::string& directory);
  // Copies into `to` what it lacks. What both have stays as it is there, but a month's ledger gets
  // the other's events.
  void merge(const std::string& from, const std::string& to);

  // A page is deleted in two steps, because the store may still refuse: moved aside here, then
  // removed there or renamed back. Returns its path meanwhile, or nothing when there is no such
  // file.
  std::optional<std::string> move_aside(const std::string& path);
  // After a run that was killed: removes what it had staged, and returns the pages that it had
  // moved aside. The store knows whether they are deleted.
  std::vector<MovedAside> tidy();

  // --- What changed since the last commit. Writers above report by themselves, others have to: who
  // sees an edit by hand, for example.
  void report(std::string path);
  std::set<std::string> take_reported();
  bool is_reported(const std::string& path) const;

 private:
  struct Place;

  // Nothing when a directory on the way is missing.
  std::optional<Place> locate(const std::string& path, bool creating) const;
  // Creates them.
  Place make(const std::string& path) const;

  const std::filesystem::path root_;

  mutable std::mutex reported_lock_;  // held for a few instructions only
  std::set<std::string> reported_;
};

// A file that is written and waits to be installed. From then on it keeps what was there before, so
// that taking it back needs no room on the disk.
class Files::Staged {
 public:
  Staged(Staged&& other) noexcept;
  ~Staged();

 private:
  friend Files;
  Staged(const Files& files, std::string path, std::string temporary);

  const Files* files_;
  std::string path_;
  std::string temporary_;  // where the new or the old content waits, if there is one
  bool is_installed_ = false;
};

}  // namespace orvane::wiki

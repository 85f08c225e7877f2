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
#include <map>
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
  struct MovedAside {
    std::string path;
    std::string aside;
  };

  // Creates the root when it is missing.
  explicit Files(std::filesystem::path root);

  const std::filesystem::path& root() const { return root_; }

  // For a start with pages. Where nothing lies here though there are some, or were a moment ago, a
  // disk may not be mounted, and whatever we wrote now would be lost below it: until something lies
  // here, all writing fails.
  void expect_files();
  void check_presence() const;

  // A name in a directory that was reached without a link.
  struct Place {
    files::Directory directory;
    std::string name;
  };
  // Nothing when a directory on the way is missing.
  std::optional<Place> find(const std::string& path) const { return locate(path, false); }
  // Creates them.
  Place make(const std::string& path) const;

  // --- Reading. A path that cannot belong to the wiki is refused by each of these.
  files::Kind kind(const std::string& path) const;
  std::optional<std::string> read(const std::string& path,
                                  std::size_t most = std::string::npos) const;
  // Visits every file below a directory but git's own, in no order; a missing directory has none.
  // What vanishes meanwhile is passed over. So are, on request, links and what the system does not
  // let us read: people have such things in their folders, and no other file may suffer from it.
  enum class Obstacles { refused, passed_over };
  void for_each(const std::string& directory,
                const std::function<void(const std::string& path)>& visit,
                Obstacles obstacles = Obstacles::refused) const;

  // The text of a page; nothing where there is none. Fails where it is too large to be one.
  std::optional<std::string> read_page(const std::string& path) const;
  // Longer than any novel. While a page is indexed nobody else can write, half a second for each
  // MB.
  static constexpr std::size_t largest_page = 4 * 1024 * 1024;
  // Fails where a page with this text could not be read back.
  void check_page(const std::string& path, std::string_view text) const;

  // What keeps a file from being read as its writer meant it. Such a file is met at every pass
  // through the tree, and logged the first time.
  void note_fault(const std::string& path, const std::string& fault) const;
  void forget_fault(const std::string& path) const;
  bool has_fault(const std::string& path) const;
  // All below a directory, by path; without one, all there are.
  std::map<std::string, std::string> faults(const std::string& directory) const;
  // Refuses a tree that holds a link anywhere.
  void check_tree(const std::string& directory = {}) const;

  // Whether a page has its text there: `page_path::is_page` of the path in its project, and no
  // ledger of events, nor a copy of one. Those two may have the same name; the content tells them apart.
  bool is_page(const std::string& path) const;
  bool is_log_page(const std::string& path) const;
  bool is_rotated_ledger(const std::string& path) const;
  // Whether commits take the file: neither ledgers, which change with every event, nor temporary
  // files.
  bool has_history(const std::string& path) const;

  // --- Writing. Missing directories are created, and what changes is reported for the next commit.
  // Fails when somebody changes the file in the same instant. `StagedFile` does it in steps.
  void write(const std::string& path, std::string_view content);
  // Adds to a ledger, which has no history. Returns false when a page has its name.
  bool append_events(const std::string& path, std::string_view events);
  // Where only empty directories stand in the way of a file, they go. Fails when they hold files.
  void make_way(const std::string& path);

  // Takes the place of what is there. Works for directories too.
  void rename(const std::string& from, const std::string& to);
  // Returns whether there was such a file.
  bool remove(const std::string& path);
  void remove_tree(const std::string& directory);
  // Moves a file or a folder, also into one that is there. What both have stays as it is there; but a month's ledger
  // gets the other's events, and a page that says something else lies in its project's "recovered/" then. Links move
  // as links. Does nothing when there is no such file: it was done before a kill.
  void move_into(const std::string& from, const std::string& to);

  // For those who were on their way to a project's folder when it moved or went: where the path leads now, or
  // nothing. It is known from one start to the next.
  void note_moved(const std::string& from, const std::string& to);
  std::string present_place(const std::string& path) const;

  // A page is deleted in two steps, because the store may still refuse: moved aside here, then
  // removed there or renamed back. Returns its path meanwhile, or nothing when there is no such
  // file.
  std::optional<std::string> move_aside(const std::string& path);
  // Undoes that, unless somebody made a new file there.
  void put_back(const std::string& aside, const std::string& path);
  // After a run that was killed: removes what it had staged, and returns the pages that it had
  // moved aside. The store knows whether they are deleted.
  std::vector<MovedAside> tidy();

  // --- What changed since the last commit. Writers above report by themselves, others have to: who
  // sees an edit by hand, for example.
  void report(std::string path);
  std::set<std::string> take_reported();
  bool is_reported(const std::string& path) const;

 private:
  std::optional<Place> locate(const std::string& path, bool creating) const;
  void walk(const std::string& directory, const std::function<void(const std::string& path)>& visit,
            Obstacles obstacles) const;
  void merge(const std::string& from, const std::string& to);
  void recover(const std::string& path, const std::string& wanted);

  const std::filesystem::path root_;

  mutable std::mutex presence_lock_;  // held for a look at the root
  mutable bool has_files_ = false;
  mutable std::optional<files::FileId> known_root_;  // which directory held them

  mutable std::mutex moved_lock_;  // held for a few instructions only
  std::map<std::string, std::string> moved_;  // folders, and where they are now

  mutable std::mutex reported_lock_;  // held for a few instructions only
  std::set<std::string> reported_;

  mutable std::mutex faults_lock_;  // likewise
  mutable std::map<std::string, std::string> faults_;
};

}  // namespace orvane::wiki

// Projects, and single pages of sessions, go elsewhere or for good: their rows with all that belongs to them, their
// files, and what the wiki's history says of them. Every command, route and repair that does such a thing calls this.
//
// A preview has exact figures: that of a purge counts, others do all of it in a transaction that is taken back.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "store/care/gone.h"
#include "store/care/project_changes.h"
#include "store/sessions/sessions.h"
#include "wiki/wiki.h"

namespace orvane::wiki {

enum class Doing { preview, really };

// Where both projects have a page at one path that says something else:
enum class OnConflict {
  join,       // one page has both texts
  block,      // nothing is done
  overwrite,  // the page that comes is the latest version
  duplicate,  // it gets another path
};

struct PageConflict {
  std::string path;
  std::string moved_to;
};

class BlockedPages : public std::runtime_error {
 public:
  explicit BlockedPages(std::vector<std::string> paths)
      : std::runtime_error("destination already has pages at these paths with different content; resolve them or re-run"
                           " with on_conflict=overwrite or on_conflict=duplicate"),
        paths_(std::move(paths)) {}
  const std::vector<std::string>& paths() const { return paths_; }

 private:
  std::vector<std::string> paths_;
};

struct Relocated {
  belongings::Counts rows{};
  std::vector<PageConflict> conflicts{};
  // People who may read all of it from now on, and those who may no more.
  std::vector<std::string> new_readers{};
  std::vector<std::string> former_readers{};
  // Files that could not follow: the next start tries again.
  std::optional<std::string> warning{};

  std::uint64_t count(std::string_view table) const {
    const auto found = rows.find(table);
    return found == rows.end() ? 0 : found->second;
  }
};

// To a workspace that may have to be made. Fails with project_name_taken where it has one of that name.
Relocated move_project(Wiki& wiki, const projects::Project& project, const std::string& to_workspace,
                       const Caller& caller, Doing doing);

// The one is gone afterwards, and found as the other. They may lie in different workspaces.
Relocated join_projects(Wiki& wiki, const projects::Project& from, const projects::Project& into,
                        OnConflict on_conflict, const Caller& caller, Doing doing);

struct Purged {
  project_changes::Purge rows{};
  std::vector<std::string> files{};  // and folders, from the wiki's root
  std::optional<std::string> warning{};
};
Purged purge_project(Wiki& wiki, const projects::Project& project, bool is_forced, const Caller& caller, Doing doing);

// With all of its projects.
Purged purge_workspace(Wiki& wiki, const Uuid& workspace, const std::vector<projects::Project>& projects,
                       const Caller& caller, Doing doing);

// --- Sessions --------------------------------------------------------------------------------------------------------

enum class SessionPages { move, regenerate };
const record::Names& names_of(SessionPages);

struct Destination {
  std::string workspace;
  std::string project;
  // It takes over who may read the project from which the session comes, and whether profiles learn from it.
  bool is_made_if_missing = false;
};

struct MovedSession : Relocated {
  Scope to{};
  bool is_new_project = false;
  std::uint64_t page_versions = 0;  // that moved
  std::uint64_t retired_pages = 0;  // in place of that
  bool has_page_there = false;      // from before
};
// With its page, from wherever it and what it left lie. Fails with page_path_taken where another page is in the way.
// Who has a page regenerated writes it anew afterwards.
MovedSession move_session(Wiki& wiki, const Uuid& session, const Destination& destination, SessionPages pages,
                          const Caller& caller, Doing doing);

// The session must have begun in the project.
struct PurgedSession {
  sessions::Purge rows{};
  std::optional<std::string> warning{};
};
PurgedSession purge_session(Wiki& wiki, const Uuid& session, const Scope& project, const Caller& caller, Doing doing);

}  // namespace orvane::wiki

// Looks through all files of the wiki and makes the database say what they say. For changes that
// nobody noticed: edits while no server ran, lost notifications, a writer that was killed.
#pragma once

#include <stop_token>
#include <string_view>

#include "base/time.h"
#include "wiki/missing_pages.h"
#include "wiki/wiki.h"

namespace orvane::wiki {

// What `Files::faults` tells of a page without a file.
inline constexpr std::string_view file_is_gone =
    "the file is gone, but no commit deletes it, so agents still read the page: bring it back with "
    "`orvane restore-page`, or delete it with `orvane delete-page`";

class Reconciliation {
 public:
  Reconciliation(Wiki& wiki, bool retires_missing_pages)
      : wiki_(wiki), missing_pages_(wiki), retires_missing_pages_(retires_missing_pages) {}

  struct Report {
    int indexed = 0;
    int skipped_unchanged = 0;
    int deleted_on_purpose = 0;
    int tombstoned_missing = 0;
    int circuit_broken_scopes = 0;
  };
  // Pages that cannot be read as they are (see `Files::faults`) are tried again the next time. Ends
  // early when asked to stop.
  Report run(Micros now = now_micros(), const std::stop_token& stop = {});

 private:
  // A project as the database and as the folder have it.
  struct Listing {
    Scope scope;
    MissingPages::Stored stored;
    WikiFileFingerprints found;
  };
  Listing list(const Scope& scope) const;
  Departures find_departures(const std::vector<Listing>& listings) const;
  std::vector<char> read_all(const std::vector<std::pair<WikiFile, bool>>& pages,
                             Departures& departures, const std::stop_token& stop);
  bool read(const WikiFile& page, Departures& departures);
  // Retires the pages whose files somebody has deleted with git, and notes the other missing files.
  int follow_deletions(const std::vector<Listing>& listings);

  Wiki& wiki_;
  MissingPages missing_pages_;
  const bool retires_missing_pages_;
};

}  // namespace orvane::wiki

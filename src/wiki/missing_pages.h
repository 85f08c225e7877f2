// Pages whose files somebody deleted. They are retired, but not in haste: a disk that is not there
// just now must not cost anybody a page. A file has to be missing twice in a row, and never too
// many at once.
#pragma once

#include <map>
#include <string>
#include <unordered_map>

#include "wiki/wiki.h"

namespace orvane::wiki {

class MissingPages {
 public:
  explicit MissingPages(Wiki& wiki) : wiki_(wiki) {}

  // The pages of a project with their versions. Ask for them before you look for the files: a page
  // may be written meanwhile.
  using Stored = std::unordered_map<std::string, Uuid>;

  struct Outcome {
    int retired = 0;
    bool is_suspicious = false;  // too many were missing
  };
  Outcome retire(const Scope& scope, const Stored& stored, const WikiFileFingerprints& found);

 private:
  using Expected = std::map<WikiFile, Uuid>;

  bool try_to_retire(const WikiFile& page, const Uuid& version);

  Wiki& wiki_;
  Expected missed_;  // the last time
};

}  // namespace orvane::wiki

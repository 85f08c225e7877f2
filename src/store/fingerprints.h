// The files of the wiki as they were last read, so that a restart reads only those that changed
// meanwhile.
#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "base/sqlite.h"
#include "core/scope.h"

namespace orvane {

struct WikiFile {
  Scope scope;
  std::string path;

  auto operator<=>(const WikiFile&) const = default;
};

struct WikiFileFingerprint {
  std::int64_t length = 0;
  std::int64_t mtime_secs = 0;
  std::int64_t mtime_nanos = 0;
  std::int64_t inode = 0;
  std::int64_t ctime_secs = 0;
  std::int64_t ctime_nanos = 0;

  bool operator==(const WikiFileFingerprint&) const = default;
};

using WikiFileFingerprints = std::map<WikiFile, WikiFileFingerprint>;

namespace fingerprints {

WikiFileFingerprints all(db::Connection& db);

// Brings the table from the state `stored`, which it must have, to `present`. Writes only what
// differs.
void update(db::Connection& db, const WikiFileFingerprints& stored,
            const WikiFileFingerprints& present);

}  // namespace fingerprints
}  // namespace orvane

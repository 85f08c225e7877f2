// The files of the wiki as they were last read, so that a restart reads only those that changed
// meanwhile.
#pragma once

#include <map>
#include <string>

#include "base/files.h"
#include "base/sqlite.h"
#include "core/scope.h"

namespace orvane {

struct WikiFile {
  Scope scope;
  std::string path;

  auto operator<=>(const WikiFile&) const = default;
};

using WikiFileFingerprints = std::map<WikiFile, files::Fingerprint>;

namespace fingerprints {

WikiFileFingerprints all(db::Connection& db);

// Brings the table from the state `stored`, which it must have, to `present`. Writes only what
// differs.
void update(db::Connection& db, const WikiFileFingerprints& stored,
            const WikiFileFingerprints& present);

}  // namespace fingerprints
}  // namespace orvane

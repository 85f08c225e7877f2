// Sessions that lie in another project than their directory belongs to, and projects that are probably one: what
// `orvane audit-contamination` shows, and `orvane reorg` puts right.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/sqlite.h"
#include "base/time.h"
#include "store/projects/projects.h"

namespace orvane::misplaced {

struct Session {
  Uuid id;
  std::string directory;
  projects::Project project;   // where it lies
  projects::Project expected;  // the innermost one whose checkout holds the directory
};
// Where a project has a repository, its sessions were told by that, wherever their directories are. `home` is that of
// the server's user: no checkout.
std::vector<Session> sessions(db::Connection& db, const std::optional<std::string>& home,
                              const std::optional<Scope>& only = {});

// Projects of one workspace whose names differ in letter case or accents alone.
struct Namesake {
  projects::Project project;
  std::vector<std::string> others;
  std::string difference;  // "case", "accent" or "case_and_accent"
  std::uint64_t pages = 0;
  std::uint64_t sessions = 0;
  Micros last_activity = 0;
};
std::vector<Namesake> namesakes(db::Connection& db, const std::optional<Scope>& only = {});

}  // namespace orvane::misplaced

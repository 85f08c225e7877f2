// Pages that ended without a successor: forgotten by a sweep, or deleted as files. They can come
// back until they are removed for good.
#pragma once

#include <string>
#include <vector>

#include "base/sqlite.h"
#include "base/time.h"
#include "core/scope.h"

namespace orvane::pages {

struct Retired {
  Uuid version;
  std::string path;
};

// Since then or longer, the first to go first.
std::vector<Retired> retired_until(db::Connection& db, const Scope& scope, Micros until);

// Removes the version with all before it, unless the page came back. Returns how many.
int remove_retired(db::Connection& db, const Scope& scope, const Retired& page, Micros until);

}  // namespace orvane::pages

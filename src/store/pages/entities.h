// The names that pages are about. Searches find pages by them.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/sqlite.h"
#include "base/time.h"
#include "core/scope.h"

namespace orvane::entities {

// For a new page version; the names come normalised, and each once.
void link(db::Connection& db, const Scope& scope, const Uuid& page,
          const std::vector<std::string>& names, Micros now);

// The version is no longer the latest.
void close(db::Connection& db, const Uuid& page, Micros now);

// For a version that goes to another project, which has entities of its own.
struct Link {
  std::string name;
  Micros valid_from;
  std::optional<Micros> superseded_at;
};
using Taken = std::vector<Link>;
Taken take(db::Connection& db, const Uuid& page);
void give_back(db::Connection& db, const Scope& scope, const Uuid& page, const Taken& links);

// Those that any version of a page names. Read before the versions are deleted, for
// `remove_unused`.
std::vector<Uuid> of_page(db::Connection& db, const Scope& scope, std::string_view path);
void remove_unused(db::Connection& db, const std::vector<Uuid>& entities);

}  // namespace orvane::entities

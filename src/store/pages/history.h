// The versions of a page. They expire with it: once the latest has, none is shown.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/sqlite.h"
#include "core/scope.h"
#include "store/pages/listing.h"
#include "store/pages/pages.h"

namespace orvane::pages {

struct Version {
  Uuid id;
  std::optional<Uuid> supersedes;
  bool is_latest;
  std::string title;
  Tier tier;
  Micros created_at;
  std::int64_t body_chars;
  std::optional<Author> author;
};
struct History {
  std::vector<Version> versions;  // newest first
  std::int64_t total = 0;
};
History history(db::Connection& db, const Scope& scope, std::string_view path, std::int64_t limit,
                std::int64_t offset = 0);

struct FullVersion : Page {
  Micros created_at;
  std::optional<Uuid> supersedes;
};
// Nothing if the id is not one of this path.
std::optional<FullVersion> version(db::Connection& db, const Scope& scope, std::string_view path,
                                   const Uuid& id);

}  // namespace orvane::pages

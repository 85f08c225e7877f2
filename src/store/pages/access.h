// Which pages are read, and by how many people: what is in use is kept longer.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/sqlite.h"

namespace orvane::page_access {

// `actor` is the reader's ActorContext::identity_key. Pages that are gone by now don't count.
void count(db::Connection& db, const std::vector<Uuid>& pages,
           const std::optional<std::string>& actor);

}  // namespace orvane::page_access

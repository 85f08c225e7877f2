// Which pages are read, and by whom: what is used is kept longer.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/sqlite.h"
#include "base/time.h"

namespace orvane::page_readings {

// Counts one for each page, and remembers the reader (ActorContext::identity_key). Former versions
// and pages that are gone are passed over.
void add(db::Connection& db, const std::vector<Uuid>& pages,
         const std::optional<std::string>& reader, Micros now = now_micros());

}  // namespace orvane::page_readings

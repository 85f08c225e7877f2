// The pages that hold whatever is worked on: a project's rules, what people pinned, and the slots.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "store/pages/pages.h"
#include "store/people/reader.h"

namespace orvane::pages {

struct StandingPage : Page {
  std::string path;
};

// Pinned ones come first. Every slot is pinned.
std::vector<StandingPage> standing(db::Connection& db, const Scope& project, const Reader& reader,
                                   std::int64_t limit);

}  // namespace orvane::pages

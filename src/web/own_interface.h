// Somebody's own web interface in place of ours: a folder with an index.html that asks the JSON API.
#pragma once

#include <filesystem>
#include <string_view>

#include "auth/gates.h"
#include "web/frame/site.h"

namespace orvane::web {

// The index is read now and told where it lies; all other files are read when they are asked for. Paths that name none
// get the index too: they are for its scripts. To be added last, since it takes every path below `slug`.
void add_own_interface(GuardedRoutes& routes, const SitePaths& paths, std::string_view slug,
                       const std::filesystem::path& folder);

// The page with `tags` at the beginning of its head.
std::string with_head(std::string page, std::string_view tags);

}  // namespace orvane::web

// The projects that a server has.
#pragma once

#include <vector>

#include "cli/server/client.h"
#include "store/projects/listing.h"

namespace orvane::cli {

// Those that whoever asks may read. Where a server shows nobody its pages, only who runs it may ask.
std::vector<projects::Summary> readable_projects(ServerClient& server);

}  // namespace orvane::cli

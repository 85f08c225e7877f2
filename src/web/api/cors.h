// Pages of other sites may read the API, where the settings name them (`cors_allow_origins`).
#pragma once

#include <string>
#include <vector>

#include "base/http_router.h"

namespace orvane::web {

// Answers what browsers ask before a request, and lets those of allowed pages pass as our own. Stands outside the gate:
// browsers send no credential with their question.
http::Layer allow_origins(std::vector<std::string> origins);

}  // namespace orvane::web

// The config.toml with which people begin: the settings of first_config.toml, each explained in the
// words of its declaration (core/settings.h).
#pragma once

#include <string>

#include "base/json.h"

namespace orvane::cli {

// `auth` is what the file says in its [auth] table.
std::string first_config(const json::Object& auth);

}  // namespace orvane::cli

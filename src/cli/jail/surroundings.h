// To which project a checkout belongs also depends on what lies around it: marker files above, and the repository's own
// folder for a part of it or a further working tree. The sandbox may show nothing of that, and the memory of an agent in there
// would be another one.
#pragma once

#include <filesystem>

#include "base/json.h"
#include "base/process_env.h"

namespace orvane::cli::jail {

// Short files by their paths, without secrets; null for one that can't be read.
json::Object surroundings_of(const std::filesystem::path& directory, const ProcessEnv& env);
// In there: puts them where nothing is.
void restore_surroundings(const json::Value& files);

}  // namespace orvane::cli::jail

// Before a new program changes the form of the database for good.
#pragma once

#include <filesystem>

#include "base/process_env.h"

namespace orvane::cli {

// Packs the memory as it is, where the store is about to migrate it. Throws where that fails: the
// former program could not read it any more, and so could nobody else.
void back_up_before_migration(const std::filesystem::path& data_dir, const ProcessEnv& env);

}  // namespace orvane::cli

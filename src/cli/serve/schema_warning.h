#pragma once

#include <filesystem>

namespace orvane::cli {

// A newer program changes the database for good: older ones will refuse it. Tells so on standard
// error before that is done.
void warn_of_schema_change(const std::filesystem::path& data_dir);

}  // namespace orvane::cli

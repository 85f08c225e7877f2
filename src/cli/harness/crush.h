// Crush hears nothing from its hooks. What others did in its workstream stands in a file that its configuration names.
#pragma once

#include <filesystem>
#include <string_view>

#include "base/process_env.h"

namespace orvane::cli {

// The folder with its user's own configuration, as Crush finds it from there.
std::filesystem::path crush_configuration(const std::filesystem::path& directory, const ProcessEnv& env);

// Makes `folder`, which CRUSH_GLOBAL_CONFIG may name in its place: the same configuration, and the context besides.
// Throws where the user's own can't be read as one.
void write_crush_configuration(const std::filesystem::path& folder, const std::filesystem::path& own,
                               std::string_view context);

}  // namespace orvane::cli

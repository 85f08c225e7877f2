// Oh My Pi keeps its settings in its user's home, by profile.
#pragma once

#include <filesystem>
#include <string>

#include "base/process_env.h"

namespace orvane::cli::agents {

// The folder of the profile that OMP_PROFILE or PI_PROFILE names, else the one that is used without
// a profile. Throws ConfigError for a name that Oh My Pi would refuse.
std::filesystem::path omp_agent_directory(const std::filesystem::path& home, const ProcessEnv& env);

// Where it keeps sessions: below XDG_DATA_HOME as soon as its user has made a folder there.
std::filesystem::path omp_data_directory(const std::filesystem::path& home, const ProcessEnv& env);

// The environment of an agent that is started with `omp --profile`.
ProcessEnv with_omp_profile(const ProcessEnv& env, const std::string& profile);

}  // namespace orvane::cli::agents

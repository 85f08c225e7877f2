// Where the system keeps what belongs to its user.
#pragma once

#include <filesystem>
#include <optional>

#include "base/process_env.h"

namespace orvane {

// The home that the account's entry names, whatever the environment says.
std::optional<std::filesystem::path> account_home();

// Where orvane's data lives when nothing else is said: $XDG_DATA_HOME/orvane, else
// ~/.local/share/orvane. ORVANE_HOME does not move it: that is where agents' files are looked for.
// Throws when nobody knows the home: any other place may be one that its user publishes.
std::filesystem::path default_data_dir(const ProcessEnv& env);

}  // namespace orvane

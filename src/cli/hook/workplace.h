// What the directory that an agent works in says of its events. Hooks leave it for the next ones: when the
// directory goes while the agent is still at work, as working trees do after a merge, the rest of its session
// belongs where the beginning went, under the same rules.
#pragma once

#include <filesystem>
#include <optional>

#include "base/process_env.h"
#include "cli/checkout/event_project.h"
#include "cli/checkout/marker.h"
#include "cli/settings/server_profiles.h"

namespace orvane::cli {

struct Workplace {
  std::optional<marker::File> marker{};  // the nearest one
  std::optional<ServerChoice> server{};
  EventProject project{};
};

void remember_workplace(const Workplace& workplace, const std::filesystem::path& directory,
                        const std::filesystem::path& data_dir);

// Nothing while the directory is there, and for one that was never seen.
std::optional<Workplace> last_workplace(const std::filesystem::path& directory,
                                        const std::filesystem::path& data_dir, const ProcessEnv& env);

}  // namespace orvane::cli

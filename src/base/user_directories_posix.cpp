#include <pwd.h>
#include <unistd.h>

#include <stdexcept>

#include "base/user_directories.h"

namespace orvane {

std::optional<std::filesystem::path> account_home() {
  char buffer[16 * 1024];
  passwd entry{};
  passwd* found = nullptr;
  if (::getpwuid_r(::geteuid(), &entry, buffer, sizeof buffer, &found) != 0 || !found ||
      !*found->pw_dir)
    return std::nullopt;
  return found->pw_dir;
}

std::filesystem::path default_data_dir(const ProcessEnv& env) {
  // The standard of these variables has relative paths ignored.
  if (const auto data = env.path("XDG_DATA_HOME"); data && data->is_absolute())
    return *data / "orvane";
  auto home = env.path("HOME");
  if (!home || !home->is_absolute()) home = account_home();
  if (!home) throw std::runtime_error("no home directory is known; set HOME or ORVANE_DATA_DIR to a full path");
  return *home / ".local" / "share" / "orvane";
}

}  // namespace orvane

#pragma once

#include <filesystem>

#include "base/process_env.h"

namespace orvane::cli {

// Whatever the variable says, "0" too.
inline bool in_container(const ProcessEnv& env) {
  return env.text("ORVANE_IN_CONTAINER") || std::filesystem::exists("/.dockerenv") ||
         std::filesystem::exists("/run/.containerenv");
}

}  // namespace orvane::cli

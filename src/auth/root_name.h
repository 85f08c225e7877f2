#pragma once

#include <string>

#include "core/settings/auth.h"

namespace orvane {

inline constexpr const char* usual_root_name = "root";

// What the server's root is called, chosen or not.
inline std::string root_name(const AuthSettings& settings) {
  return settings.root_username.value_or(usual_root_name);
}

}  // namespace orvane

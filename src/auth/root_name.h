#pragma once

#include <string>

#include "core/caller.h"
#include "core/settings/auth.h"

namespace orvane {

inline constexpr const char* usual_root_name = "root";

// What the server's root is called, chosen or not.
inline std::string root_name(const AuthSettings& settings) {
  return settings.root_username.value_or(usual_root_name);
}

// Root as the settings describe it, ...
inline ActorContext root_actor(const AuthSettings& settings) {
  return {.user = settings.root_username,
          .name = settings.root_name,
          .email = settings.root_email,
          .issuer = settings.root_issuer,
          .sub = settings.root_subject};
}
// ...and with the usual name where they give none.
inline ActorContext named_root(const AuthSettings& settings) {
  ActorContext root = root_actor(settings);
  if (!root.identity_key()) root.user = usual_root_name;
  return root;
}

}  // namespace orvane

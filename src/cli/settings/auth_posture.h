// How a server tells its callers apart, as this machine's commands see it.
#pragma once

#include <string>
#include <string_view>

#include "core/i18n.h"

namespace orvane::cli {

enum class AuthPosture {
  token,
  none_loopback,  // anybody on this machine may do anything, and nobody else reaches it
  none,
};
const record::Names& names_of(AuthPosture);

AuthPosture auth_posture_of(bool has_token, std::string_view server_url);

// For people, with what mends it.
std::string describe_auth_posture(AuthPosture posture, const Localizer& localizer);

}  // namespace orvane::cli

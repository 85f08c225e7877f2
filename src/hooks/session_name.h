// The name that people see for a session. Codex keeps it beside its transcripts, where only hooks
// that run on the agent's machine can read it; they take it along in the payload.
#pragma once

#include <filesystem>
#include <optional>
#include <string_view>

#include "base/json.h"
#include "core/sanitize.h"
#include "store/sessions/events.h"

namespace orvane::hooks {

constexpr std::string_view session_name_member = "_orvane_session_name";

// For hooks: the member's value, from the latest entry of the session in Codex's directory.
std::optional<json::Value> find_session_name(const std::filesystem::path& codex_home,
                                             std::string_view session, const Sanitizer& sanitizer);

// For the server, which checks it again.
std::optional<sessions::DisplayName> session_name(const json::Value& payload,
                                                  const Sanitizer& sanitizer);

}  // namespace orvane::hooks

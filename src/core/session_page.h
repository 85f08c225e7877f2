// What a session's page tells that rules wrote, without a language model.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/time.h"

namespace orvane::session_page {

// Begins the line that says how many events it tells of.
constexpr std::string_view event_count = "- **observations:** ";
constexpr std::string_view beginning = "- **started_at:** ";

// Nothing where that line is missing: the text is somebody's own.
std::optional<std::int64_t> events_told(std::string_view body);

// When the session began; nothing of a text that doesn't say it.
std::optional<Micros> began_at(std::string_view body);

// What people and agents said, without our own lists of events. Of any other text all.
std::string said_in(std::string_view body);

}  // namespace orvane::session_page

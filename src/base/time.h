// Instants are whole microseconds since the Unix epoch, in UTC: so they are stored, compared and sent.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace orvane {

using Micros = std::int64_t;

constexpr Micros micros_per_second = 1'000'000;
constexpr Micros micros_per_hour = 3600 * micros_per_second;
constexpr Micros micros_per_day = 24 * micros_per_hour;

Micros now_micros();

// 2025-03-01T12:00:00Z, with a fraction only where there is one.
std::string rfc3339(Micros instant);
// With an offset or "Z"; nothing for any other text.
std::optional<Micros> parse_rfc3339(std::string_view text);
// Sat, 01 Mar 2025 12:00:00 GMT
std::string http_date(Micros instant);
// 2025-03-01
std::string utc_date(Micros instant);

}  // namespace orvane

/*
 * Reads facts back out of a page's text line by line: the event count, the start time, and the
 * prose without its lists, which are cut only where an event count is found.
 */
#include "core/session_page.h"

#include <algorithm>
#include <charconv>

#include "base/text.h"

namespace orvane::session_page {

std::optional<std::int64_t> events_told(std::string_view body) {
  for (const std::string_view line : text::split(body, '\n')) {
    if (!line.starts_with(event_count)) continue;
    std::int64_t count = 0;
    const char* digits = line.data() + event_count.size();
    // A count that doesn't parse is passed over and the search goes on. Text after the digits is
    // ignored, so "12 events" gives 12.
    if (std::from_chars(digits, line.data() + line.size(), count).ec == std::errc()) return count;
  }
  return std::nullopt;
}

std::optional<Micros> began_at(std::string_view body) {
  for (const std::string_view line : text::split(body, '\n'))
    if (line.starts_with(beginning)) return parse_rfc3339(line.substr(beginning.size()));
  return std::nullopt;
}

std::string said_in(std::string_view body) {
  constexpr std::string_view lists_of_events[] = {"## Session metadata", "## Tool calls", "## Raw observations"};
  if (!events_told(body)) return std::string(body);
  std::string said;
  bool is_list = false;
  for (const std::string_view line : text::split(body, '\n')) {
    // Only a "## " heading switches the state, so a "### " heading stays with its section.
    if (line.starts_with("## ")) is_list = std::ranges::count(lists_of_events, line) > 0;
    if (!is_list) said.append(line).append("\n");
  }
  return said;
}

}  // namespace orvane::session_page

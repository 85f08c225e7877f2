/*
 * Recognises ledger lines by their form; one such line is enough for the whole text.
 */
#include "core/event_line.h"

#include <algorithm>

#include "base/text.h"
#include "base/time.h"

namespace orvane::event_line {
namespace {

bool is_event(std::string_view line) {
  constexpr std::string_view beginning = "## [";
  // In a line that starts with "## [" this is at least 4, so the length of the time below cannot
  // wrap around.
  const std::size_t end = line.find("] ");
  return line.starts_with(beginning) && end != line.npos && line.find(" | ", end) != line.npos &&
         parse_rfc3339(line.substr(beginning.size(), end - beginning.size()));
}

}  // namespace

bool is_in(std::string_view text) { return std::ranges::any_of(text::split(text, '\n'), is_event); }

}  // namespace orvane::event_line

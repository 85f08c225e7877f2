// How the wiki's ledgers say what happened: "## [2026-01-02T03:04:05Z] user-prompt | Mend the gate".
#pragma once

#include <string_view>

namespace orvane::event_line {

// Whether the text has such lines. What people said there is not for everybody who reads the pages.
bool is_in(std::string_view text);

}  // namespace orvane::event_line

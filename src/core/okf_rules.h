// What other programs expect of a concept's frontmatter in an OKF bundle. People write anything
// there.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/json.h"

namespace orvane::okf {

// What is wrong with a member of the frontmatter of the page at `path`: "`stale_after` on
// notes/a.md is not a valid OKF RFC 3339 date-time or YYYY-MM-DD date: \"soon\"". Nothing for
// members of which the format says nothing.
std::optional<std::string> fault(std::string_view member, const json::Value& value,
                                 std::string_view path);

// The file of the bundle to which a page refers: from its own folder, or from the top behind "/".
// Nothing for what leads out of the bundle.
std::optional<std::string> file_of_reference(std::string_view path, std::string_view reference);

}  // namespace orvane::okf

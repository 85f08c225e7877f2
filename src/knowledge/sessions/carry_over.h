// News for a text that somebody has changed since.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace orvane::knowledge {

// Rules wrote `before`, people made `edited` of it, and now the rules say `after`. Returns the
// people's text with all that is new to the rules in its place: every line that somebody wrote
// stays, and what they took out does not come back. A section "## ..." whose heading is gone gets
// nothing.
std::string carry_over(std::string_view before, std::string_view after, std::string_view edited);

// What people have put into the text, if they did nothing else with it.
std::optional<std::string> added_to(std::string_view before, std::string_view edited);

}  // namespace orvane::knowledge

// What a person has said in a prompt, without what others put there: memory that was shown to the
// agent, notes of other agents, files.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace orvane {

// Nothing when none of it is the person's. Perhaps empty, with blanks at both ends as they were.
std::optional<std::string> own_words(std::string_view prompt);

}  // namespace orvane

// Texts that people and programs may leave out.
#pragma once

#include <optional>
#include <string>

namespace orvane {

// The text without the white space around it. A blank one counts as left out.
std::optional<std::string> given(const std::optional<std::string>& text);

}  // namespace orvane

// The words of a text that mean something only letter for letter: error lines, addresses, paths,
// versions.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace orvane::knowledge {

// Each once, at most `most`: error lines first, then addresses, paths, names of files and of
// constants.
std::vector<std::string> literals_in(std::string_view text, std::size_t most);

bool has_error_line(std::string_view text);

}  // namespace orvane::knowledge

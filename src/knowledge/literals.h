// The words of a text that mean something only letter for letter: error lines, addresses, paths,
// versions.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace orvane::knowledge {

// What is written down for good has commands, settings and functions by their names, which in the
// events of a session would be most of their text.
enum class LiteralsOf { observation, page };

// Each once, at most `most`: error lines first, then addresses, paths, names of files and of
// constants.
std::vector<std::string> literals_in(std::string_view text, std::size_t most,
                                     LiteralsOf source = LiteralsOf::observation);

bool has_error_line(std::string_view text);

}  // namespace orvane::knowledge

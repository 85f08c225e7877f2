// The line that stands for a page in lists and among search results.
#pragma once

#include <string>
#include <string_view>

namespace orvane {

// The first lines of prose of a Markdown text, as many as fit into 240 characters. `title` stands
// above the snippet already, so a line that only repeats it is left out.
std::string page_snippet(std::string_view markdown, std::string_view title);

// The text from behind its heading on, if that is the title.
std::string_view without_title(std::string_view markdown, std::string_view title);

}  // namespace orvane

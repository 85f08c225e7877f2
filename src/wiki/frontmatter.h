// Page files: a Markdown text, and above it a YAML block between two lines "---".
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>

#include "base/json.h"
#include "base/time.h"

namespace orvane {

// What the file holds is no text, or one that would fill the memory.
class FrontmatterError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

struct ParsedPage {
  json::Value frontmatter;  // null where there is none
  std::string body;

  bool operator==(const ParsedPage&) const = default;
};

// Takes whatever people write: a property that is no YAML counts as a text, lines that are no
// properties at all belong to the body. `fault` gets what its writer should know of that:
// "frontmatter yaml: ... at line 3 column 1", counted from below the first "---".
ParsedPage parse_page(std::string_view file, std::string* fault = nullptr);

// The file that reads back as this page. `present` is the text that the file has now: whatever it
// says of the page already stays as somebody wrote it, with its place, comments and quotes.
std::string render_page(const ParsedPage& page, std::string_view present = {});

// Completes the keys that OKF wants in the frontmatter, and says when the content was made. That is
// now, unless the file has this content already: writing a page again changes nothing.
//
// With `keeps_time` the page brings its own time, which holds if nothing had to be completed.
void stamp_generated(ParsedPage& page, std::string_view path, std::string_view present, Micros now,
                     bool keeps_time = false);

}  // namespace orvane

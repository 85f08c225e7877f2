// What is different between two texts, line by line.
#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

namespace orvane::wiki {

// The lines [begin, end) of the first text are [new_begin, new_end) in the second. Either may be empty.
struct LineChange {
  std::size_t begin, end;
  std::size_t new_begin, new_end;
};

// In order. A text ends with a line break.
std::vector<LineChange> line_changes(std::string_view before, std::string_view after);

}  // namespace orvane::wiki

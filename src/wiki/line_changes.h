// What is different between two texts, line by line.
#pragma once

#include <cstddef>
#include <string>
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

// As people read it: each change with the lines around it.
struct DiffLine {
  char op;  // '+', '-' or ' '
  std::string text;
};
struct DiffHunk {
  std::size_t old_start, old_lines, new_start, new_lines;  // from 1, as git counts
  std::vector<DiffLine> lines;
};
struct TextDiff {
  bool is_same = false;
  std::string_view refusal{};  // why it is not shown
  std::vector<DiffHunk> hunks{};  // none where only line ends differ
  bool is_cut = false;
};
// Answers soon, however large the texts are.
TextDiff text_diff(std::string_view before, std::string_view after);

}  // namespace orvane::wiki

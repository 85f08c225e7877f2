// The short texts that stand for a page in lists, briefings and search results.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/json.h"

namespace orvane {

// What the frontmatter says, else the first heading of the first level, else the name of the file. A line at most.
std::string page_title(const json::Value& frontmatter, std::string_view body,
                       std::string_view path);

// One line each. Both may be empty.
struct Excerpt {
  std::string abstract;  // at most 256 bytes
  std::string summary;   // at most 500 bytes
};
// What the frontmatter says, else the beginning of the text.
Excerpt page_excerpt(const json::Value& frontmatter, std::string_view body);

// "**Status:** accepted" has the label "Status" before its text. Nothing for lines without one.
struct LabelledLine {
  std::string_view label;
  std::string_view text;

  // It says something of the page, and nothing of its subject.
  bool is_metadata() const;
};
std::optional<LabelledLine> split_label(std::string_view line);

// "- x", "* x", "+ x", "1. x" and "2) x" are x.
std::string_view without_list_marker(std::string_view line);

// Old pages that nobody reads are cut down to `compact_extractively`, behind a paragraph that
// begins so.
constexpr std::string_view compacted_marker = "_Extractively compacted from a cold episodic page";

// The first sentences of a Markdown text, on one line of little more than 500 bytes: no headings,
// code, rules or lines like "**Status:** accepted". Empty if nothing else is there. Doing it again
// to a compacted page gives the same.
std::string compact_extractively(std::string_view markdown);

}  // namespace orvane

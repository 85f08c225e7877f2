// Notes at the end of a Markdown text: "a claim[^1]" and, on a line of its own, "[^1]: what it rests on".
#pragma once

#include <map>
#include <string>
#include <string_view>

namespace orvane::web {

struct Footnotes {
  std::string body;  // the text without them
  std::map<std::string, std::string, std::less<>> notes;  // Markdown, by label
};
// A note goes on over the lines that are indented below it, and over those that follow its own at once.
Footnotes take_footnotes(std::string_view text);

// The label of the mark, "[^1]", with which the text begins; empty where it begins otherwise.
std::string_view footnote_label(std::string_view text);

}  // namespace orvane::web

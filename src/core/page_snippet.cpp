/*
 * Picks the words that stand for a page by walking its lines once and joining those that are
 * prose. Each line passes the code fence first, then the checks for headings and labels, and loses
 * its list marker before it is compared with the title. Both public functions share that
 * comparison.
 */
#include "core/page_snippet.h"

#include <algorithm>

#include "base/text.h"
#include "core/code_fence.h"

namespace orvane {
namespace {

constexpr std::size_t longest = 240;  // characters
constexpr std::string_view ellipsis = "…";

bool is_prose(std::string_view line) {
  const bool is_label =
      line.starts_with("- **") && line.find(":**") != line.npos;  // "- **Status:** done"
  return !line.empty() && !is_label && !line.starts_with('#') && !line.starts_with("---") &&
         !line.starts_with("___") && !line.starts_with("***");
}

std::string_view without_list_marker(std::string_view line) {
  // For a line of digits alone the search finds nothing, and min keeps the substr below within the
  // line.
  const std::size_t digits = std::min(line.find_first_not_of("0123456789"), line.size());
  if (digits > 0 && line.substr(digits).starts_with(". "))
    return text::trim(line.substr(digits + 2));
  const bool is_item = line.starts_with("- ") || line.starts_with("* ") || line.starts_with("+ ");
  return is_item ? text::trim(line.substr(2)) : line;
}

// Titles may have been cut themselves.
bool repeats(std::string_view line, std::string_view title) {
  title = text::trim(title);
  const bool is_cut = title.ends_with(ellipsis);
  while (title.ends_with(ellipsis)) title.remove_suffix(ellipsis.size());
  title = text::trim(title);
  // A title that was nothing but an ellipsis would otherwise count as the beginning of every line.
  if (title.empty()) return false;
  return is_cut ? line.starts_with(title) : line == title;
}

}  // namespace

std::string page_snippet(std::string_view markdown, std::string_view title) {
  std::string snippet;
  CodeFence fence;
  for (std::string_view line : text::split(markdown, '\n')) {
    // The fence keeps its state from line to line, so it must see each one, untrimmed, before any
    // other check can skip it.
    if (fence.is_code(line)) continue;
    line = text::trim(line);
    if (!is_prose(line)) continue;
    line = without_list_marker(line);
    if (line.empty() || repeats(line, title)) continue;
    if (!snippet.empty()) {
      // The 1 is the joining space: 200 + 1 + 39 = 240 still fits. A first line is taken at any
      // length and cut at the end.
      if (text::count_code_points(snippet) + 1 + text::count_code_points(line) > longest) break;
      snippet += ' ';
    }
    snippet += line;
  }
  // A text without prose, such as one that is all code, is shown as it stands.
  return text::shortened_to_characters(snippet.empty() ? text::trim(markdown) : snippet, longest);
}

std::string_view without_title(std::string_view markdown, std::string_view title) {
  markdown = text::trim(markdown);
  if (!markdown.starts_with("# ")) return markdown;
  // Without a line break the count wraps to a huge number, which substr limits to the rest of the
  // text.
  const std::string_view heading = markdown.substr(2, markdown.find('\n') - 2);
  return repeats(text::trim(heading), title) ? markdown.substr(2 + heading.size()) : markdown;
}

}  // namespace orvane

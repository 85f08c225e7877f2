/*
 * Puts the body of a second page below that of a first one, behind a mark, and keeps the
 * frontmatter of the first.
 */
#include "wiki/joined_page.h"

#include <fmt/format.h>

namespace orvane::wiki {

std::string merge_mark(std::string_view label) { return fmt::format("<!-- orvane:merged-from {} -->", label); }

std::string joined_page(std::string_view ours, std::string_view theirs, std::string_view mark) {
  ParsedPage page = parse_page(ours);
  const ParsedPage other = parse_page(theirs);
  const std::string addition = fmt::format("\n\n{}\n\n{}", mark, other.body);
  // The body ends with this very addition already, so the text comes back untouched, not rendered
  // anew.
  if (page.body.ends_with(addition)) return std::string(ours);
  page.body += addition;
  if (page.frontmatter.is_object() && !json::find(other.frontmatter, "expires_at"))
    for (const std::string_view name : {"expires_at", "stale_after"}) page.frontmatter.get_object().erase(name);
  return render_page(page, ours);
}

}  // namespace orvane::wiki

/*
 * Builds a short replacement page from the frontmatter and body: a summary, the literals of the
 * body as a list, and a note on how to get the full text back.
 */
#include "knowledge/upkeep/compaction.h"

#include <fmt/format.h>

#include "core/excerpt.h"
#include "knowledge/literals.h"

namespace orvane::knowledge {

ParsedPage compacted(const json::Value& frontmatter, std::string_view body) {
  constexpr std::size_t most_literals = 48;
  ParsedPage page{.frontmatter = frontmatter};
  // The next line needs an object, so frontmatter of another kind is replaced by an empty one.
  if (!frontmatter.is_object()) page.frontmatter = json::Object();
  page.frontmatter.get_object()["compacted"] = true;

  // Summary and literals are taken from the body as given, and a part with nothing to say leaves
  // no heading or blank lines.
  if (const std::string summary = page_excerpt(frontmatter, body).summary; !summary.empty())
    page.body += summary + "\n\n";
  if (const auto literals = literals_in(body, most_literals, LiteralsOf::page); !literals.empty()) {
    page.body += "## Retained facts\n\n";
    for (const std::string& literal : literals) page.body += fmt::format("- `{}`\n", literal);
    page.body += "\n";
  }
  page.body += compacted_marker;
  page.body +=
      " (A2 tier-down). The full pre-compaction body is retained in git history and the "
      "supersession chain,"
      " and can be recovered with `restore-page`._\n";
  return page;
}

}  // namespace orvane::knowledge

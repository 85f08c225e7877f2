/*
 * Checks the three functions that reduce a page to short text: `page_title` picks a title,
 * `page_excerpt` an abstract and a summary, and `compact_extractively` keeps prose and drops
 * headings, code and status lines. The tests compare whole results or byte sizes, so the length
 * limits are pinned down too.
 */
#include "core/excerpt.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(ExcerptTest, FindsTheTitleThatPeopleMean) {
  const json::Value none;
  // Frontmatter comes before the first level-one heading with text, and that before the file name,
  // which loses a lower-case ".md". A title that is blank or no string, like 5, counts as absent.
  const struct {
    json::Value frontmatter;
    std::string body, path, title;
  } cases[] = {
      {{{"title", "  Cache design "}}, "# Other", "a.md", "Cache design"},
      {{{"title", 5}}, "text\n# \n# Overview\r\n", "a.md", "Overview"},
      {{{"title", " "}}, "```\n# code\n```\n#\n# After", "a.md", "After"},
      {none, "## Two\n  # Indented", "topics/cache-layer.md", "cache-layer"},
      {none, "", "notes.MD", "notes.MD"},
      {none, "# ![logo](data:image/png;base64,iVBORw0KGgo=) Kestrel", "a.md", "Kestrel"},
      {none, "# [![build](https://ci/badge)](https://ci) [Kestrel](https://kestrel) (v2)", "a.md", "Kestrel (v2)"},
      {none, "# ![logo](logo.png)\n# After", "a.md", "After"},
      {none, "# " + std::string(200, 'a'), "a.md", std::string(159, 'a') + "…"},
      {{{"title", std::string(200, 'a')}}, "", "a.md", std::string(159, 'a') + "…"},
  };
  for (const auto& [frontmatter, body, path, title] : cases)
    EXPECT_EQ(page_title(frontmatter, body, path), title);
}

TEST(ExcerptTest, SaysWhatAPageIsAbout) {
  const struct {
    json::Value frontmatter;
    std::string_view abstract, summary;
  } cases[] = {
      {{{"abstract", " A\n b "}}, "A b", "A b"},
      {{{"summary", "S"}, {"abstract", 5}}, "S", "S"},
      {{{"summary", "S"}, {"abstract", "A"}}, "A", "S"},
      {{{"abstract", " "}}, "The text.", "The text."},
  };
  for (const auto& [frontmatter, abstract, summary] : cases) {
    const Excerpt excerpt = page_excerpt(frontmatter, "# Title\nThe text.");
    EXPECT_EQ(excerpt.abstract, abstract);
    EXPECT_EQ(excerpt.summary, summary);
  }
  const Excerpt cut = page_excerpt({}, std::string(600, 'a'));
  EXPECT_EQ(cut.abstract.size(), 256u);
  // The ellipsis takes three bytes in UTF-8, so 497 letters and the ellipsis make 500 bytes.
  EXPECT_EQ(cut.summary, fmt::format("{:a>497}…", ""));
}

TEST(ExcerptTest, KeepsTheProseOfAText) {
  constexpr std::string_view page =
      "# Title\r\n\r\n**Status:** accepted\r\n- __Last updated__: May\r\n\r\nWe   "
      "cache\r\ntokens.\r\n---\r\n"
      "````sh\nmake\n\n```\nstill code\n````\n~~~\n```\n~~~\n**Why:** speed\n";
  const std::string prose = compact_extractively(page);
  EXPECT_EQ(prose, "We cache tokens. **Why:** speed");
  // A text compacted earlier begins with a marker paragraph; it is dropped up to the blank line,
  // so compacting again changes nothing.
  const std::string compacted = fmt::format("{} (May)._\nMore of it.\n\n{}", compacted_marker, prose);
  EXPECT_EQ(compact_extractively(compacted), prose);
  EXPECT_EQ(compact_extractively("# Title\n\n```\ncode\n```\n"), "");
  // 499 letters and one é of two bytes make 501, so the cut does not split a character.
  EXPECT_EQ(compact_extractively(fmt::format("{:a>499}ééé", "")).size(), 501u);
}

}  // namespace
}  // namespace orvane

/*
 * Runs patches written as JSON against small pages and compares the whole result, the refusals and
 * the section list. `edits_from` turns JSON into `Edit` values, so the record tables of the edits
 * are exercised on the way. One table holds pages and their expected text, another holds edits to
 * a fixed page with the reason and the full message they must give; sizes are tested with edits
 * built in code.
 */
#include "core/page_patch.h"

#include <gtest/gtest.h>

#include "base/digest.h"
#include "base/text.h"

namespace orvane::page_patch {
namespace {

// With `sha:<text>` in place of the digest of that text.
std::vector<Edit> edits_from(std::string_view text) {
  // The JSON escapes are resolved here, so what follows `sha:` below already has real line breaks,
  // as the page has. A digest without the prefix, such as the empty one for the title, stays as it
  // is.
  auto edits = record::from_json<std::vector<Edit>>(json::parse(text));
  for (Edit& edit : edits)
    if (auto* replacement = std::get_if<ReplaceSection>(&edit))
      if (std::string& sha = replacement->section_sha256; sha.starts_with("sha:"))
        sha = digest::sha256_hex(sha.substr(4));
  return edits;
}

TEST(PagePatchTest, EditsPartsOfAPage) {
  // `edits` are raw literals, whose "\n" is left for the JSON parser. In the case with A.1, the
  // append is listed first but lands last: the replacement covers bytes 13 to 15 and the append
  // goes in at 15. In the case with Windows breaks, "1\n2" keeps its own break, and just the added
  // ones are "\r\n".
  const struct {
    std::string_view what, body, edits, result;
  } cases[] = {
      {"replace a section's text", "# Title\n\n## A\ntext\n",
       R"([{"op":"replace_section","anchor":"## A","section_sha256":"sha:## A\ntext\n","content":"new"}])",
       "# Title\n\n## A\nnew\n"},
      {"keep the blank lines around it", "## A\n\ntext\n\n## B\n",
       R"([{"op":"replace_section","anchor":"a","section_sha256":"sha:## A\n\ntext\n\n","content":"\n\nnew\n\n"}])",
       "## A\n\nnew\n\n## B\n"},
      {"show the heading in code", "## A\nx\n",
       R"([{"op":"replace_section","anchor":"A","section_sha256":"sha:## A\nx\n","content":"```\n## A\n```"}])",
       "## A\n```\n## A\n```\n"},
      {"append to a section and replace one within it", "## A\n### A.1\nx\n## B\n",
       R"([{"op":"append","target":"section","anchor":"#   a","content":"end"},
           {"op":"replace_section","anchor":"A.1","section_sha256":"sha:### A.1\nx\n","content":"y"}])",
       "## A\n### A.1\ny\nend\n## B\n"},
      {"add sections behind what is appended to the page", "# T\ntext",
       R"([{"op":"add_section","anchor":"##  B ##","content":"\n\nb"},
           {"op":"add_section","anchor":"### C","content":""},
           {"op":"append","target":"end_of_page","anchor":" ","content":"end"}])",
       "# T\ntext\nend\n\n## B\n\nb\n\n### C\n"},
      {"write the page's own line breaks", "## A\r\nx",
       R"([{"op":"append","target":"section","anchor":"A","content":"1\n2"},
           {"op":"add_section","anchor":"## B","content":"b"}])",
       "## A\r\nx\r\n1\n2\r\n\r\n## B\r\n\r\nb\r\n"},
      {"begin an empty page", "", R"([{"op":"add_section","anchor":"## A","content":"a"}])",
       "## A\n\na\n"},
      {"empty a section whose heading ends the page", "# T\n\n## Open questions",
       R"([{"op":"replace_section","anchor":"open questions","section_sha256":"sha:## Open questions","content":""},
           {"op":"add_section","anchor":"## Decisions","content":""}])",
       "# T\n\n## Open questions\n\n## Decisions\n"},
      {"fill it", "# T\n\n## Open questions",
       R"([{"op":"append","target":"end_of_page","content":"end"},
           {"op":"replace_section","anchor":"open questions","section_sha256":"sha:## Open questions","content":"Why?"}])",
       "# T\n\n## Open questions\nWhy?\nend\n"},
      {"overlook headings in code and comments", "```\n## A\n```\n<!--\n## A\n-->\n",
       R"([{"op":"add_section","anchor":"## A","content":""}])",
       "```\n## A\n```\n<!--\n## A\n-->\n\n## A\n"},
  };
  for (const auto& [what, body, edits, result] : cases)
    EXPECT_EQ(apply_edits(body, edits_from(edits)), result) << what;
}

TEST(PagePatchTest, RefusesWhatDoesNotFit) {
  // Two headings that differ in case give an ambiguous anchor, and "C#" shows that a "#" without a
  // blank before it belongs to the title: "c" finds nothing, "## c#" exists.
  constexpr std::string_view page =
      "# Title\n## A\n### A.1\nx\n## B\n### Notes\n## C#\n### notes\n";
  const struct {
    std::string_view edits, reason, text;
  } cases[] = {
      {"[]", "invalid_patch", "at least one edit is required"},
      {R"([{"op":"append","target":"section","content":""}])", "invalid_patch",
       "append target section requires an anchor"},
      {R"([{"op":"append","target":"end_of_page","anchor":"A","content":""}])", "invalid_patch",
       "append target end_of_page cannot have an anchor"},
      {R"([{"op":"append","target":"section","anchor":"c","content":""}])", "anchor_not_found",
       "anchor not found: c"},
      {R"([{"op":"append","target":"section","anchor":"### Notes","content":""}])",
       "ambiguous_anchor", "anchor is ambiguous: ### Notes"},
      {R"([{"op":"append","target":"section","anchor":"a","content":""},
           {"op":"append","target":"section","anchor":"## A","content":""}])",
       "duplicate_target", "more than one edit targets anchor: A"},
      {R"([{"op":"append","target":"end_of_page","content":""},
           {"op":"append","target":"end_of_page","content":""}])",
       "duplicate_target", "more than one edit targets anchor: end_of_page"},
      {R"([{"op":"add_section","anchor":"# Top","content":""}])", "invalid_patch",
       "add_section anchor must be one ATX level 2-6 heading"},
      {R"([{"op":"add_section","anchor":"## Two\n## Lines","content":""}])", "invalid_patch",
       "add_section anchor must be one ATX level 2-6 heading"},
      {R"([{"op":"add_section","anchor":"## c#","content":""}])", "heading_exists",
       "heading already exists: c#"},
      {R"([{"op":"replace_section","anchor":"title","section_sha256":"","content":""}])",
       "title_section",
       "replace_section cannot target the level 1 title, whose section is the whole page: Title"},
      {R"([{"op":"replace_section","anchor":"A.1","section_sha256":"sha:### A.1\n","content":""}])",
       "section_precondition_failed", "section precondition failed: A.1"},
      {R"([{"op":"replace_section","anchor":"A.1","section_sha256":"sha:### A.1\nx\n","content":"## a.1"}])",
       "section_content_repeats_heading",
       "replace_section content must not repeat the section heading: A.1"},
      {R"([{"op":"append","target":"section","anchor":"A.1","content":""},
           {"op":"replace_section","anchor":"A","section_sha256":"sha:## A\n### A.1\nx\n","content":""}])",
       "overlapping_edits", "edits overlap"},
  };
  const auto expect_refusal = [&](const std::vector<Edit>& edits, std::string_view reason,
                                  std::string_view text) {
    try {
      apply_edits(page, edits);
      // Reached when the patch is accepted; without it such a case would pass unnoticed.
      ADD_FAILURE() << text;
    } catch (const Error& error) {
      EXPECT_EQ(error.what(), text);
      EXPECT_EQ(error.reason(), reason);
    }
  };
  // `edits_from` runs before the `try` in the lambda, so an error in the JSON of a case is not
  // taken for a refusal.
  for (const auto& [edits, reason, text] : cases) expect_refusal(edits_from(edits), reason, text);

  // "é" takes two bytes in UTF-8. Content at the limit is 131,072 bytes long, so a count of bytes
  // would refuse it as too large by itself.
  const auto appending = [](std::size_t characters) {
    return Append{
        AppendTarget::end_of_page, {}, text::replace_all(std::string(characters, 'x'), "x", "é")};
  };
  // A default `Edit` is an `Append` to a section without an anchor, which `plan` would refuse; the
  // expected text shows that the number is checked first.
  expect_refusal(std::vector<Edit>(33), "invalid_patch", "too many edits (maximum 32)");
  expect_refusal({appending(65'537)}, "invalid_patch", "edit content is too large");
  // Each one is exactly at its own limit; together they have 327,680 characters, over the 262,144
  // allowed.
  expect_refusal(std::vector<Edit>(5, appending(65'536)), "invalid_patch",
                 "combined edit content is too large");
}

TEST(PagePatchTest, ListsSections) {
  // The tag, the line indented by four and the seven "#" begin no section, and the first line
  // belongs to none. T reaches to the end of the page, A up to "## B", and B ends without a line
  // break.
  const Outline some = outline("text\n# T\n## A ##\n#tag\n    ## code\n####### seven\n## B");
  EXPECT_EQ(json::write(record::to_json(some.sections)),
            R"([{"anchor":"T","level":1,"sha256":")" +
                digest::sha256_hex("# T\n## A ##\n#tag\n    ## code\n####### seven\n## B") +
                R"("},{"anchor":"A","level":2,"sha256":")" +
                digest::sha256_hex("## A ##\n#tag\n    ## code\n####### seven\n") +
                R"("},{"anchor":"B","level":2,"sha256":")" + digest::sha256_hex("## B") + R"("}])");
  EXPECT_FALSE(some.is_truncated);

  std::string many;
  // One over the limit. Equal headings are listed like others; they matter just to an edit that
  // names one.
  for (int i = 0; i < 101; ++i) many += "# x\n";
  EXPECT_EQ(outline(many).sections.size(), 100u);
  EXPECT_TRUE(outline(many).is_truncated);
}

}  // namespace
}  // namespace orvane::page_patch

/*
 * Checks render_markdown() and without_title() by short texts and what must come of them. render()
 * supplies a fixed page address and a link rule of its own, so the expected links can be told from
 * the text alone. One test feeds in long texts that would be costly if the work grew much faster
 * than their length, and bounds both output and time.
 */
#include "web/frame/markdown.h"

#include <chrono>
#include <gmock/gmock.h>

namespace orvane::web {
namespace {

using testing::HasSubstr;

RenderedMarkdown render(std::string_view text) {
  // Destinations that end in ".md" become "page:" plus themselves; others lead nowhere. "code" in
  // the "main.cpp" case therefore stands there without a link.
  return render_markdown(text, "w/a/b/p/x.md", [](std::string_view destination) -> std::optional<std::string> {
    if (destination.ends_with(".md")) return "page:" + std::string(destination);
    return std::nullopt;
  });
}

TEST(MarkdownTest, ShowsTextAndLoadsNothing) {
  const struct { const char* text; const char* html; } cases[] = {
      {"a <b>bold</b> word", "<p>a &lt;b&gt;bold&lt;/b&gt; word</p>"},
      {"<script>\nalert(1)\n</script>", "&lt;script&gt;"},
      {"![a *cat*](https://evil.example/x.png)", "<p>a <em>cat</em></p>"},
      {"![logo](static/logo.png)", "<img src=\"static/logo.png\""},
      {"![x](static/../search?q=a)", "<p>x</p>"},
      {"[go](javascript:alert(1)) [on](JaVaScRiPt:alert(1))", "<p>go on</p>"},
      {"[site](https://example.com/a?b=c&d)", "<a href=\"https://example.com/a?b=c&amp;d\">site</a>"},
      {"[plan](plan.md) [code](main.cpp)", "<a href=\"page:plan.md\">plan</a> code"},
      {"[there](#later)", "<a href=\"w/a/b/p/x.md#later\">there</a>"},
      {"~~old~~", "<del>old</del>"},
      {"[](![)[]]()", "<p>"},  // more ends than beginnings
      {"![a *b* [c](d.md)](static/e.png \"f\")", "<img src=\"static/e.png\" alt=\"a b c\" title=\"f\">"},
      {"|a|b|\n|-|:-:|\n|1|", "<td>1</td>\n<td align=\"center\"></td>"},
      {"- [x] done", "<li><input type=\"checkbox\" checked disabled> done</li>"},
      {"[go](javascript&colon;alert(1)) &copy; &lt;b&gt;", "<p>go © &lt;b&gt;</p>"},
      {"```c++\n\"a\" -- [^1]\n```\n[^1]: b", "<code class=\"language-c++\">&quot;a&quot; -- [^1]\n</code>"},
  };
  for (const auto& [text, html] : cases) EXPECT_THAT(render(text).html, HasSubstr(html)) << text;
}

TEST(MarkdownTest, SignsAreSetAsInPrint) {
  // The mark before 90s closes although a bracket stands before it, because a digit follows.
  // Escaped quotation marks and those in code stay straight.
  EXPECT_EQ(render("\"*Yes*\" -- it's 'his' ('90s)--- \\\"a\\\" `\"b\"` and...").html,
            "<p>“<em>Yes</em>” – it’s ‘his’ (’90s)— &quot;a&quot; <code>&quot;b&quot;</code> and…</p>\n");
}

TEST(MarkdownTest, NotesStandAtTheEnd) {
  // The numbers follow the order of the marks, not of the definitions: b is 1, a is 2, and c,
  // cited only in a's text, is 3. The second mark of b has no id. d is never cited, and e has no
  // definition.
  const std::string html = render("A[^b] claim[^a], twice[^b].\n\n[^a]: Of *ours*,\n    and more[^c].\n[^b]: Seen\nthere.\n[^d]: Unused.\n"
                                  "[^c]: Last.\n\nEnd[^e].").html;
  EXPECT_THAT(html, testing::StartsWith("<p>A<sup id=\"fnref-1\"><a href=\"w/a/b/p/x.md#fn-1\">1</a></sup> claim<sup id=\"fnref-2\">"));
  EXPECT_THAT(html, HasSubstr(", twice<sup><a href=\"w/a/b/p/x.md#fn-1\">1</a></sup>.</p>\n<p>End[^e].</p>\n<section"));
  EXPECT_THAT(html, testing::ContainsRegex("<li id=\"fn-1\">\n<p>Seen\nthere.</p>(.|\n)*Of <em>ours</em>,\nand more(.|\n)*<p>Last.</p>"));
  EXPECT_THAT(html, testing::Not(HasSubstr("Unused")));
}

// Whoever opens such a page would wait for minutes, or end the server for everybody.
TEST(MarkdownTest, NoTextCostsMuchMoreThanItsLength) {
  const auto times = [](int count, std::string_view text) {
    std::string all;
    for (int i = 0; i < count; ++i) all += text;
    return all;
  };
  // Short sources that ask for large results: 22,000 links to an address of 20,000 bytes make 440
  // MB, and 3,000 rows filled up to 3,000 cells make 9 million cells. The address without a scheme
  // gives no link here, so it is the bytes looked at that count, not those written.
  const std::string texts[] = {
      "## " + times(60'000, "*a ") + "b" + times(60'000, " b*"),
      times(3'000, "|a") + "\n" + times(3'000, "|-") + "\n" + times(3'000, "x\n"),
      times(100, "|a") + "\n" + times(100, "|-") + "\n" + times(100'000, "x\n"),
      "[a]: http://b/" + times(20'000, "u") + "\n\n" + times(22'000, "[a]"),
      "[a]: " + times(20'000, "u") + "\n\n" + times(22'000, "[a]"),
      times(20'000, "# a\n"),
      times(100'000, "~a ") + times(100'000, "b~"),
      times(100'000, "\"')") + times(200'000, "[^") + "\n\n[^a]: b",
  };
  for (const std::string& text : texts) {
    const auto begin = std::chrono::steady_clock::now();
    // A little above the writer's own limit of 16,777,216 bytes.
    EXPECT_LT(render(text).html.size(), 17'000'000u) << text.substr(0, 20);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(4)) << text.substr(0, 20);
  }
}

TEST(MarkdownTest, HeadingsHaveAddresses) {
  const RenderedMarkdown page = render("# Top\n## Intro\n## Intro\n### Café -- `Über`\n## ?!\n#### Deep");
  EXPECT_THAT(page.html, HasSubstr("<h2 id=\"intro\">Intro</h2>\n<h2 id=\"intro-1\">Intro</h2>"));
  EXPECT_THAT(page.html, HasSubstr("<h3 id=\"café-über\">"));
  EXPECT_THAT(page.html, HasSubstr("<h2 id=\"section\">"));
  const json::Array contents = page.contents("here");
  // Of the six headings, "Top" and "Deep" are of the first and fourth level and left out.
  ASSERT_EQ(contents.size(), 4u);
  EXPECT_EQ(json::text_of(contents[1], "href"), "here#intro-1");
  EXPECT_TRUE(render("## Alone").contents("here").empty());
}

TEST(MarkdownTest, ATitleStandsThereOnce) {
  for (const char* body : {"\n# Plan \n\nText", "Plan\n====\n\nText"}) EXPECT_EQ(without_title(body, "Plan"), "Text");
  // A lower heading, another case, no underline and no blank behind the sign: each keeps the body
  // as it is.
  for (const char* body : {"## Plan\nText", "# plan\nText", "Plan\nText", "#Plan"})
    EXPECT_EQ(without_title(body, "Plan"), body);
}

}  // namespace
}  // namespace orvane::web

#include "web/frame/markdown.h"

#include <gmock/gmock.h>

namespace orvane::web {
namespace {

using testing::HasSubstr;

RenderedMarkdown render(std::string_view text) {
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
      {"~~old~~\n\n|a|\n|-|\n|1|", "<del>old</del>"},
  };
  for (const auto& [text, html] : cases) EXPECT_THAT(render(text).html, HasSubstr(html)) << text;
}

TEST(MarkdownTest, HeadingsHaveAddresses) {
  const RenderedMarkdown page = render("# Top\n## Intro\n## Intro\n### Café -- `Über`\n## ?!\n#### Deep");
  EXPECT_THAT(page.html, HasSubstr("<h2 id=\"intro\">Intro</h2>\n<h2 id=\"intro-1\">Intro</h2>"));
  EXPECT_THAT(page.html, HasSubstr("<h3 id=\"café-über\">"));
  EXPECT_THAT(page.html, HasSubstr("<h2 id=\"section\">"));
  const json::Array contents = page.contents("here");
  ASSERT_EQ(contents.size(), 4u);
  EXPECT_EQ(json::text_of(contents[1], "href"), "here#intro-1");
  EXPECT_TRUE(render("## Alone").contents("here").empty());
}

TEST(MarkdownTest, ATitleStandsThereOnce) {
  for (const char* body : {"\n# Plan \n\nText", "Plan\n====\n\nText"}) EXPECT_EQ(without_title(body, "Plan"), "Text");
  for (const char* body : {"## Plan\nText", "# plan\nText", "Plan\nText", "#Plan"})
    EXPECT_EQ(without_title(body, "Plan"), body);
}

}  // namespace
}  // namespace orvane::web

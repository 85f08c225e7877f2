/*
 * Checks what templates turn into and that faulty ones throw. Both tests go through filled(),
 * which parses a text as a template and fills it with a simple message function.
 */
#include "base/html_template.h"

#include <gtest/gtest.h>

namespace orvane::html {
namespace {

// A message comes out as its id and its arguments in JSON, so a case shows what was passed: the
// string `a b` gives `of="a b"`, which the template then escapes.
std::string filled(std::string_view text, const json::Object& values = {}) {
  return Template("test", text).fill(values, [](std::string_view id, const Arguments& arguments) {
    std::string message(id);
    for (const auto& [name, value] : arguments)
      message.append(" ").append(name).append("=").append(json::write(value));
    return message;
  });
}

TEST(HtmlTemplateTest, FillsInValuesMessagesAndBranches) {
  const json::Object values = {{"name", "<a href='x'>&\"</a>"},
                               {"count", 3},
                               {"is_open", true},
                               {"none", json::Array()},
                               {"pages", {{{"path", "a.md"}}, {{"path", "b.md"}}}},
                               {"sort", "open"}};
  // `pages.path` asks a list for a key and comes out empty. In the last case the loop's tags
  // vanish with their indentation and line breaks, while the `<li>` line keeps its own.
  const struct {
    const char* text;
    const char* expected;
  } cases[] = {
      {"{{ name }}", "&lt;a href=&#x27;x&#x27;&gt;&amp;&quot;&lt;/a&gt;"},
      {"{{ html name }}", "<a href='x'>&\"</a>"},
      {"{{ script name }}", R"("\u003ca href='x'\u003e\u0026\"\u003c/a\u003e")"},
      {"{{ count }}{{ missing }}{{ pages.path }}", "3"},
      {"{{ t web-count count=count of=\"a b\" }}", "web-count count=3 of=&quot;a b&quot;"},
      {"{{ script t web-x }}", "\"web-x\""},
      {"{{ for page in pages }}{{ page.path }},{{ end }}", "a.md,b.md,"},
      {"{{ for page in none }}x{{ else }}nothing{{ end }}", "nothing"},
      {"{{ if is_open }}yes{{ else }}no{{ end }}{{ if not is_open }}closed{{ end }}", "yes"},
      {"{{ if sort is \"open\" }}1{{ end }}{{ if sort is \"pages\" }}2{{ end }}", "1"},
      {"<ul>\n  {{ for page in pages }}\n  <li>{{ page.path }}</li>\n  {{ end }}\n</ul>",
       "<ul>\n  <li>a.md</li>\n  <li>b.md</li>\n</ul>"},
  };
  for (const auto& c : cases) EXPECT_EQ(filled(c.text, values), c.expected) << c.text;
}

TEST(HtmlTemplateTest, AFaultIsFoundWhenTheFileIsRead) {
  // Each of these already fails in the constructor of Template, before anything is filled in.
  for (const char* text : {"{{ if x }}", "{{ end }}", "{{ x", "{{ }}", "{{ for x of y }}{{ end }}", "{{ a b }}",
                           "{{ if a b c d }}{{ end }}", "{{ t }}"})
    EXPECT_THROW(filled(text), std::logic_error) << text;
}

}  // namespace
}  // namespace orvane::html

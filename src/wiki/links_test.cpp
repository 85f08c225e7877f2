/*
 * Checks which pages a text and its frontmatter lead to, and what rewriting wiki links changes or
 * leaves alone. `shown` turns a list of links into one line, so the comparisons cover their order
 * too. Code and links into other projects stand between the links that are meant, so one change
 * too many shows up as well.
 */
#include "wiki/links.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

namespace orvane {
namespace {

// "web/api:notes/a.md fixes", one after the other.
std::string shown(const std::vector<PageLink>& links) {
  std::string text;
  for (const PageLink& link : links) {
    if (!text.empty()) text += ", ";
    if (link.workspace) text += *link.workspace + "/";
    if (link.project) text += *link.project + ":";
    text += link.path;
    if (link.relation) text.append(" ").append(record::name(*link.relation));
  }
  return text;
}

// All texts stand in notes/a.md: [x](Topic) leads to notes/Topic.md, but [[Topic]] counts from the
// top. The links come sorted and once each, so [[a|A]] and [[a]] give a single a.md, ahead of
// c.md.
TEST(LinksTest, FindsThePagesThatATextLinksTo) {
  const struct { std::string_view body, links; } cases[] = {
      {"[[Topic]] [x](Topic) [x](/Topic) [x](../up.md)", "Topic.md, notes/Topic.md, up.md"},
      {"[x](../../up.md) [[../up]] [[ ]] [[#part]] [[.md]] [[notes/]]", ""},
      {"[x](my%20page.md) [[my%20page]] [x](bad%0Aname.md) [x](%FF.md)",
       "my%20page.md, notes/my page.md"},
      {"https://a.b/c.md [x](https://a.b/c.md) [x](MAILTO:a) [x](//a.md) [x](a.png) [x](#b) "
       "![x](a.md)",
       ""},
      {"[x](a.md#section) [x](b.md?v=2) [[c#part|C]] [[a|A]] [[a]]",
       "a.md, c.md, notes/a.md, notes/b.md"},
      {"[x](/a.md \"Title\") [x](</my page.md>) [x](/notes (old).md)",
       "a.md, my page.md, notes (old).md"},
      {"[![picture](a.png)](/b.md) \\[x](/c.md) [x]\\(/d.md) \\![x](/e.md) [x [y](/f.md)](/g.md)",
       "b.md, e.md, f.md"},
      {"```\n[[a]]\n```\n`[[b]]` [[c]] ``[x](/d.md)` `` [[e]] ` [[f]]", "c.md, e.md, f.md"},
      {"[[web/api:routes]] [[api:routes]] [[_global:style]] [[file:x]]",
       "api:routes.md, web/api:routes.md, default/_global:style.md"},
      {"| [[plan\\|The plan]] |\r\n[[open", "plan.md"},
  };
  for (const auto& [body, links] : cases)
    EXPECT_EQ(shown(page_links({}, body, "notes/a.md")), links) << body;
}

TEST(LinksTest, ReadsTheRelationsThatNameAPage) {
  // The number, the paths that name no page, the key Fixes with its capital, and a value that is
  // no list are all passed over.
  const json::Value frontmatter = json::parse(R"({"relations":{
      "fixes":["auth/login","web/api:routes",1,"diagram.png","notes/","a//b","../c"],
      "causes":["_global:style"],"Fixes":["x"],"contradicts":"x"}})");
  EXPECT_EQ(shown(page_links(frontmatter, "[[z]]", "a.md")),
            "z.md, auth/login.md fixes, web/api:routes.md fixes, default/_global:style.md causes");
}

TEST(LinksTest, ChangesNothingButTheLinksThatAreMeant) {
  const std::string_view body =
      "[[old|Old page]] [[old#part]]\r\n`[[old]]` [[api:old]] [[other]]\n~~~\n[[old]]\n";
  // The anchor goes with the old target, while a shown text stays. The fence is never closed, so
  // it reaches to the end.
  EXPECT_EQ(retarget_wiki_links(body, {{"old.md", "new"}}),
            "[[new|Old page]] [[new]]\r\n`[[old]]` [[api:old]] [[other]]\n~~~\n[[old]]\n");
  EXPECT_EQ(unlink_wiki_links(body, {{"old.md"}}),
            "Old page old#part\r\n`[[old]]` [[api:old]] [[other]]\n~~~\n[[old]]\n");
  // With a project given, only the link that names it matches.
  EXPECT_EQ(unlink_wiki_links(body, {{"old.md", {}, "api"}}),
            "[[old|Old page]] [[old#part]]\r\n`[[old]]` api:old [[other]]\n~~~\n[[old]]\n");
  EXPECT_EQ(retarget_wiki_links("| [[old\\|Old]] |", {{"old.md", "new"}}), "| [[new\\|Old]] |");
}

TEST(LinksTest, ExportsLinksThatOtherProgramsFollow) {
  const struct { std::string_view path, body, exported; } cases[] = {
      {"a/b/page.md", "[[a/c/x]] [[a/b/y#part]]", "[a/c/x](../c/x.md) [a/b/y#part](y.md#part)"},
      {"a/b/page.md", "[[a/c/x|See (x)]]", "[See \\(x\\)](../c/x.md)"},
      {"page.md", "[[R&D notes]] [[50%]]", "[R&D notes](<R%26D notes.md>) [50%](50%25.md)"},
      {"page.md", "[[web/api:x]] [[api:x]] [[app:x]]", "[web/api:x](x.md) [api:x](x.md) [[app:x]]"},
      {"page.md", "[[a) (b]] [[x <y>]]", "[a\\) \\(b](<a) (b.md>) [[x <y>]]"},
  };
  // The exporting project is api in web, so links naming it become relative paths, and [[app:x]]
  // stays.
  for (const auto& [path, body, exported] : cases)
    EXPECT_EQ(export_wiki_links(body, path, "web", "api"), exported) << body;
}

}  // namespace
}  // namespace orvane

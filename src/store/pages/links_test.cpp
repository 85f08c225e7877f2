/*
 * Checks how links between pages are stored, led to the latest version of their target, and read
 * back for different viewers. Most tests write pages through one helper and compare the result as
 * "workspace/project:path" strings, so that a link to the right path in the wrong project still
 * fails. Links are often written before their target exists, so the order of the writes is part of
 * what a test checks.
 */
#include "store/pages/links.h"

#include <gmock/gmock.h>

#include "store/pages/test_pages.h"

namespace orvane {
namespace {

using testing::ElementsAre;
using testing::Field;
using testing::IsEmpty;
using testing::Pair;

// The base fixture's `scope` shows up in the expected names as "default/api". `web` lies in the
// same workspace, so a link from `scope` reaches it by the project's name alone.
struct PageLinksTest : PagesTest {
  const Scope web = add_project("default", {.name = "web"});
  const Viewer root{.is_unrestricted = true};

  // Each call passes a newly generated text to page(), so that two writes to the same path differ.
  // Writing a path again makes a new version, on which the tests of old and new targets rely.
  Uuid write_linking(const Scope& from, std::string path, std::vector<PageLink> links) {
    pages::NewPage linking = page(std::move(path), Uuid::generate().text());
    linking.scope = from;
    linking.links = std::move(links);
    return write(std::move(linking));
  }
  // "workspace/project:path" of the pages to which the latest version of a page leads.
  std::vector<std::string> targets(const Scope& from, std::string_view path, const Viewer& viewer) {
    return names(links::neighbours(db, from, path, {viewer, {.sees_all = true}}).links);
  }
  // Reads as the unrestricted viewer, so that an empty list means that the links lead nowhere, not
  // that a target is hidden.
  std::vector<std::string> targets(const Scope& from, std::string_view path) {
    return targets(from, path, root);
  }
  static std::vector<std::string> names(const links::LinkedPages& linked) {
    std::vector<std::string> names;
    for (const links::LinkedPage& target : linked.pages)
      names.push_back(target.workspace + "/" + target.project + ":" + target.path);
    return names;
  }
};

TEST_F(PageLinksTest, LeadToTheLatestVersionWheneverItIsWritten) {
  // Four links make three rows: the second repeats the first, the third differs in its relation
  // and the fourth in its project.
  write_linking(scope, "a.md",
                {{"b.md"},
                 {"b.md"},
                 {.path = "b.md", .relation = Relation::contradicts},
                 {.path = "b.md", .project = "web"}});
  EXPECT_EQ(count("links"), 3) << "each target and relation once";
  EXPECT_THAT(targets(scope, "a.md"), IsEmpty());
  // The first round creates the targets, the second gives them new versions. The list must be the
  // same after both: links written earlier are led along, and b.md comes once although two rows,
  // plain and contradicting, lead to it.
  for (int version = 0; version < 2; ++version) {
    write_linking(scope, "b.md", {});
    write_linking(web, "b.md", {});
    EXPECT_THAT(targets(scope, "a.md"), ElementsAre("default/api:b.md", "default/web:b.md"));
  }
  const links::Neighbours contradicted =
      links::neighbours(db, scope, "b.md", Reader::everything(), {}, Relation::contradicts);
  EXPECT_THAT(names(contradicted.backlinks), ElementsAre("default/api:a.md"));

  // Takes away the target in one project only; the page with the same path in `web` must stay
  // linked.
  pages::remove(db, scope, "b.md", {});
  EXPECT_THAT(targets(scope, "a.md"), ElementsAre("default/web:b.md"));
}

// The link names no workspace, and "work" gets no _global here, so a lookup in the source's own
// workspace would find nothing.
TEST_F(PageLinksTest, TheGlobalProjectIsTheSameFromEveryWorkspace) {
  const Scope elsewhere = add_project("work", {.name = "api"});
  const Scope global = add_project("default", {.name = "_global"});
  write_linking(elsewhere, "a.md", {{.path = "rule.md", .project = "_global"}});
  write_linking(global, "rule.md", {});
  EXPECT_THAT(targets(elsewhere, "a.md"), ElementsAre("default/_global:rule.md"));
}

TEST_F(PageLinksTest, AProjectThatMovesIsFoundAtItsNewPlaceOnly) {
  const Scope work = add_project("work", {.name = "tools"});
  write_linking(web, "b.md", {{.path = "c.md", .project = "tools"}});
  write_linking(scope, "from default.md", {{.path = "b.md", .project = "web"}});
  write_linking(work, "from work.md", {{.path = "b.md", .project = "web"}});
  // Names the workspace outright. No "web" is in "work" yet, so this link leads nowhere until the
  // move.
  write_linking(work, "by full name.md", {{.path = "b.md", .workspace = "work", .project = "web"}});
  write_linking(work, "c.md", {});
  EXPECT_THAT(targets(scope, "from default.md"), ElementsAre("default/web:b.md"));

  // Pages hold their workspace beside their project, so both tables are changed before links are
  // resolved again. The project keeps its id, which is why the last check can pair the new
  // workspace with the old project id.
  db.run("UPDATE projects SET workspace_id = ?1 WHERE id = ?2", work.workspace, web.project);
  db.run("UPDATE pages SET workspace_id = ?1 WHERE project_id = ?2", work.workspace, web.project);
  links::reresolve(db, web.project);
  EXPECT_THAT(targets(scope, "from default.md"), IsEmpty());
  EXPECT_THAT(targets(work, "from work.md"), ElementsAre("work/web:b.md"));
  EXPECT_THAT(targets(work, "by full name.md"), ElementsAre("work/web:b.md"));
  EXPECT_THAT(targets({work.workspace, web.project}, "b.md"), ElementsAre("work/tools:c.md"));
}

TEST_F(PageLinksTest, OnlyWhatTheViewerMayReadIsListedAndCounted) {
  const Scope secret = add_project("default", {.name = "secret"}, AccessMode::restricted);
  for (const char* path : {"1.md", "2.md", "3.md"}) write_linking(scope, path, {{"hub.md"}});
  write_linking(secret, "4.md", {{.path = "hub.md", .project = "api"}});
  write_linking(scope, "hub.md", {{"1.md"}});
  // The limit of 2 shortens the list but not the total: root counts three pages of "api" and one
  // of "secret", a viewer without rights counts three and is shown the first two by path.
  const auto backlinks = [&](const Viewer& viewer) {
    return links::neighbours(db, scope, "hub.md", {viewer, {.sees_all = true}}, 2).backlinks;
  };
  EXPECT_EQ(backlinks(root).total, 4);
  EXPECT_EQ(backlinks({}).total, 3);
  EXPECT_THAT(names(backlinks({})), ElementsAre("default/api:1.md", "default/api:2.md"));
}

TEST_F(PageLinksTest, APageCountsItsLinksAlsoToItselfAndToPagesThatAreLeftOut) {
  // Gives a.md a degree of 4: its links to itself, b.md and c.md, and the one from b.md. The link
  // to nowhere.md has no page at its end and does not count.
  write_linking(scope, "a.md", {{"a.md"}, {"b.md"}, {"c.md"}, {"nowhere.md"}});
  write_linking(scope, "b.md", {{"a.md"}});
  write_linking(scope, "c.md", {});
  const links::Graph graph = links::graph(db, scope, {root, {.sees_all = true}}, 2);
  EXPECT_THAT(graph.nodes, ElementsAre(Field(&links::Graph::Node::degree, 4), Field(&links::Graph::Node::degree, 2)));
  // The edge from a.md to c.md is missing because only two nodes were asked for, though it still
  // counts in the degree of a.md.
  EXPECT_THAT(graph.edges, ElementsAre(Pair("a.md", "a.md"), Pair("a.md", "b.md"), Pair("b.md", "a.md")));
  EXPECT_EQ(graph.total, 3);
}

TEST_F(PageLinksTest, LinksBetweenProjectsCanBeAskedForOne) {
  const Scope till = add_project("default", {.name = "till"});
  write_linking(till, "till.md", {});
  write_linking(web, "web.md", {{.path = "till.md", .project = "till"}});
  write_linking(scope, "api.md", {{.path = "till.md", .project = "till"}});
  // Both links end in "till", so asking for it finds them as their target; "web" is the source of
  // only one.
  const auto count = [&](std::optional<Uuid> project) {
    return links::across_projects(db, {root, {.sees_all = true}}, project).size();
  };
  EXPECT_EQ(count({}), 2);
  EXPECT_EQ(count(till.project), 2);
  EXPECT_EQ(count(web.project), 1);
}

TEST_F(PageLinksTest, ALinkToAnotherProjectThatLeadsNowhereIsDangling) {
  write_linking(web, "there.md", {});
  add_project("default", {.name = "secret"}, AccessMode::restricted);
  // Only two of the five are reported: the first stays in its own project, the second finds its
  // page, and the fourth names a restricted project, about which nothing may be told.
  write_linking(scope, "a.md",
                {{"missing in its own project.md"},
                 {.path = "there.md", .project = "web"},
                 {.path = "x.md", .project = "nowhere"},
                 {.path = "x.md", .project = "secret"},
                 {.path = "x.md", .workspace = "default", .project = "web"}});
  const std::vector<links::DanglingLink> dangling = links::dangling_across_projects(db, scope);
  ASSERT_EQ(dangling.size(), 2u);
  EXPECT_EQ(dangling[0].to_project, "nowhere");
  EXPECT_FALSE(dangling[0].project_exists);
  EXPECT_EQ(dangling[1].to_workspace, "default");
  EXPECT_TRUE(dangling[1].project_exists);
}

}  // namespace
}  // namespace orvane

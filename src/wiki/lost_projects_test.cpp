/*
 * Takes the row of a project away while its directory stays in the wiki, and checks what taking it
 * in again makes of its pages, name, access and authors. The single-machine tests lose a project
 * and call `found`, which looks for lost projects, reconciles, and then asks the store. The shared
 * tests copy the wiki directory between two machines in either order and expect both to end with
 * the same projects and files. Where two projects become one, the smaller id wins, so the
 * expectations rest on which of them was made first.
 */
#include "wiki/lost_projects.h"

#include <gtest/gtest.h>

#include "store/pages/listing.h"
#include "store/people/users.h"
#include "store/projects/scope.h"
#include "store/projects/settings.h"
#include "store/projects/tombstones.h"
#include "store/sessions/sessions.h"
#include "wiki/reconciliation.h"
#include "wiki/test_wiki.h"

namespace orvane::wiki {
namespace {

struct LostProjectsTest : testing::Test, TestWiki {
  // As a power cut does it.
  void lose(const Scope& scope) {
    // Only the database is touched. The directory has to stay, since it is what the project is
    // recognised by afterwards.
    store.write("lose", [&](db::Connection& db) {
      db.run("DELETE FROM projects WHERE id = ?1", scope.project);
    });
  }
  // Taking in settles the project and its files, and the page is asked of the store only after the
  // reconciliation that follows. Nothing comes back when the scope has no such page.
  std::optional<pages::Page> found(const Scope& scope, std::string_view path) {
    take_in_lost_projects(wiki);
    Reconciliation(wiki, false).run();
    return store.read([&](db::Connection& db) { return pages::latest(db, scope, path); });
  }
};

TEST_F(LostProjectsTest, TheirPagesComeBackAsThoseOfTheirAuthors) {
  const Uuid anna = store.write("add", [](db::Connection& db) {
    const Uuid id = Uuid::generate();
    db.run("INSERT INTO users (id, username, created_at) VALUES (?1, 'anna', 0)", id);
    return id;
  });
  // One page is written by a user and the other only within a session, which is what the two
  // expected trust classes tell apart.
  wiki.write({.scope = project, .path = "a.md", .body = "hers"},
             {.actor = {.user = "anna"}, .user_id = anna});
  wiki.write({.scope = project, .path = "b.md", .body = "text", .frontmatter = {{"session_id", "s"}}}, {});
  lose(project);

  EXPECT_EQ(found(project, "a.md")->trust, TrustClass::operator_authored);
  EXPECT_EQ(found(project, "b.md")->trust, TrustClass::model_generated);
  store.read([&](db::Connection& db) {
    EXPECT_EQ(db.value<Uuid>("SELECT author_id FROM pages WHERE path = 'a.md'"), anna);
    // The name can only come from the manifest in the directory, as the row that held it is gone.
    EXPECT_EQ(projects::require(db, project).name, "scratch");
  });
}

TEST_F(LostProjectsTest, ANamesakeGetsThePages) {
  write("notes/a.md", "first");
  write("notes/b.md", "only here");
  lose(project);
  // Made after the lost project, so the namesake gives up its own id and takes the lost one. That
  // is why all pages are looked for under `project`, and why the namesake's directory must be
  // gone. Its text of notes/a.md is the later one and keeps the path, while "first" moves to
  // recovered/.
  const Scope namesake = add_project("scratch");
  wiki.write({.scope = namesake, .path = "notes/a.md", .body = "second"}, {});

  EXPECT_EQ(found(project, "notes/a.md")->body, "second");
  EXPECT_EQ(found(project, "notes/b.md")->body, "only here");
  EXPECT_EQ(found(project, "recovered/notes/a.md")->body, "first");
  EXPECT_FALSE(std::filesystem::exists(wiki.files().root() / page_file(namesake.workspace, namesake.project)));
}

// Two machines have worked alone, and share their wikis from then on.
struct SharedWikiTest : testing::TestWithParam<bool> {
  using Texts = std::map<std::string, std::string>;

  static void look(TestWiki& machine) {
    take_in_lost_projects(machine.wiki);
    Reconciliation(machine.wiki, false).run();
  }
  // As git does it: what the one has taken away goes there, too.
  static void pull(TestWiki& to, const TestWiki& from, bool has_met) {
    const auto& [source, target] = std::pair(from.directory.path() / "wiki", to.directory.path() / "wiki");
    // After the first meeting the target becomes a mirror of the source, so directories that the
    // other machine has moved away vanish here too. At the first meeting nothing is removed, and
    // both sets of directories lie side by side. Each machine keeps its own .git.
    for (const auto& entry : std::filesystem::directory_iterator(target))
      if (has_met && entry.path().filename() != ".git") std::filesystem::remove_all(entry);
    // Without an option to overwrite, the copy throws on a file that exists on both sides. The
    // first pull therefore needs wikis that have no file path in common.
    for (const auto& entry : std::filesystem::directory_iterator(source))
      if (entry.path().filename() != ".git")
        std::filesystem::copy(entry, target / entry.path().filename(), std::filesystem::copy_options::recursive);
    look(to);
  }
  static Texts pages_of(TestWiki& machine) {
    return machine.store.read([](db::Connection& db) {
      Texts texts;
      for (const projects::Project& project : projects::all(db))
        for (const auto& [path, version] : pages::latest_ids(db, project.scope))
          texts[file_of({project.scope, path})] = pages::latest(db, project.scope, path)->body;
      return texts;
    });
  }
};

TEST_P(SharedWikiTest, BothAgreeOnTheProjectsAndKeepAllPages) {
  // The order of these two counts: the one made first has the smaller ids, and both machines have
  // to settle on those.
  TestWiki older, newer;
  newer.write("same.md", "newer");
  older.write("same.md", "older");  // and later: this one stays at its place
  newer.wiki.write({.scope = newer.add_project("tools"), .path = "only.md", .body = "there"}, {});
  TestWiki &first = GetParam() ? older : newer, &second = GetParam() ? newer : older;

  // The first machine now holds both wikis and merges them. The second then gets the merged
  // result, and must accept it without moving anything back.
  pull(first, second, false);
  pull(second, first, true);
  const Texts texts = pages_of(first);
  // These are same.md, its other text in recovered/, and only.md from the project "tools", which
  // had no namesake.
  EXPECT_EQ(texts.size(), 3);
  EXPECT_TRUE(texts.contains(file_of({older.project, "same.md"})));
  EXPECT_TRUE(texts.contains(file_of({older.project, "recovered/same.md"})));
  EXPECT_EQ(pages_of(second), texts);
  // Had the second not waited for the first, it would have done the same.
  EXPECT_EQ(texts.at(file_of({older.project, "same.md"})), "older");
  // Both go on with what they had in mind, and the files stay where they are.
  EXPECT_EQ(newer.store.read([&](db::Connection& db) {
    // The id that newer has used so far must still lead to the common project, because its
    // sessions go on naming it.
    return scope::by_id(db, "default", newer.project.project, {.is_unrestricted = true}, Access::write).ids;
  }), older.project);
  newer.wiki.write({.scope = newer.project, .path = "late.md", .body = "late"}, {});
  EXPECT_EQ(pages_of(newer).at(file_of({older.project, "late.md"})), "late");
  // A further look finds nothing to do on either machine, so they don't keep moving files for each
  // other.
  EXPECT_EQ(take_in_lost_projects(first.wiki) + take_in_lost_projects(second.wiki), 0);
}

TEST_P(SharedWikiTest, WhatOneOfThemHasClosedIsClosedOnBoth) {
  TestWiki older, newer;
  // The open project has the smaller id, so the joined one carries the id of `open` but the access
  // of `closed`. If older pulls first, its own project is closed on joining; if newer does, its
  // closed project takes over the id and stays closed.
  const Scope open = older.add_project("payroll"), closed = newer.add_project("payroll");
  older.wiki.write({.scope = open, .path = "a.md", .body = "everybody's"}, {});
  newer.store.write("close", [&](db::Connection& db) {
    project_settings::set_access_mode(db, closed.project, AccessMode::restricted, {});
  });
  newer.wiki.write({.scope = closed, .path = "b.md", .body = "secret"}, {});
  TestWiki &first = GetParam() ? older : newer, &second = GetParam() ? newer : older;

  pull(first, second, false);
  pull(second, first, true);
  for (TestWiki* machine : {&older, &newer}) {
    // Writing the manifests anew and looking again must not open the project on either side.
    machine->wiki.refresh_scope_manifests();  // as each start does
    look(*machine);
    machine->store.read([&](db::Connection& db) {
      const auto page = pages::latest(db, open, "b.md");
      EXPECT_EQ(page ? page->body : "none", "secret");
      EXPECT_EQ(projects::require(db, open).access_mode, AccessMode::restricted);
    });
  }
}
INSTANTIATE_TEST_SUITE_P(WhoeverPullsFirst, SharedWikiTest, testing::Bool());

TEST_F(LostProjectsTest, WhatWasClosedToOthersStaysSo) {
  const Uuid session = Uuid::generate(), nobodys = Uuid::generate();
  const std::string path = "sessions/" + session.text() + ".md";
  for (const auto& [id, actor] : {std::pair(session, ActorContext{.user = "anna"}), {nobodys, {}}})
    wiki.write({.scope = project,
                .path = "sessions/" + id.text() + ".md",
                .body = "secret",
                .frontmatter = {{"session_id", id.text()}}},
               {.actor = actor});
  const auto access = [&](db::Connection& db) {
    return projects::require(db, project).access_mode;
  };
  store.write("close", [&](db::Connection& db) {
    project_settings::set_access_mode(db, project.project, AccessMode::restricted, {});
  });
  // Puts the access mode into the manifest before the row is lost; taking in reads it from there.
  wiki.refresh_scope_manifests();
  lose(project);
  // Somebody has worked there since, and root has no longer been alone.
  const Scope namesake = add_project("scratch");
  store.write("others come", [](db::Connection& db) { return give_rest_to(db, "user:root"); });

  EXPECT_TRUE(found(project, path));
  EXPECT_FALSE(found(namesake, path));
  EXPECT_EQ(store.read(access), AccessMode::restricted);
  const auto owner = [&](const Uuid& session) {
    return store.read([&](db::Connection& db) { return sessions::find(db, session); })->owner;
  };
  EXPECT_EQ(owner(session), "user:anna");
  found(project, "sessions/" + nobodys.text() + ".md");
  EXPECT_EQ(owner(nobodys), "user:root");
}

// Server 2 has an open project of the name that is closed on server 1.
TEST_F(LostProjectsTest, NobodyGetsIntoAClosedProjectByAnOpenOneOfItsName) {
  project = add_project("payroll");
  write("a.md", "secret");
  store.write("close", [&](db::Connection& db) {
    project_settings::set_access_mode(db, project.project, AccessMode::restricted, {});
  });
  wiki.refresh_scope_manifests();
  lose(project);
  const Scope namesake = add_project("payroll");
  // Dan has two ways into the open project, as its creator and by a grant. Joining has to remove
  // both, or he could read the secret page.
  const Uuid dan = store.write("people", [&](db::Connection& db) {
    const Uuid user = users::create(db, {.username = "dan"}, 1).id;
    db.run("UPDATE projects SET created_by = ?1 WHERE id = ?2", user, namesake.project);
    db.run("INSERT INTO project_grants (workspace_id, project_id, user_id, level, granted_at)"
           " VALUES (?1, ?2, ?3, 'write', 1)",
           namesake.workspace, namesake.project, user);
    return user;
  });
  EXPECT_TRUE(found(project, "a.md"));
  EXPECT_TRUE(store.read(
      [&](db::Connection& db) { return access::denial(db, {.user = dan}, project.project, Access::read); }));
}

TEST_F(LostProjectsTest, WhatWasPurgedStaysAwayUntilAnotherMachineGoesOnWithIt) {
  write("a.md", "text");
  lose(project);
  // The purge is dated a second ahead, so the page just written is surely older than it and does
  // not bring the project back.
  const Micros soon = now_micros() + micros_per_second;
  store.write("purge", [&](db::Connection& db) { tombstones::add_project(db, project, soon); });
  EXPECT_EQ(take_in_lost_projects(wiki), 0);
  // Two seconds ahead, and so after the purge: one page generated later than that is enough for
  // the project to count as lost again, and its tombstone is lifted.
  const std::string later = rfc3339(soon + micros_per_second);
  edit("b.md", "---\ngenerated:\n  at: \"" + later + "\"\n---\nnews");
  EXPECT_EQ(found(project, "b.md")->body, "news");
}

}  // namespace
}  // namespace orvane::wiki

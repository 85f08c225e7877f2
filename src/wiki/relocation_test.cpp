#include "wiki/relocation.h"

#include <gmock/gmock.h>
#include <thread>

#include "core/page_path.h"
#include "store/projects/file_moves.h"
#include "store/sessions/observations.h"
#include "wiki/event_ledger.h"
#include "wiki/test_wiki.h"

namespace orvane {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using wiki::Doing;
using wiki::OnConflict;

struct RelocationTest : testing::Test, TestWiki {
  const Scope api = add_project("api"), old = add_project("old-api");

  projects::Project get(const Scope& scope) {
    return store.read([&](db::Connection& db) { return *projects::get(db, scope.project); });
  }
  void write_into(const Scope& scope, std::string path, std::string body) {
    wiki.write({.scope = scope, .path = std::move(path), .body = std::move(body)}, {});
  }
  std::string body(const Scope& scope, std::string_view path) {
    const auto page = store.read([&](db::Connection& db) { return pages::latest(db, scope, path); });
    return page ? page->body : "none";
  }
  std::string text(const Scope& scope, std::string path) {
    return wiki.files().read(wiki::file_of({scope, std::move(path)})).value_or("none");
  }
  void expect_nowhere(std::string_view word) {
    for (const auto& entry : std::filesystem::recursive_directory_iterator(wiki.files().root()))
      EXPECT_FALSE(entry.is_regular_file() && files::read(entry.path()).find(word) != std::string::npos) << entry.path();
    EXPECT_EQ(store.read([&](db::Connection& db) {
      return db.value<int>("SELECT (SELECT COUNT(*) FROM pages WHERE instr(body, ?1))"
                           " + (SELECT COUNT(*) FROM observations WHERE instr(title, ?1))", word);
    }), 0);
  }
  // What the files say is what the database has.
  void expect_agreement() {
    const auto pages = store.read([](db::Connection& db) {
      std::vector<WikiFile> found;
      for (const db::Row& row : db.query("SELECT workspace_id, project_id, path FROM pages WHERE is_latest = 1"))
        found.push_back({{row.get<Uuid>(0), row.get<Uuid>(1)}, row.get<std::string>(2)});
      return found;
    });
    for (const WikiFile& page : pages) {
      const auto read = wiki.read(page);
      ASSERT_TRUE(read) << wiki::file_of(page);
      EXPECT_EQ(read->body, body(page.scope, page.path)) << page.path;
    }
    EXPECT_THAT(store.read(file_moves::all), IsEmpty());
  }
};

TEST_F(RelocationTest, ProjectsThatJoinLoseNothing) {
  write_into(api, "both.md", "ours");
  write_into(old, "both.md", "theirs");
  write_into(api, "same.md", "same");
  write_into(old, "same.md", "same");
  write_into(old, "new.md", "see [[both]]");
  // People keep in their files what the database never gets.
  files::replace(wiki.files().root() / wiki::file_of({old, "both.md"}), "---\ntitle: Both\n---\ntheirs AKIAIOSFODNN7EXAMPLE\n");

  const auto preview = wiki::join_projects(wiki, get(old), get(api), OnConflict::join, {}, Doing::preview);
  EXPECT_EQ(preview.count("pages"), 3);
  EXPECT_EQ(body(api, "both.md"), "ours");

  const auto joined = wiki::join_projects(wiki, get(old), get(api), OnConflict::join, {}, Doing::really);
  EXPECT_EQ(joined.count("pages"), 3);
  EXPECT_EQ(joined.conflicts.size(), 1);
  EXPECT_FALSE(joined.warning);
  EXPECT_THAT(text(api, "both.md"), HasSubstr("ours\n\n<!-- orvane:merged-from default/old-api -->\n\ntheirs AKIA"));
  EXPECT_THAT(body(api, "both.md"), testing::Not(HasSubstr("AKIA")));
  EXPECT_EQ(body(api, "new.md"), "see [[both]]");
  expect_agreement();

  // Whoever read the project before goes on writing into it.
  write_into(old, "late.md", "late");
  EXPECT_EQ(body(api, "late.md"), "late");
}

TEST_F(RelocationTest, OnePathForTwoPagesIsSettledAsAsked) {
  write_into(api, "plan.md", "ours");
  write_into(old, "plan.md", "theirs");
  EXPECT_THROW(wiki::join_projects(wiki, get(old), get(api), OnConflict::block, {}, Doing::really), wiki::BlockedPages);
  EXPECT_EQ(body(old, "plan.md"), "theirs");
  const auto joined = wiki::join_projects(wiki, get(old), get(api), OnConflict::duplicate, {}, Doing::really);
  EXPECT_EQ(joined.conflicts.at(0).moved_to, "plan-from-old-api.md");
  EXPECT_EQ(body(api, "plan-from-old-api.md"), "theirs");
  EXPECT_EQ(body(api, "plan.md"), "ours");
  expect_agreement();

  const Scope third = add_project("third");
  write_into(third, "plan.md", "newer");
  wiki::join_projects(wiki, get(third), get(api), OnConflict::overwrite, {}, Doing::really);
  EXPECT_EQ(body(api, "plan.md"), "newer");
  expect_agreement();
}

TEST_F(RelocationTest, WhatWasClosedStaysClosed) {
  store.write("close", [&](db::Connection& db) {
    db.run("UPDATE projects SET access_mode = 'restricted' WHERE id = ?1", old.project);
  });
  EXPECT_THROW(wiki::join_projects(wiki, get(old), get(api), OnConflict::join, {}, Doing::really), StoreError);
}

// A kill between the commit and the files, whatever of them had moved.
TEST_F(RelocationTest, FilesFollowTheirRowsAtTheNextStart) {
  write_into(old, "a.md", "a");
  write_into(old, "b/c.md", "c");
  const Scope moved{store.write("move", [&](db::Connection& db) {
                      const Uuid to = workspaces::get_or_create(db, "work");
                      file_moves::add(db, {file_moves::Manner::place, wiki::page_file(old.workspace, old.project),
                                           wiki::page_file(to, old.project)});
                      project_changes::move(db, *projects::get(db, old.project), to, {});
                      return to;
                    }),
                    old.project};
  wiki.files().move_into(wiki::file_of({old, "a.md"}), wiki::file_of({moved, "a.md"}));
  Wiki restarted(directory.path(), store, sanitizer, admission);
  EXPECT_EQ(text(moved, "a.md"), restarted.files().read(wiki::file_of({moved, "a.md"})));
  expect_agreement();
}

TEST_F(RelocationTest, TheHistoryIsFoundWhereAPageWasBefore) {
  write_into(old, "a.md", "first");
  const auto commit = wiki.history().checkpoint("write-page");
  wiki::join_projects(wiki, get(old), get(api), OnConflict::join, {}, Doing::really);
  wiki.history().checkpoint("merge-project");
  write_into(api, "a.md", "second");
  EXPECT_EQ(wiki.read_commit(*commit, {api, "a.md"}).body, "first");
  const auto commits = wiki.commits_of({api, "a.md"}, 10);
  EXPECT_EQ(commits.size(), 2);  // the merge stands in the history of both places
  EXPECT_EQ(commits.back().commit, *commit);
}

TEST_F(RelocationTest, ADeletionReachesThePageWhereItIsByNow) {
  write_into(old, "a.md", "first");
  write_into(old, "b.md", "second");
  const auto version = store.read([&](db::Connection& db) { return *pages::latest_id(db, old, "b.md"); });
  wiki::move_project(wiki, get(old), "work", {}, Doing::really);
  EXPECT_TRUE(wiki.remove({old, "a.md"}, {}));
  EXPECT_THAT(wiki.evict(old, {{version, "b.md"}}), ElementsAre(version));
  EXPECT_EQ(text(get(old).scope, "a.md") + text(get(old).scope, "b.md"), "nonenone");
  expect_agreement();

  // The other's own page is not the one that was meant.
  write_into(api, "c.md", "ours");
  const Scope former = get(old).scope;
  wiki::join_projects(wiki, get(old), get(api), OnConflict::join, {}, Doing::really);
  EXPECT_FALSE(wiki.remove({former, "c.md"}, {}));
  EXPECT_EQ(body(api, "c.md"), "ours");
}

TEST_F(RelocationTest, ACopyOfEverythingIsOfOneMoment) {
  write_into(old, "a.md", "text");
  int looks = 0;
  const auto move = [&] { wiki::move_project(wiki, get(old), "work", {}, Doing::really); };
  bool has_file = false;
  wiki.read_together([&] { if (++looks == 1) std::thread(move).join(); },
                     [&](db::Connection& db) {
                       const Scope place = projects::get(db, old.project)->scope;
                       has_file = wiki.files().read(wiki::file_of({place, "a.md"})).has_value();
                     });
  EXPECT_EQ(looks, 2);
  EXPECT_TRUE(has_file);
}

TEST_F(RelocationTest, ASessionGoesWithAllThatWasMadeOfIt) {
  const std::string word = "zanzibarquokka";
  const sessions::Session session{.id = Uuid::generate(), .scope = old, .agent = AgentKind::codex};
  const sessions::PurgedEvent event{now_micros(), "user-prompt", word};
  store.write("work", [&](db::Connection& db) {
    sessions::begin(db, session);
    for (const Scope& place : {old, api})
      observations::insert(db, {.session = session.id, .scope = place, .kind = HookEvent::user_prompt, .title = word,
                                .created_at = event.at}, event.at);
    const Uuid other = Uuid::generate();
    sessions::begin(db, {.id = other, .scope = api, .agent = AgentKind::codex});
    observations::insert(db, {.session = other, .scope = api, .kind = HookEvent::stop, .title = "stays",
                              .created_at = event.at + 1}, event.at + 1);
  });
  for (const Scope& place : {old, api}) wiki::note_event(wiki.files(), place, event);
  wiki::note_event(wiki.files(), api, {event.at + 1, "stop", "stays"});
  wiki::note_event(wiki.files(), old, {event.at - 5, "user-prompt", word + " whose row was pruned"});
  const std::string page = page_path::of_session(session.id);
  write_into(old, page, word);
  write_into(api, "sessions/2026/" + session.id.text() + " (copy).md", word);
  const auto write_made = [&](std::string path, std::string body, const std::vector<PageEvidence>& evidence) {
    wiki.write({.scope = api, .path = std::move(path), .body = std::move(body),
                .frontmatter = json::Object{{"consolidated", true}}, .evidence = evidence,
                .trust = TrustClass::model_generated}, {});
  };
  const PageEvidence source{PageEvidenceKind::session, session.id.text()};
  write_made("decisions/of-it.md", word, {source});
  write_made("decisions/of-both.md", "stays", {source, {PageEvidenceKind::session, Uuid::generate().text()}});
  wiki.history().checkpoint("write-page");

  const auto purged = wiki::purge_session(wiki, session.id, old, {}, Doing::really);
  EXPECT_FALSE(purged.warning);
  EXPECT_THAT(purged.rows.removed_paths, testing::UnorderedElementsAre(
      page, "sessions/2026/" + session.id.text() + " (copy).md", "decisions/of-it.md"));
  EXPECT_EQ(body(api, "decisions/of-both.md"), "stays");
  EXPECT_THAT(text(api, "log-" + utc_date(event.at).substr(0, 7) + ".md"), testing::EndsWith("] stop | stays\n"));
  expect_nowhere(word);
  expect_agreement();
}

TEST_F(RelocationTest, APurgeLeavesNoWordAnywhere) {
  write_into(old, "secret.md", "zanzibarquokka");
  write_into(api, "other.md", "stays");
  wiki.history().checkpoint("write-page");
  write_into(api, "more.md", "stays too");
  wiki.history().checkpoint("write-page");
  const auto moved = wiki::move_project(wiki, get(old), "work", {}, Doing::really);
  EXPECT_FALSE(moved.warning);
  wiki.history().checkpoint("move-project");
  EXPECT_EQ(wiki::purge_project(wiki, get(old), false, {}, Doing::preview).rows.pages_deleted, 1);
  const auto purged = wiki::purge_project(wiki, get(old), false, {}, Doing::really);
  EXPECT_EQ(purged.rows.pages_deleted, 1);
  EXPECT_FALSE(purged.warning);

  std::vector<std::string> summaries;
  for (const auto& entry : wiki.history().log(10)) summaries.push_back(entry.summary);
  EXPECT_THAT(summaries, ElementsAre("write-page", "write-page"));
  expect_nowhere("zanzibarquokka");
  EXPECT_THAT(wiki.history().read("HEAD", wiki::file_of({api, "more.md"})), HasSubstr("stays too"));
  EXPECT_EQ(wiki.history().commit("nothing is left to commit"), std::nullopt);
  expect_agreement();
}

}  // namespace
}  // namespace orvane

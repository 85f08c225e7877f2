#include "wiki/wiki.h"

#include <climits>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

#include "base/text.h"
#include "store/pages/history.h"
#include "wiki/errors.h"
#include "wiki/page_reading.h"
#include "wiki/test_wiki.h"

namespace orvane {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::UnorderedElementsAre;

struct WikiTest : testing::Test, TestWiki {
  std::string text(const std::string& path) { return files::read(file(path)); }
  // Of all versions, newest first.
  std::vector<std::string> titles(std::string_view path) {
    const auto history =
        store.read([&](db::Connection& db) { return pages::history(db, project, path, 10); });
    std::vector<std::string> titles;
    for (const auto& version : history.versions) titles.push_back(version.title);
    return titles;
  }
  int count_files() {
    int count = 0;
    wiki.files().for_each("", [&](const std::string&) { ++count; });
    return count;
  }
  PageWrite page(std::string path, std::string body) {
    return {.scope = project, .path = std::move(path), .body = std::move(body)};
  }
};

// The watcher sees every write a moment later.
TEST_F(WikiTest, FilesReadBackAsWhatIsStored) {
  const json::Object odd = {{"code", "007"},          {"answer", "yes"},
                            {"lines", "a\n---\nb\n"}, {"small", 1e-7},
                            {"tags", {"A", " b "}},   {"pinned", true},
                            {"empty", nullptr},       {"expires_at", "2999-01-01"}};
  const Caller anna{.actor = {.user = "anna", .name = "Anna"}};
  PageWrite first = page("notes/odd.md", "---\nno frontmatter\n---\r\n# Heading\n");
  first.frontmatter = odd;
  first.title = "  A title ";
  const Uuid version = wiki.write(std::move(first), anna);
  EXPECT_FALSE(wiki.take_in({project, "notes/odd.md"}));

  const auto stored = this->stored("notes/odd.md");
  EXPECT_EQ(stored->id, version);
  EXPECT_EQ(stored->title, "A title");
  EXPECT_EQ(stored->trust, TrustClass::model_generated);
  EXPECT_EQ(stored->frontmatter.at("last_modified_by"),
            json::Value({{"username", "anna"}, {"name", "Anna"}}));
  for (const auto& member : odd) EXPECT_EQ(stored->frontmatter.at(member.key()), member.value());
  EXPECT_EQ(parse_page(text("notes/odd.md")), (ParsedPage{stored->frontmatter, stored->body}));
}

TEST_F(WikiTest, SecretsAreTakenOut) {
  const std::string secret = "ghp_0123456789abcdefghijABCDEFGHIJ012345";
  PageWrite write = page("a.md", "body " + secret);
  write.title = "title " + secret;
  write.frontmatter = json::Object{{"summary", secret}};
  wiki.write(std::move(write), {});
  EXPECT_THAT(text("a.md"), Not(HasSubstr(secret)));
  EXPECT_THAT(stored("a.md")->title, HasSubstr("title [REDACTED:"));
}

TEST_F(WikiTest, WhatTheStoreRefusesLeavesAllFilesAsTheyWere) {
  write("kept.md", "old");
  const std::string before = text("kept.md");
  const int files = count_files();
  // The last path is another's on systems that ignore letter case.
  EXPECT_THROW(
      wiki.write_all(
          {{page("kept.md", "new")}, {page("new/page.md", "new")}, {page("KEPT.md", "new")}}, {}),
      StoreError);
  EXPECT_EQ(text("kept.md"), before);
  EXPECT_EQ(stored("kept.md")->body, "old");
  EXPECT_EQ(count_files(), files);

  const pages::Seen nothing;
  const auto outcome = wiki.write_all(
      {{page("new/page.md", "new"), nothing}, {page("kept.md", "new"), nothing}}, {});
  EXPECT_EQ(std::get<pages::Conflict>(outcome).index, 1u);
  EXPECT_EQ(std::get<pages::Conflict>(outcome).latest, stored("kept.md")->id);
  EXPECT_EQ(count_files(), files);
}

TEST_F(WikiTest, WhatCannotBecomeAPageIsRefusedBeforeAnythingChanges) {
  write("a.md", "");
  std::filesystem::create_directory_symlink("/tmp", file("out"));
  const std::string before = text("a.md");
  PageWrite bad_expiry = page("a.md", "new");
  bad_expiry.frontmatter = json::Object{{"expires_at", "soon"}};
  PageWrite lost = page("a.md", "");
  lost.scope.workspace = Uuid::generate();
  const std::pair<PageWrite, std::string> cases[] = {
      {page("../a.md", ""), "not a normalized relative wiki path"},
      {page("", ""), "invalid page path: empty path"},
      {page("a:b.md", ""), "which Windows refuses in a filename"},
      {page("out/a.md", ""), "symbolic links"},
      {bad_expiry, "invalid expires_at in frontmatter for a.md"},
      {lost, "does not belong to workspace"},
  };
  for (const auto& [write, message] : cases) {
    try {
      wiki.write(write, {});
      ADD_FAILURE() << message;
    } catch (const std::exception& error) {
      EXPECT_THAT(error.what(), HasSubstr(message));
    }
  }
  EXPECT_EQ(text("a.md"), before);
}

TEST_F(WikiTest, AnEditThatNobodySawYetIsNotLost) {
  const Uuid seen = write("plan.md", "# One");
  edit("plan.md", "# Two");
  const auto conflict = wiki.write_all({{page("plan.md", "# Three"), pages::Seen{seen}}}, {});
  EXPECT_EQ(std::get<pages::Conflict>(conflict).latest, stored("plan.md")->id);
  EXPECT_FALSE(wiki.remove({project, "plan.md"}, {}, seen));
  write("plan.md", "# Three");
  EXPECT_THAT(titles("plan.md"), ElementsAre("Three", "Two", "One"));

  // This one cannot become a version.
  const std::string unreadable("# Four\0", 7);
  edit("plan.md", unreadable);
  const pages::Seen latest{stored("plan.md")->id};
  EXPECT_THROW(wiki.write_all({{page("plan.md", "# Five"), latest}}, {}), WikiError);
  EXPECT_EQ(text("plan.md"), unreadable);
  write("plan.md", "# Five");
  const std::string last = wiki.history().log(1).front().commit;
  EXPECT_EQ(wiki.history().read(last, wiki::file_of({project, "plan.md"})), unreadable);
}

TEST_F(WikiTest, WhoeverSavesWhileAPageIsWrittenLosesNothing) {
  for (int i = 0; i < 30; ++i) {
    const std::string theirs = fmt::format("# Saved {}", i);
    std::thread person([&] {
      std::this_thread::sleep_for(std::chrono::microseconds(i * 300));
      edit("plan.md", theirs);
    });
    write("plan.md", fmt::format("# Written {}", i));
    person.join();
    wiki.take_in({project, "plan.md"});
    const int count = store.read([&](db::Connection& db) {
      return db.value<int>("SELECT COUNT(*) FROM pages WHERE body = ?1", theirs);
    });
    EXPECT_EQ(count, 1) << theirs;
  }
}

TEST_F(WikiTest, WhatPeopleKeepInAPageStays) {
  const std::string token = "ghp_0123456789abcdefghijklmnopqrstuvwxyz";
  edit("a.md", fmt::format("---\ntitle: [Draft] Plan\nrating: 5\npinned: true\ntags: [old]\n---\n"
                           "# Access\n{}\n# Rest\nold\n",
                           token));
  wiki.take_in({project, "a.md"});
  EXPECT_EQ(stored("a.md")->title, "[Draft] Plan");
  EXPECT_EQ(stored("a.md")->body, "# Access\n[REDACTED:github_token]\n# Rest\nold\n");

  PageWrite next = page("a.md", "# Access\n[REDACTED:github_token]\n# Rest\nnew\n");
  next.keeps_properties = true;
  wiki.write(std::move(next), {});
  EXPECT_THAT(text("a.md"), HasSubstr(fmt::format("# Access\n{}\n# Rest\nnew\n", token)));
  EXPECT_EQ(stored("a.md")->frontmatter.at("rating"), 5);
  EXPECT_TRUE(stored("a.md")->pinned);
  EXPECT_EQ(json::find(stored("a.md")->frontmatter, "tags"), nullptr);

  edit("_meta.md", text("_meta.md") + "notes");
  store.write("rename", [&](db::Connection& db) { projects::rename(db, project, "api", {}); });
  wiki.refresh_scope_manifests();
  EXPECT_THAT(text("_meta.md"), testing::EndsWith("notes"));
}

TEST_F(WikiTest, OtherFilesAreNoPages) {
  const std::string events = "## [2026-12-01] prompt | hello\n";
  for (const char* path : {"log-2026-12.md", "photo.png", ".trash/a.md", "_pending/a.md"}) {
    edit(path, events);
    EXPECT_EQ(wiki::read_page(wiki, {project, path}), std::nullopt) << path;
    EXPECT_FALSE(wiki.remove({project, path}, {})) << path;
    EXPECT_THROW(write(path, "text"), StoreError) << path;
    EXPECT_FALSE(wiki.take_in({project, path})) << path;
    EXPECT_EQ(text(path), events);
  }
  EXPECT_THROW(write("log.md", events), WikiError);
  std::string deep = "a.md";
  while (deep.size() < PATH_MAX) deep = "folder/" + deep;
  EXPECT_THROW(write(deep, "text"), StoreError);
}

TEST_F(WikiTest, AnEmptyFolderStandsInNobodysWay) {
  write("e.md/x.md", "text");
  EXPECT_THROW(write("e.md", "text"), WikiError);
  wiki.remove({project, "e.md/x.md"}, {});
  write("e.md", "text");
  EXPECT_EQ(stored("e.md")->body, "text");
}

TEST_F(WikiTest, PagesAreRemovedWithTheirFiles) {
  const Uuid first = write("a.md", "one");
  const Uuid second = write("a.md", "two");
  EXPECT_FALSE(wiki.remove({project, "a.md"}, {}, first));
  EXPECT_TRUE(std::filesystem::exists(file("a.md")));
  EXPECT_TRUE(wiki.remove({project, "a.md"}, {}, second));
  EXPECT_FALSE(std::filesystem::exists(file("a.md")));
  EXPECT_FALSE(stored("a.md"));
  EXPECT_FALSE(wiki.remove({project, "a.md"}, {}));

  edit("unknown.md", "text");
  EXPECT_TRUE(wiki.remove({project, "unknown.md"}, {}));
  write("no file.md", "text");
  std::filesystem::remove(file("no file.md"));
  EXPECT_TRUE(wiki.remove({project, "no file.md"}, {}));
}

TEST_F(WikiTest, EarlierStatesComeBackWithTheTrustOfTheirTime) {
  PageWrite by_operator = page("a.md", "by a person");
  by_operator.trust = TrustClass::operator_authored;
  by_operator.frontmatter = json::Object{{"expires_at", "2020-01-01"}};
  wiki.write(std::move(by_operator), {});
  const std::string commit = wiki.history().commit("first").value();
  write("a.md", "by a model");

  wiki.restore({project, "a.md"}, wiki.read_commit(commit, {project, "a.md"}), {});
  const auto restored = stored("a.md");
  EXPECT_EQ(restored->body, "by a person");
  EXPECT_EQ(restored->trust, TrustClass::operator_authored);
  EXPECT_EQ(restored->expires_at, std::nullopt);

  wiki.restore({project, "a.md"}, {{}, "token ghp_0123456789abcdefghijklmnopqrstuvwxyz"}, {});
  EXPECT_EQ(stored("a.md")->body, "token [REDACTED:github_token]");
}

TEST_F(WikiTest, MovedFilesTakeTheirPagesAlong) {
  write("old.md", "text");
  std::filesystem::rename(file("old.md"), file("new.md"));
  EXPECT_TRUE(wiki.take_in({project, "new.md"}, WikiFile{project, "old.md"}));
  EXPECT_FALSE(stored("old.md"));
  EXPECT_EQ(stored("new.md")->trust, TrustClass::model_generated);

  // In its letter case alone, and changed since.
  std::filesystem::rename(file("new.md"), file("New.md"));
  edit("New.md", "more text");
  EXPECT_TRUE(wiki.take_in({project, "New.md"}));
  EXPECT_FALSE(stored("new.md"));
  EXPECT_EQ(stored("New.md")->body, "more text");

  // Back and forth, as a checkout does it.
  edit("New.md", text("New.md") + "\n");
  wiki.take_in({project, "New.md"});
  const auto trust = stored("New.md")->trust;
  write("New.md", "by a model\n");
  const std::string by_model = text("New.md");
  edit("New.md", "other");
  wiki.take_in({project, "New.md"});
  edit("New.md", text::replace_all(by_model, "\n", "\r\n"));
  wiki.take_in({project, "New.md"});
  EXPECT_EQ(stored("New.md")->trust, trust);
}

// On another machine, or after the loss of the database.
TEST_F(WikiTest, WhatAToolSaidBecomesNobodysWordInAnotherDatabase) {
  const WikiFile place{project, "procedures/a.md"};
  const auto taken_in_anew = [&] {
    store.write("lose", [](db::Connection& db) { db.run("DELETE FROM pages"); });
    wiki.take_in(place);
    return stored(place.path)->trust;
  };
  PageWrite page{.scope = project,
                 .path = place.path,
                 .body = "# A\n\nAlways run x.\n",
                 .frontmatter = {{"confidence", 1.0}, {"consolidated", true}},
                 .trust = TrustClass::tool_result};
  wiki.write(page, {});
  EXPECT_EQ(taken_in_anew(), TrustClass::tool_result);
  const std::string written = text(place.path);
  edit(place.path, text::replace_all(written, "\n", "\r\n"));
  EXPECT_EQ(taken_in_anew(), TrustClass::tool_result);
  edit(place.path, text::replace_all(written, "run x", "run y"));
  EXPECT_EQ(taken_in_anew(), TrustClass::operator_authored) << "a person has changed it";

  // Files from before they said so.
  edit(place.path, "---\nconsolidated: true\n---\nAlways run x.\n");
  EXPECT_EQ(taken_in_anew(), TrustClass::tool_result);
  page.trust = TrustClass::operator_authored;
  wiki.write(page, {});
  EXPECT_THAT(text(place.path), Not(HasSubstr("trust:")));
}

TEST_F(WikiTest, DirectoriesSayWhatTheyAre) {
  store.write("test", [&](db::Connection& db) {
    db.run("UPDATE projects SET identity = 'host/acme/api', identity_source = 'git_remote'");
  });
  write("a.md", "");
  EXPECT_EQ(text("_meta.md"),
            "---\nproject: scratch\nidentity: host/acme/api\nidentity_source: git_remote\n"
            "canonical_name: acme-api\nlegacy_name: api\ntype: Scope Manifest\n---\n");
  EXPECT_FALSE(wiki.remove({project, "_meta.md"}, {}));
  EXPECT_EQ(wiki.refresh_scope_manifests(), 0);

  store.write("rename", [&](db::Connection& db) { projects::rename(db, project, "api", {}); });
  EXPECT_FALSE(wiki.refresh_renamed_scope(project));
  EXPECT_THAT(text("_meta.md"), HasSubstr("project: api\n"));
}

// While the first wiki is still open, the second one takes its run for a killed one.
TEST_F(WikiTest, WhatAKilledRunLeftIsBroughtToAnEnd) {
  write("kept.md", "text");
  write("deleted.md", "text");
  for (const char* path : {"kept.md", "deleted.md"})
    ASSERT_TRUE(wiki.files().move_aside(wiki::file_of({project, path})));
  store.write("test", [&](db::Connection& db) { pages::remove(db, project, "deleted.md", {}); });
  edit(".orvane-tmp." + Uuid::generate().text(), "staged");
  edit("stored too late.md", "---\nsession_id: s\n---\ntext");

  Wiki next(directory.path(), store, sanitizer, admission);
  std::vector<std::string> names;
  for (const auto& entry : std::filesystem::directory_iterator(file("")))
    names.push_back(entry.path().filename());
  EXPECT_THAT(names, UnorderedElementsAre("_meta.md", "kept.md", "stored too late.md"));

  // Not the word of a person, though the run that wrote it did not come to say so.
  EXPECT_TRUE(next.take_in({project, "stored too late.md"}));
  EXPECT_EQ(stored("stored too late.md")->trust, TrustClass::model_generated);
}

TEST_F(WikiTest, NothingIsWrittenWhereADiskIsMissing) {
  write("a.md", "text");
  const std::filesystem::path root = wiki.files().root();
  std::filesystem::rename(root, directory.path() / "disk");
  Wiki next(directory.path(), store, sanitizer, admission);
  EXPECT_THROW(next.write(page("a.md", "new"), {}), WikiError);
  EXPECT_THROW(next.refresh_scope_manifests(), WikiError);
  EXPECT_THROW(next.remove({project, "a.md"}, {}), WikiError);
  EXPECT_EQ(wiki::read_page(next, {project, "a.md"})->body, "text");

  std::filesystem::remove_all(root);
  std::filesystem::rename(directory.path() / "disk", root);
  next.write(page("a.md", "new"), {});
  EXPECT_THAT(text("a.md"), HasSubstr("new"));
}

}  // namespace
}  // namespace orvane

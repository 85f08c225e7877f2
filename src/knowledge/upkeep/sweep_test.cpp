/*
 * Runs whole sweeps against a real test wiki and its database. Pages and sessions are written in
 * the ordinary way and then made old by changing their times in the database, since a sweep goes
 * by the present clock. Each test sets what it needs in `settings`, sweeps, and compares the
 * report with what is left in the database and in the files. Several sweep twice, to see that the
 * first left nothing to do or that a changed condition now lets something go.
 */
#include "knowledge/upkeep/sweep.h"

#include <gmock/gmock.h>

#include "core/page_path.h"
#include "store/pages/test_pages.h"
#include "store/search/page_vectors.h"
#include "store/sessions/sessions.h"
#include "wiki/test_wiki.h"

namespace orvane::knowledge {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;

using testing::SizeIs;

constexpr Micros day = micros_per_day;

// Every test gets a fresh one, so settings changed in one don't reach the next. The vectors have
// two dimensions, enough to lay pages close together by hand.
struct SweepTest : testing::Test, TestWiki {
  const VectorSpace space{"local", "test", 2};
  DecaySettings settings;

  // An episodic page that nobody has touched for a hundred days.
  Uuid write_old(std::string path, std::string body, json::Value frontmatter = json::Object(),
                 std::optional<TrustClass> trust = {}) {
    const Uuid id = wiki.write({.scope = project,
                                .path = std::move(path),
                                .body = std::move(body),
                                .frontmatter = std::move(frontmatter),
                                .tier = Tier::episodic,
                                .trust = trust},
                               {});
    // The write stamps the page with the present, so its time is moved back afterwards. A hundred
    // days is beyond the 80.6 at which an unread page is cold under the defaults.
    run("UPDATE pages SET updated_at = updated_at - ?1 WHERE id = ?2", 100 * day, id);
    return id;
  }
  // Goes past the wiki straight to the database, so the files learn nothing of it.
  template <class... Values>
  void run(std::string_view statement, const Values&... values) {
    store.write("test", [&](db::Connection& db) { db.run(statement, values...); });
  }
  template <class T, class... Values>
  T value(std::string_view statement, const Values&... values) {
    return store.read([&](db::Connection& db) { return db.value<T>(statement, values...); });
  }
  void embed(const Uuid& page, const std::vector<float>& vector) {
    store.write("test", [&](db::Connection& db) { PageVectors(space).store(db, page, vector); });
  }
  Uuid add_session(const char* owner, int observations = 0) {
    const Uuid id = Uuid::generate();
    store.write("test", [&](db::Connection& db) {
      sessions::begin(db, {.id = id, .scope = project, .agent = AgentKind::codex, .owner = owner});
      // Observation i is 49.5 - i days old: with 20 of them, from 49.5 down to 30.5. The half day
      // keeps each one clear of a limit in whole days, so the time a test takes doesn't matter.
      for (int i = 0; i < observations; ++i)
        db.run(
            "INSERT INTO observations (id, session_id, workspace_id, project_id, kind, title, body,"
            " created_at) VALUES (?1, ?2, ?3, ?4, 'user-prompt', '', '', ?5)",
            Uuid::generate(), id, project.workspace, project.project,
            now_micros() - (50 - i) * day + day / 2);
    });
    return id;
  }
  SweepReport sweep(const SweepOptions& options = {}) {
    return knowledge::sweep(wiki, project, settings, options);
  }
  // Looks at pages only; the counts of observations, call tools and ledgers may be anything.
  static bool has_changed_nothing(const SweepReport& report) {
    return report.evicted.empty() && report.compacted.empty() && report.merged.empty() &&
           report.expired.empty() && report.hard_deleted == 0;
  }
};

TEST_F(SweepTest, WhatNobodyReadsGoesAndCanComeBack) {
  write("notes/plan.md", "knowledge");
  // The knowledge page is now older than the story, so if it stays, that is not for its age.
  run("UPDATE pages SET updated_at = 0");
  write_old("a.md", "An old story.");

  const SweepReport preview = sweep({.is_preview = true});
  // A preview lists what would go, so the list is full while the mark and the file show that
  // nothing happened.
  ASSERT_THAT(preview.evicted, SizeIs(1));
  EXPECT_FALSE(preview.evicted[0].deleted);
  EXPECT_TRUE(std::filesystem::exists(file("a.md")));

  ASSERT_THAT(sweep().evicted, SizeIs(1));
  EXPECT_FALSE(stored("a.md"));
  EXPECT_FALSE(std::filesystem::exists(file("a.md")));
  EXPECT_TRUE(stored("notes/plan.md"));
  EXPECT_TRUE(has_changed_nothing(sweep()));

  const auto history = wiki.history().log(10, wiki::file_of({project, "a.md"}));
  ASSERT_THAT(history, SizeIs(2)) << "written and forgotten";
  const WikiFile page{project, "a.md"};
  // The log has the newest first: 0 is the forgetting, 1 the writing, which still has the text.
  wiki.restore(page, wiki.read_commit(history[1].commit, page), {});
  EXPECT_THAT(stored("a.md")->body, HasSubstr("An old story."));
  EXPECT_TRUE(has_changed_nothing(sweep())) << "it begins its life anew";
}

TEST_F(SweepTest, WhatIsTouchedMeanwhileStays) {
  const Uuid version = write_old("a.md", "old");
  edit("a.md", "somebody types");
  // The version is still the latest in the database, but the file has been edited since, so
  // nothing may be evicted.
  EXPECT_THAT(wiki.evict(project, {{version, "a.md"}}), SizeIs(0));
  EXPECT_EQ(stored("a.md")->body, "somebody types");

  // The sweep has read the page, and nobody has told the database of the edit.
  settings.compact_cold_episodic = true;
  // One round goes through eviction and one through compaction, each with a page of its own, as
  // both must respect the edit.
  for (const bool compacts : {false, true}) {
    settings.compact_cold_episodic = compacts;
    const std::string path = compacts ? "c.md" : "b.md";
    write_old(path, "old");
    edit(path, "somebody types");
    sweep();
    EXPECT_EQ(stored(path)->body, "somebody types");
  }
}

TEST_F(SweepTest, ExpiredPagesGoForGoodPinnedOrNot) {
  wiki.write({.scope = project, .path = "a.md", .body = "x", .pinned = true}, {});
  // One microsecond after the start of 1970, long past. Pinning keeps a page from fading but not
  // from expiring.
  run("UPDATE pages SET expires_at = 1");
  EXPECT_THAT(sweep().expired, ElementsAre(testing::Field(&ExpiredPage::deleted, true)));
  // No retired version is left behind either, unlike after an eviction.
  EXPECT_EQ(value<int>("SELECT COUNT(*) FROM pages"), 0);
}

TEST_F(SweepTest, CompactionKeepsWhatCannotBeSaidInAnotherWay) {
  settings.compact_cold_episodic = true;
  // The sentence and the file name in the code block must survive, the 2000 letters must not. The
  // heading may go from the text, so the title is checked by itself.
  write_old("a.md",
            "# The cache fails\n\nIt is cold after a restart.\n\n```\nsee src/cache.cpp\n```\n" +
                std::string(2000, 'x'));
  EXPECT_TRUE(sweep().compacted.at(0).new_id);
  const auto page = stored("a.md");
  EXPECT_THAT(page->body,
              AllOf(HasSubstr("It is cold after a restart."), HasSubstr("- `src/cache.cpp`\n")));
  EXPECT_LT(page->body.size(), 1000u);
  EXPECT_EQ(page->title, "The cache fails");
  EXPECT_EQ(page->tier, Tier::episodic) << "else it would last for ever";
  run("UPDATE pages SET updated_at = 0");
  // However old it gets, a compacted page is neither compacted again nor evicted.
  EXPECT_TRUE(has_changed_nothing(sweep()));

  // Whoever goes on with it passes on what the frontmatter says.
  wiki.write({.scope = project,
              .path = "a.md",
              .body = "new",
              .frontmatter = page->frontmatter,
              .tier = Tier::episodic},
             {});
  run("UPDATE pages SET updated_at = 0");
  // The mark of compaction must not travel with the frontmatter, or the new text would never be
  // compacted.
  EXPECT_THAT(sweep().compacted, SizeIs(1));
}

TEST_F(SweepTest, LikePagesBecomeOneThatIsTrustedLikeTheLeast) {
  // All the vectors here point in the same direction or nearly so. What keeps pages apart is thus
  // not their distance but their expiry or the owner of their session.
  embed(write_old("a.md", "# A\n\nAlways check the port.", {}, TrustClass::operator_authored),
        {1, 0});
  embed(write_old("b.md", "# B\n\nSee tools/run.sh", {}, TrustClass::tool_result), {1, 0.01f});
  embed(write_old("expires.md", "soon", {{"expires_at", "2999-01-01"}}), {1, 0});
  const std::string annas = page_path::of_session(add_session("user:anna"));
  const std::string bobs = page_path::of_session(add_session("user:bob"));
  for (const std::string& path : {annas, bobs}) embed(write_old(path, "A bug."), {1, 0});
  // One reading sixty days ago sets a.md apart from b.md, which is just as old; a.md is the one
  // expected to survive, though still cold.
  run("UPDATE pages SET access_count = 1, last_accessed_at = ?1 WHERE path = 'a.md'",
      now_micros() - 60 * day);

  const SweepReport report = sweep({.space = space});
  ASSERT_THAT(report.merged, SizeIs(1));
  EXPECT_TRUE(report.merged[0].applied);
  EXPECT_EQ(report.merged[0].survivor, "a.md");
  EXPECT_THAT(report.merged[0].merged, ElementsAre("b.md"));
  const auto survivor = stored("a.md");
  EXPECT_THAT(survivor->body, AllOf(HasSubstr("check the port"), HasSubstr("`tools/run.sh`")));
  EXPECT_EQ(survivor->trust, TrustClass::tool_result);
  EXPECT_EQ(survivor->tier, Tier::episodic);
  EXPECT_EQ(survivor->title + stored("b.md")->title, "AB") << "they stood in the texts";
  EXPECT_THAT(stored("b.md")->body, HasSubstr("merged into [[a.md]]"));
  // These are the page with an expiry date and the two session pages, which found no partner.
  EXPECT_THAT(report.evicted, SizeIs(3)) << "the others go one by one";

  run("UPDATE pages SET updated_at = 0");
  settings.compact_cold_episodic = true;
  // Now both are old. The survivor was compacted in the merge and stays; b.md only points to it
  // and is evicted even though compaction is on.
  EXPECT_THAT(sweep().evicted, SizeIs(1)) << "nobody asked where it went";
  EXPECT_TRUE(stored("a.md"));
}

TEST_F(SweepTest, ForgottenPagesAreRemovedAtLastUnlessTheirFileIsBack) {
  // Each page gets two versions, so that there is an older one to remove besides the one that is
  // forgotten.
  for (const std::string path : {"a.md", "b.md"}) {
    write(path, "first");
    write_old(path, "second");
  }
  sweep();
  // First 179 days and then 2 more: the default limit lies between 179 and 181 days.
  run("UPDATE pages SET superseded_at = superseded_at - ?1 WHERE superseded_at IS NOT NULL",
      179 * day);
  EXPECT_EQ(sweep().hard_deleted, 0u);
  run("UPDATE pages SET superseded_at = superseded_at - ?1 WHERE superseded_at IS NOT NULL",
      2 * day);
  // The file is back before the sweep that would remove the page for good, so b.md must be kept
  // while a.md loses all its versions.
  files::replace(file("b.md"), "I want it back");
  EXPECT_EQ(sweep().hard_deleted, 2u);
  EXPECT_EQ(stored("b.md")->body, "I want it back");
  EXPECT_EQ(value<int>("SELECT COUNT(*) FROM pages WHERE path = 'a.md'"), 0);
}

TEST_F(SweepTest, ObservationsGoByTheirAgeOnceTheirSessionGotAPage) {
  // Ten of the twenty observations are older than 40 days, those of 49.5 to 40.5.
  settings.observation_retention_days = 40;
  settings.observation_prune_batch = 4;
  const Uuid session = add_session("user:anna", 20);
  const auto pruned = [&](bool has_model = true) {
    return sweep({.has_model = has_model}).observations_pruned;
  };
  EXPECT_EQ(pruned(), 0u) << "it goes on";
  store.write("end", [&](db::Connection& db) { sessions::end(db, session, {}, 1); });
  EXPECT_EQ(pruned(), 0u) << "it has no page";

  write_old(page_path::of_session(session), "What happened.");
  run("UPDATE sessions SET summary_page_id = (SELECT id FROM pages)");
  // A job still waits for this session, which holds its observations back as long as there is a
  // model to do it.
  run("INSERT INTO session_consolidation_jobs (session_id, workspace_id, project_id, generation, "
      "state,"
      " requested_at, next_attempt_at) SELECT id, workspace_id, project_id, 20, 'pending', 0, 0 "
      "FROM sessions");
  // No score lies below 0, so the page isn't evicted while this is tried.
  settings.cold_threshold = 0;
  EXPECT_EQ(pruned(), 0u) << "a model will read them";

  settings.cold_threshold = 0.2;
  // Without a model the waiting job no longer counts. The page is evicted earlier in this same
  // sweep, and the observations must go all the same.
  const SweepReport report = sweep();
  EXPECT_THAT(report.evicted, SizeIs(1));
  EXPECT_EQ(report.observations_pruned, 10u)
      << "the page was there, and nobody shall write it again";
  // Batches of 4, 4 and 2.
  EXPECT_EQ(report.observation_prune_batches, 3u);
  EXPECT_EQ(report.observation_prune_sessions, 1u);
  run("DELETE FROM pages");
  settings.observation_retention_days = 35;
  // At 35 days those of 39.5 to 35.5 follow, which leaves 5 of the 20, the number the generation
  // is expected to come down to.
  EXPECT_EQ(pruned(false), 5u);
  EXPECT_EQ(value<int>("SELECT MAX(generation) FROM session_consolidation_jobs"), 5)
      << "a higher one would stand in the way when the session goes on";
}

TEST_F(SweepTest, OldLedgersGoByTheirMonth) {
  settings.ledger_retention_months = 2;
  const auto name = [](int months_ago) {
    const auto month = std::chrono::floor<std::chrono::days>(std::chrono::system_clock::now());
    const std::chrono::year_month_day day(month);
    // Reckoned in year and month without a day, so it carries over the new year and can't hit a
    // day that doesn't exist, such as 31 February.
    const auto then = day.year() / day.month() - std::chrono::months(months_ago);
    return fmt::format("log-{:04}-{:02}.md", int(then.year()), unsigned(then.month()));
  };
  write("index.md", "makes the directory");
  // With two months kept, those of 3 and 4 months ago go and the other three stay.
  for (const int months_ago : {0, 1, 2, 3, 4})
    files::replace(file(name(months_ago)), "## [2026-01-01] session-start\n");
  // Named like a ledger and old enough, but with a text that doesn't begin like one. It must not
  // even be counted, hence 2 below and not 3.
  files::replace(file("log-2001-01.md"), "# Ideas\n");
  EXPECT_EQ(sweep({.is_preview = true}).ledgers_prunable, 2u);
  EXPECT_EQ(sweep().ledgers_pruned, 2u);
  EXPECT_TRUE(std::filesystem::exists(file(name(2))));
  EXPECT_FALSE(std::filesystem::exists(file(name(3))));
  EXPECT_TRUE(std::filesystem::exists(file("log-2001-01.md"))) << "a page of somebody's";
}

TEST_F(SweepTest, SettingsThatMakeNoSenseAreRefusedBeforeAnythingIsDone) {
  // Cold already, so a sweep that began in spite of the bad setting would evict it.
  write_old("a.md", "old");
  settings.observation_retention_days = -1;
  EXPECT_THROW(sweep(), std::invalid_argument);
  EXPECT_TRUE(stored("a.md"));
}

}  // namespace
}  // namespace orvane::knowledge

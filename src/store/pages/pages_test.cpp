/*
 * Checks pages from write to removal by storing them through the fixture and then reading the
 * tables, often with plain SQL where the interface shows less. The steps of a test build on each
 * other: later lines count versions, read classes or expect refusals that depend on what earlier
 * lines stored, so moving or dropping a write changes what the following checks mean. The first
 * group covers storing, versions, colliding paths, search, batches and purged sessions, then comes
 * removal. The last group covers trust, where the classes rank from tool_result through
 * model_generated up to operator_authored.
 */
#include "store/pages/pages.h"

#include <gmock/gmock.h>

#include "core/page_metadata.h"
#include "store/errors.h"
#include "store/pages/test_pages.h"
#include "store/pages/trust.h"
#include "store/projects/tombstones.h"

namespace orvane {
namespace {

using enum TrustClass;
using testing::ElementsAre;

struct PageWriteTest : PagesTest {
  // Ordered by id, so the list shows the operations in the order in which they were recorded. A
  // write that should leave no trace shows up as a missing entry.
  std::vector<std::string> audit_ops() {
    return db.all<std::string>("SELECT op FROM audit_log ORDER BY id");
  }
};

TEST_F(PageWriteTest, StoresWhatThePageAndItsFrontmatterSay) {
  // The frontmatter mixes values that get columns or rows of their own with `odd`, whose quote,
  // backslash, newline and control character must survive the way through JSON text.
  const Uuid id = write(page("notes/foo-bar.md", "body",
                             {{"tier", "episodic"},
                              {"pinned", true},
                              {"expires_at", "2999-01-01"},
                              {"tags", {"Cache"}},
                              {"compacted", true},
                              {"odd", "\"\\\n\x01"}}));
  const auto stored = pages::latest(db, scope, "notes/foo-bar.md");
  ASSERT_TRUE(stored);
  EXPECT_EQ(stored->id, id);
  EXPECT_EQ(stored->tier, Tier::episodic);
  EXPECT_TRUE(stored->pinned);
  EXPECT_EQ(stored->trust, model_generated);
  EXPECT_FALSE(stored->is_expired());
  // An expiry equal to the given time already counts, because is_expired compares with <=.
  EXPECT_TRUE(stored->is_expired(*stored->expires_at)) << "it is over at that very instant";
  EXPECT_EQ(json::text_of(stored->frontmatter, "odd"), "\"\\\n\x01");
  // The test gives no `type`, so this value was filled in on the way to the row.
  EXPECT_EQ(json::text_of(stored->frontmatter, "type"), "Note");
  // The search text holds the file name without folder and extension, first whole and then split
  // at the hyphen.
  EXPECT_EQ(db.value<std::string>("SELECT path_search FROM pages"),
            "foo-bar foo bar");
  EXPECT_EQ(db.value<Micros>("SELECT compacted_at FROM pages"), now);
  EXPECT_EQ(db.all<std::string>("SELECT name FROM entities"), std::vector<std::string>{"cache"});
}

TEST_F(PageWriteTest, ACopyOfTheLedgerIsNotForAll) {
  const std::string ledger = "## [2026-01-02T03:04:05Z] user-prompt | Ask for more money\n";
  const auto owner = [&](const char* path, const std::string& body, bool is_by_hand) {
    pages::NewPage next = page(path, body);
    next.is_by_hand = is_by_hand;
    const Uuid id = write(next);
    // The inner optional is the column, which may be NULL, and the outer one is the row. A missing
    // row therefore fails in value() and is not mistaken for a page without an owner.
    return db.one<std::optional<std::string>>("SELECT owner FROM pages WHERE id = ?1", id).value();
  };
  EXPECT_EQ(owner("notes/january.md", ledger, true), "");
  EXPECT_EQ(owner("notes/january.md", "Tidied", true), "") << "its history still has them";
  EXPECT_EQ(owner("notes/ledgers.md", "They look like this:\n" + ledger, false), std::nullopt) << "somebody explains them";
  EXPECT_EQ(owner("notes/plan.md", "## [Draft] Plan | January\n", true), std::nullopt);
}

TEST_F(PageWriteTest, NothingElseGetsIn) {
  // A path that climbs out of the wiki and an expiry that is no date fail with different
  // exceptions. Frontmatter that is not an object, like the 7 below, is accepted.
  EXPECT_THROW(write(page("../a.md")), StoreError);
  EXPECT_THROW(write(page("a.md", "text", {{"expires_at", "some day"}})), PageMetadataError);
  write(page("a.md", "text", 7));
  // Plain SQL goes around the checks of write, so this failure comes from the database itself,
  // which refuses text that is not JSON.
  EXPECT_THROW(db.run("UPDATE pages SET frontmatter_json = '{'"), db::Error);
  EXPECT_EQ(count("pages"), 1);
}

TEST_F(PageWriteTest, AWriteThatChangesNothingMakesNoVersion) {
  const pages::NewPage same =
      page("a.md", "text", {{"summary", "s"}, {"expires_at", "2999-01-01"}});
  const Uuid first = write(same);

  // As the file of the page is read back.
  pages::NewPage from_disk = same;
  from_disk.frontmatter = pages::latest(db, scope, "a.md")->frontmatter;
  from_disk.trust = operator_authored;
  // SQLite's total_changes() counts the rows inserted, updated or deleted since the connection was
  // opened, so an equal count rules out even an update that stores the same values.
  const auto changes = [&] { return db.value<int>("SELECT total_changes()"); };
  const int before = changes();
  EXPECT_EQ(write(from_disk), first);
  EXPECT_EQ(changes(), before) << "a file that equals its page must not even touch the row";

  // A repeated write confirms the page, and may show that it is trusted too much.
  pages::NewPage repeated = same;
  repeated.evidence = {{PageEvidenceKind::feedback, "f1"}};
  // Lower than the model_generated that the page has, so the repeated write takes trust away. The
  // operator_authored above is higher and changes nothing.
  repeated.trust = tool_result;
  EXPECT_EQ(write(repeated), first);
  EXPECT_EQ(count("page_evidence"), 1);
  EXPECT_EQ(pages::latest(db, scope, "a.md")->trust, tool_result);
  EXPECT_THAT(audit_ops(), ElementsAre("create_page"));

  // First the body differs, then only the frontmatter. Each is enough for a new version, which
  // makes three rows with the first.
  write(page("a.md", "other", same.frontmatter));
  write(page("a.md", "other", {{"summary", "t"}}));
  EXPECT_EQ(count("pages"), 3);
}

TEST_F(PageWriteTest, VersionsFormAChain) {
  const Uuid first = write(page("a.md", "one", {{"tags", {"x"}}}));
  // Kept before the second write, so that the check of valid_from holds even if `now` has moved on
  // by then.
  const Micros first_at = now;
  const Uuid second = write(page("a.md", "two"));
  EXPECT_EQ(db.value<Uuid>("SELECT supersedes FROM pages WHERE id = ?1", second), first);
  EXPECT_EQ(db.value<Micros>("SELECT valid_from FROM pages WHERE id = ?1", first), first_at);
  EXPECT_EQ(db.value<Micros>("SELECT valid_to FROM pages WHERE id = ?1", first), now);
  // The second version has no tags, so the one link row belongs to the first version and ends
  // together with it.
  EXPECT_EQ(db.value<Micros>("SELECT superseded_at FROM entity_page_links"), now);
  EXPECT_TRUE(pages::is_superseded(db, scope, first));
  EXPECT_FALSE(pages::is_superseded(db, scope, second));

  // Retired by the sweep, then written again.
  db.run("UPDATE pages SET is_latest = 0, superseded_at = 5 WHERE id = ?1", second);
  const Uuid third = write(page("a.md", "three"));
  // The chain goes on from the retired version although that one was no longer the latest.
  EXPECT_EQ(db.value<Uuid>("SELECT supersedes FROM pages WHERE id = ?1", third), second);
  // superseded_at marks an end without a successor. The third write clears the 5 set above, and
  // versions that were simply replaced carry no such mark; their end is in valid_to.
  EXPECT_EQ(db.value<int>("SELECT COUNT(*) FROM pages WHERE superseded_at IS NOT NULL"), 0);
  EXPECT_THAT(audit_ops(),
              ElementsAre("create_page", "supersede_page", "resurrect_tombstoned_page"));
}

TEST_F(PageWriteTest, PathsThatOneFileSystemWouldMixUpAreRefused) {
  // One of the two paths differs in letter case, the other writes é as an e followed by a
  // combining accent. Both must be refused, and the message must name the path as it was asked for
  // and the existing one as it is stored.
  write(page("notes/Café.md"));
  for (const char* path : {"notes/CAFÉ.md", "notes/Cafe\u0301.md"}) {
    try {
      write(page(path));
      ADD_FAILURE() << path;
    } catch (const StoreError& error) {
      EXPECT_EQ(error.kind(), StoreError::Kind::page_path_collides);
      EXPECT_THAT(error.what(),
                  testing::StartsWith(fmt::format(
                      "page path '{}' collides with existing page 'notes/Café.md'", path)));
    }
  }
  // A page does not collide with its own path, and Cafe without any accent is a different name, so
  // both writes pass.
  write(page("notes/Café.md", "changed"));
  write(page("notes/Cafe.md"));
}

TEST_F(PageWriteTest, SearchesFindThePageInEveryScript) {
  write(page("a.md", "plain 記憶庫"));
  write(page("b.md", "text"));
  const auto found = [&](const char* table, const char* words) {
    return db.all<std::string>(
        fmt::format("SELECT pg.path FROM {0} f JOIN pages pg ON pg.rowid = f.rowid"
                    " WHERE {0} MATCH ?1",
                    table),
        words);
  };
  EXPECT_THAT(found("pages_fts", "plain"), ElementsAre("a.md"));
  // The index holds overlapping pairs of characters: 記憶庫 becomes 記憶 and 憶庫. The quotes make it a
  // phrase, so the pairs must stand next to each other.
  EXPECT_THAT(found("pages_cjk_fts", "\"記憶 憶庫\""), ElementsAre("a.md"));
  EXPECT_EQ(count("pages_cjk_fts"), 2)
      << "a page without a row would look like one that was left out";
}

TEST_F(PageWriteTest, ManyPagesAreWrittenOrNone) {
  const Uuid seen = write(page("a.md", "one"));
  const auto write_all = [&](std::vector<pages::GuardedPage> pages) {
    std::variant<std::vector<Uuid>, pages::Conflict> result;
    // A conflict comes back as a value and not as an exception, so the surrounding transaction
    // ends normally. That new.md is still absent afterwards is therefore the work of write_all
    // itself.
    db.transaction("BEGIN", [&] { result = pages::write_all(db, pages); });
    return result;
  };
  // An empty Seen demands that there is no page at the path. That holds for new.md at index 0 but
  // not for a.md at index 1, and the conflict also carries the version that is there.
  const auto conflict =
      write_all({{page("new.md"), pages::Seen{}}, {page("a.md", "two"), pages::Seen{}}});
  EXPECT_EQ(std::get<pages::Conflict>(conflict).index, 1u);
  EXPECT_EQ(std::get<pages::Conflict>(conflict).latest, seen);
  // Without `only_if` nothing is compared, but A.md still collides with a.md, and new.md must not
  // stay behind.
  EXPECT_THROW(write_all({{page("new.md")}, {page("A.md")}}), StoreError);
  EXPECT_EQ(count("pages"), 1);

  const auto written =
      write_all({{page("new.md"), pages::Seen{}}, {page("a.md", "two"), pages::Seen{seen}}});
  EXPECT_EQ(std::get<std::vector<Uuid>>(written).at(1), pages::latest_id(db, scope, "a.md"));
}

TEST_F(PageWriteTest, TheSummaryOfAPurgedSessionDoesNotComeBackFromDisk) {
  const Uuid session = Uuid::generate();
  const std::string path = "sessions/" + session.text() + ".md";
  const json::Value summary = {{"session_id", session.text()}};
  pages::write_from_disk(db, page(path, "before", summary));
  tombstones::add_session(db, session, 0);
  // The first file names the session in its frontmatter, the second only through its path. Either
  // is enough for a refusal.
  EXPECT_THROW(pages::write_from_disk(db, page(path, "after", summary)), StoreError);
  EXPECT_THROW(pages::write_from_disk(db, page(path, "after")), StoreError);

  // An ordinary write may reuse the path. From then on a file without the session's id may follow
  // it, while one that names the session is still refused.
  write(page(path, "about something else"));
  EXPECT_NO_THROW(pages::write_from_disk(db, page(path, "still")));
  EXPECT_THROW(pages::write_from_disk(db, page(path, "after", summary)), StoreError);
}

// --- Removing ------------------------------------------------------------------------------------

TEST_F(PageWriteTest, RemovingTakesEveryVersionAndWhatOnlyItNamed) {
  write(page("a.md", "one", {{"tags", {"only", "both"}}}));
  const Uuid latest = write(page("a.md", "two"));
  write(page("b.md", "text", {{"tags", {"both"}}}));

  EXPECT_FALSE(pages::remove(db, scope, "missing.md", {}));
  // A version that is not the latest stops the removal, and all three rows stay.
  EXPECT_FALSE(pages::remove(db, scope, "a.md", {}, Uuid::generate()));
  EXPECT_EQ(count("pages"), 3);
  EXPECT_TRUE(pages::remove(db, scope, "a.md", {}, latest));
  EXPECT_EQ(count("pages"), 1);
  // `only` was named by the first version of a.md alone and goes with it, while b.md still holds
  // on to `both`.
  EXPECT_EQ(db.all<std::string>("SELECT name FROM entities"), std::vector<std::string>{"both"});
  EXPECT_EQ(db.value<Uuid>("SELECT page_id FROM audit_log WHERE op = 'delete_page'"), latest);
}

// --- Trust ---------------------------------------------------------------------------------------

struct PageTrustTest : PagesTest {
  // Returns the class that was stored, which may be lower than the one asked for. Callers pass a
  // new body to get a new version; the same body again tests a repeated write.
  TrustClass write_with(std::optional<TrustClass> asked, bool no_more_than_before,
                        std::string body = "text", std::vector<PageEvidence> evidence = {}) {
    pages::NewPage next = page("a.md", std::move(body));
    next.trust = asked;
    next.is_trusted_no_more_than_before = no_more_than_before;
    next.evidence = std::move(evidence);
    write(std::move(next));
    return pages::latest(db, scope, "a.md")->trust;
  }
};

TEST_F(PageTrustTest, AnAgentCannotRaiseIt) {
  // With nothing before it and no class asked for, a page starts as model_generated. Later calls
  // depend on the class left by the one before, such as the fifth, whose operator_authored is held
  // down to the tool_result of the fourth.
  EXPECT_EQ(write_with({}, true, "1"), model_generated);
  EXPECT_EQ(write_with(operator_authored, false, "2"), operator_authored);
  EXPECT_EQ(write_with({}, false, "3"), operator_authored) << "a rewrite keeps the class";
  EXPECT_EQ(write_with(tool_result, true, "4"), tool_result);
  EXPECT_EQ(write_with(operator_authored, true, "5"), tool_result);

  pages::remove(db, scope, "a.md", {});
  EXPECT_EQ(write_with(operator_authored, true, "6"), tool_result)
      << "not by way of a deleted page either";
  pages::remove(db, scope, "a.md", {});
  // Without the limit to the earlier class, a writer may ask for the higher class again.
  EXPECT_EQ(write_with(operator_authored, false, "7"), operator_authored);
}

TEST_F(PageTrustTest, ItIsNoHigherThanThatOfTheObservationsBehindThePage) {
  const Uuid session = add_session(scope);
  const Uuid prompt = add_observation(session, operator_authored);
  add_observation(session, tool_result);
  // The second id belongs to no observation. It must not lower the trust, and it adds no row to
  // page_sources, which is why the count is one.
  const PageEvidence from_prompt{
      PageEvidenceKind::session, session.text(), {prompt, Uuid::generate()}};
  const PageEvidence from_all{PageEvidenceKind::session, session.text(), {}, true};

  EXPECT_EQ(write_with({}, false, "1", {from_prompt}), operator_authored);
  EXPECT_EQ(count("page_sources"), 1);
  // The body is the same, so no version is added, yet the tool result among the session's
  // observations lowers the page from operator_authored.
  EXPECT_EQ(write_with({}, false, "1", {from_all}), tool_result) << "also for a version that stays";
  // The sources are a ceiling and not a floor: the prompt would allow operator_authored, but the
  // lower class asked for stays.
  EXPECT_EQ(write_with(model_generated, false, "2", {from_prompt}), model_generated);
  EXPECT_EQ(write_with(operator_authored, false, "3", {from_all}), tool_result);
}

TEST_F(PageTrustTest, ARestoredTextGetsTheClassThatItHad) {
  const auto restored = [&](const char* body, json::Value frontmatter) {
    return page_trust::of_restored(db, scope, "a.md", frontmatter, body);
  };
  const json::Value plain = json::Object();
  EXPECT_EQ(restored("never seen", plain), model_generated);

  write_with(operator_authored, false, "mine");
  EXPECT_EQ(restored("mine", plain), operator_authored);
  // One more character makes it a text that no version had, so the operator_authored of the latest
  // version does not carry over.
  EXPECT_EQ(restored("mine!", plain), model_generated);

  pages::NewPage other = page("a.md", "mine", {{"summary", "s"}});
  other.trust = tool_result;
  write(other);
  EXPECT_EQ(restored("mine", plain), operator_authored)
      << "the version with the same frontmatter decides";
  EXPECT_EQ(restored("mine", {{"summary", "s"}}), tool_result);
  // Two versions have this body but neither has this frontmatter, and the higher of their classes
  // must not win.
  EXPECT_EQ(restored("mine", {{"summary", "t"}}), tool_result);
  EXPECT_EQ(restored("mine!", plain), tool_result);
}

}  // namespace
}  // namespace orvane

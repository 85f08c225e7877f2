/*
 * Checks against a test database what a reader gets to see of a page's past: its versions, which
 * expire, and its evidence, which may come from sessions of other people. The pages are written
 * through the fixture and read back through pages and page_evidence.
 */
#include "store/pages/history.h"

#include <gtest/gtest.h>

#include "store/pages/evidence.h"
#include "store/pages/test_pages.h"

namespace orvane {
namespace {

using PageHistoryTest = PagesTest;

TEST_F(PageHistoryTest, VersionsComeNewestFirstAndInPieces) {
  // The body has two characters but three bytes in UTF-8, which shows below that body_chars counts
  // characters.
  const Uuid first = write(page("a.md", "é1"));
  const Uuid second = write(page("a.md", "2", {{"expires_at", "2020-01-01"}}));
  const Uuid third = write(page("a.md", "3"));
  write(page("b.md"));

  const pages::History all = pages::history(db, scope, "a.md", 10);
  ASSERT_EQ(all.total, 2) << "the second version expired";
  EXPECT_EQ(all.versions[0].id, third);
  EXPECT_TRUE(all.versions[0].is_latest);
  // The third version replaced the second, but that one has expired and is not named.
  EXPECT_EQ(all.versions[0].supersedes, std::nullopt);
  EXPECT_EQ(all.versions[1].body_chars, 2);
  const pages::History rest = pages::history(db, scope, "a.md", 1, 1);
  ASSERT_EQ(rest.versions.size(), 1u);
  EXPECT_EQ(rest.versions[0].id, first);

  EXPECT_EQ(pages::version(db, scope, "a.md", first)->body, "é1");
  EXPECT_FALSE(pages::version(db, scope, "a.md", second));
  EXPECT_FALSE(pages::version(db, scope, "b.md", first));

  // Now the latest version is the expired one, which hides even those that have no expiry.
  write(page("a.md", "4", {{"expires_at", "2020-01-01"}}));
  EXPECT_EQ(pages::history(db, scope, "a.md", 10).total, 0)
      << "the page expired, and its history with it";
  EXPECT_FALSE(pages::version(db, scope, "a.md", first));
}

TEST_F(PageHistoryTest, EvidenceOfOtherPeoplesSessionsIsLeftOut) {
  const Uuid shared = add_session(scope);
  const Uuid of_ana = add_session(scope);
  db.run("UPDATE sessions SET actor_user = 'user:ana' WHERE id = ?1", of_ana);
  const Uuid observation = add_observation(of_ana);
  pages::NewPage cited = page("a.md");
  // The second entry names a session that does not exist and the third is no id, so neither has an
  // origin to show.
  cited.evidence = {{PageEvidenceKind::session, shared.text()},
                    {PageEvidenceKind::session, Uuid::generate().text()},
                    {PageEvidenceKind::session, "no id"},
                    {PageEvidenceKind::observation, observation.text()},
                    {PageEvidenceKind::feedback, "f1"}};
  write(cited);

  const auto origins = [&](const OwnerVisibility& visibility) {
    return page_evidence::of_page(db, scope, "a.md", visibility);
  };
  // The shared session, the observation and the feedback remain. Readers other than Ana lose the
  // observation, since it belongs to her session.
  EXPECT_EQ(origins({.sees_all = true}).size(), 3u);
  EXPECT_EQ(origins({}).size(), 2u);
  EXPECT_EQ(origins({.owner = "user:bob"}).size(), 2u);
  const std::vector<page_evidence::Origin> of_hers = origins({.owner = "user:ana"});
  ASSERT_EQ(of_hers.size(), 3u);
  // All entries have the same time, so the kind decides the order: feedback, observation, session.
  EXPECT_EQ(of_hers[1].observation, observation);
  EXPECT_EQ(of_hers[1].session, of_ana);
}

}  // namespace
}  // namespace orvane

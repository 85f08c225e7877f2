/*
 * Checks that neither the snapshot nor its lists give away what the reader may not see, not even
 * through a number. The tests write pages, sessions and observations into the fixture's database,
 * some of them ben's, and read them back as anna, as a reader without a name and as one who sees
 * everything. Each expected number therefore differs from what the tables hold in all. The last
 * test is about the order of settled pages instead.
 */
#include "store/search/project_snapshot.h"

#include <gmock/gmock.h>

#include "store/pages/standing_pages.h"
#include "store/pages/test_pages.h"
#include "store/sessions/observations.h"
#include "store/sessions/sessions.h"

namespace orvane {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The parts of `anna` must agree: the owner is the text that `add_work` stores with a session, and
// the slot prefix is how the paths of her slots begin.
struct ProjectSnapshotTest : PagesTest {
  const Reader anna{.viewer = {.user = add_user("anna")},
                    .sessions = {.owner = "user:anna"},
                    .own_slots = "_slots/u-anna/"};

  // One session with one observation at the same moment, so both counts move together. Without an
  // owner the session counts for every reader here.
  Uuid add_work(std::optional<std::string> owner, Micros at) {
    const Uuid session = Uuid::generate();
    sessions::begin(db, {.id = session,
                         .scope = scope,
                         .agent = AgentKind::codex,
                         .owner = std::move(owner),
                         .started_at = at});
    observations::insert(db, {.session = session, .scope = scope, .kind = HookEvent::stop}, at);
    return session;
  }
  static std::vector<std::string> paths(const std::vector<SnapshotPage>& pages) {
    std::vector<std::string> paths;
    for (const SnapshotPage& page : pages) paths.push_back(page.path);
    return paths;
  }
};

TEST_F(ProjectSnapshotTest, WhatBelongsToOthersIsNeitherShownNorCounted) {
  // 20 days lies outside the activity of 7 days and inside that of 30.
  const Micros day = micros_per_day, then = now - 20 * day;
  add_work({}, then);
  add_work("user:anna", then);
  add_work("user:ben", now);
  // Each slot gets one row of evidence, so two are stored and anna may count one.
  for (const auto owner : {"anna", "ben"}) {
    const Uuid slot = write(page(fmt::format("_slots/u-{}/focus.md", owner)));
    db.run("INSERT INTO page_evidence VALUES (?1, 'session', 's', 0)", slot);
  }
  write(page("_slots/focus.md"));
  // The report itself is visible to anna but names ben's slot, which has to vanish from the list.
  write(page("_lint/report.md", "text",
             {{"warnings", 2},
              {"findings", 3},
              {"warning_pages", {"_slots/u-ben/focus.md", "_slots/focus.md"}}}));

  const ProjectSnapshot snapshot = ProjectSnapshot::read(db, scope, anna, 10);
  EXPECT_EQ(json::write(record::to_json(snapshot.counts)),
            R"({"pages_latest":3,"pages_all":3,"sessions":2,"observations":2,"evidence_rows":1})");
  // Only ben's observation is from the last 7 days: anything but 0 would betray it. For the same
  // reason the last observation is the one 20 days ago.
  EXPECT_EQ(snapshot.activity_7d.observations, 0u);
  EXPECT_EQ(snapshot.activity_30d.sessions, 2u);
  EXPECT_EQ(snapshot.activity_30d.observations, 2u);
  EXPECT_EQ(snapshot.last_observation_at, rfc3339(then));
  EXPECT_THAT(paths(snapshot.slots), ElementsAre("_slots/focus.md", "_slots/u-anna/focus.md"));
  // No page here is marked as pinned, yet the slots count as such.
  EXPECT_EQ(paths(snapshot.pinned), paths(snapshot.slots));
  EXPECT_THAT(snapshot.lint->warning_pages, ElementsAre("_slots/focus.md"));

  const Reader nobody;
  EXPECT_EQ(project_counts(db, scope, nobody).observations, 1u);
  Reader everybody;
  everybody.sessions.sees_all = true;
  // The shorter prefix covers the slots of all users, hence 4 pages rather than 3.
  everybody.own_slots = "_slots/";
  EXPECT_EQ(project_counts(db, scope, everybody).observations, 3u);
  EXPECT_EQ(project_counts(db, scope, everybody).pages_latest, 4u);
}

TEST_F(ProjectSnapshotTest, AListShowsNoSessionOfOthers) {
  std::vector<std::string> pages;
  for (const char* owner : {"user:ben", "user:anna"}) {
    pages.push_back(fmt::format("sessions/{}.md", add_work(owner, now).text()));
    // Being both a decision and pinned, each page qualifies for every list below, so only its
    // session's owner can keep it out.
    write(page(pages.back(), "text", {{"kind", "decision"}, {"pinned", true}}));
  }
  EXPECT_EQ(settled_pages(db, scope, anna).size(), 1u);
  EXPECT_EQ(pages::standing(db, scope, anna, 10).size(), 1u);
  EXPECT_EQ(project_counts(db, scope, anna).pages_latest, 1u);
  // This name holds no session's id, so even a reader without a name sees the page.
  write(page("sessions/notes.md"));
  EXPECT_THAT(paths(recent_pages(db, scope, anna, 10)), ElementsAre("sessions/notes.md", pages[1]));
  EXPECT_THAT(paths(recent_pages(db, scope, Reader(), 10)), ElementsAre("sessions/notes.md"));
}

TEST_F(ProjectSnapshotTest, SettledPagesAreRulesAndDecisionsWithTheirEvidence) {
  write(page("_rules/new.md"));
  write(page("_rules/old.md"));
  const Uuid decision = write(page("notes/choice.md", "text", {{"kind", "decision"}}));
  write(page("notes/a.md"));
  db.run("INSERT INTO page_evidence VALUES (?1, 'session', 's', 0)", decision);
  std::vector<std::string> paths;
  for (const SettledPage& settled : settled_pages(db, scope, anna)) paths.push_back(settled.path);
  // The decision leads with its one row of evidence. The rules have none, and the one written
  // later comes first. The plain note is neither rule nor decision.
  EXPECT_THAT(paths, ElementsAre("notes/choice.md", "_rules/old.md", "_rules/new.md"));
  EXPECT_THAT(ProjectSnapshot::read(db, scope, anna, 10).settled, IsEmpty());
}

}  // namespace
}  // namespace orvane

/*
 * Tests the way of a proposal through staging, obstacles and decisions, and what is remembered of
 * those turned down. The fixture has one session, and its helpers stage changes for it, moving the
 * clock on by one each time. The last three tests use the same fixture for review_claims: which
 * sessions are due for a review, who may take them, and what happens after failures and restarts.
 * Most times are small numbers written out in the tests, so that limits can be tried at the exact
 * value and one beside it.
 */
#include "store/learning/proposals.h"

#include <gmock/gmock.h>

#include "store/errors.h"
#include "store/learning/model_work.h"
#include "store/learning/proposal_counts.h"
#include "store/learning/rejections.h"
#include "store/learning/review_claims.h"
#include "store/pages/test_pages.h"
#include "store/sessions/observations.h"

namespace orvane {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Tests may replace the session. The helpers read it at each call, so later stagings then belong
// to the new one.
struct ProposalsTest : PagesTest {
  Uuid session = add_session(scope);
  const proposals::Decider anna{{.user = "anna"}};

  proposals::NewProposal proposal(std::string path, std::string body = "# New\n") {
    return {.path = std::move(path),
            .kind = "gotcha",
            .title = "New",
            .confidence = 0.5,
            .body = std::move(body)};
  }
  // The edits are empty, since only the base matters here: `of` is the text the patch claims to be
  // made for.
  proposals::NewProposal patch(std::string path, std::string_view of) {
    auto change = proposal(std::move(path));
    change.patch = {json::Array(), digest::sha256(of)};
    return change;
  }
  // Without an owner the proposals share the null owner, and so get in each other's way. Tests
  // pass "user:ben" where they must not.
  proposals::StagedRun stage(std::vector<proposals::NewProposal> changes,
                             std::optional<std::string> owner = {}) {
    return proposals::stage(db,
                            {.scope = scope,
                             .session = session,
                             .owner = std::move(owner),
                             .proposals = std::move(changes)},
                            ++now);
  }
  // For changes that have to be accepted: at(0) throws if the proposal was skipped.
  Proposal staged(proposals::NewProposal change) {
    return *proposals::find(db, scope, stage({std::move(change)}).proposals.at(0));
  }
  // Sets the end directly. Calling it again with a later time stands for a session that somebody
  // went on with.
  void end_session(Micros at) {
    db.run("UPDATE sessions SET ended_at = ?2 WHERE id = ?1", session, at);
  }
};

TEST_F(ProposalsTest, OneThatCannotStandCostsNoOther) {
  write(page("a.md", "old"));
  write(page("_slots/current-focus.md", "yesterday"));
  // Nine proposals, of which five are skipped and four staged: new.md, New.md, the patch for "old"
  // and the focus. The focus passes because the session has no end yet to compare the page with.
  const auto run =
      stage({proposal("new.md"), proposal("new.md"), proposal("New.md"), proposal("a.md"),
             patch("a.md", "older"), patch("a.md", "old"), patch("gone.md", ""),
             proposal("_slots/current-focus.md"), proposal("../a.md")});
  std::vector<std::string> skipped;
  for (const auto& [path, reason] : run.skipped) skipped.push_back(path + ": " + reason);
  EXPECT_THAT(skipped,
              ElementsAre("new.md: a proposal is already pending review for this path",
                          "a.md: create proposal target already exists",
                          "a.md: auto-improve proposal target changed since patch materialization",
                          "gone.md: update proposal target does not exist",
                          "../a.md: invalid page path: dot segment in ../a.md"));
  EXPECT_EQ(run.proposals.size(), 4u) << "names that differ in case alone collide only with pages";
  EXPECT_EQ(stage({proposal("new.md")}, "user:ben").proposals.size(), 1u)
      << "everybody has their own";

  // Time 1 lies before the focus page was written, so the session can no longer tell anything
  // newer than the page does.
  end_session(1);
  EXPECT_THAT(stage({proposal("_slots/current-focus.md")}, "user:ben").skipped.at(0).reason,
              HasSubstr("newer than what the session tells"));
  // The session exists, but in the first project. This fails the whole call instead of skipping
  // something.
  const Scope other = add_project("default", {.name = "other"});
  EXPECT_THROW(proposals::stage(db, {.scope = other, .session = session}, now), StoreError);
}

TEST_F(ProposalsTest, APersonIsAskedOnceForOneThing) {
  const auto ask = [&](std::string path, std::string title, bool needs_person = true) {
    auto change = proposal(std::move(path));
    change.title = std::move(title);
    if (needs_person) change.needs_person = "nobody said it";
    return stage({std::move(change)}).proposals.size();
  };
  // The second has another path and another wording, yet counts as the same title. The third has
  // the same title too, but no longer needs a person, so titles are not compared.
  EXPECT_EQ(ask("_rules/a.md", "Use tabs"), 1u);
  EXPECT_EQ(ask("_rules/b.md", "Always use tabs"), 0u);
  EXPECT_EQ(ask("_rules/b.md", "Use tabs", false), 1u) << "now somebody has said it";
}

TEST_F(ProposalsTest, IsDecidedOnce) {
  const Proposal one = staged(proposal("new.md"));
  EXPECT_EQ(one.summary.operation, ProposalOperation::create);
  EXPECT_EQ(one.artifact_path, "_pending/auto-improve/" + one.summary.id.text() + ".md");
  EXPECT_FALSE(proposals::obstacle(db, one));
  // The page is written first, because approve needs the id of its new version.
  const Uuid version = write(page("new.md"));
  EXPECT_TRUE(proposals::approve(db, one, version, anna, now));
  // `one` was read before the approval and still says pending. The refusal comes from the row in
  // the database, and no rejection may be left behind.
  EXPECT_FALSE(proposals::turn_down(db, one, ProposalStatus::rejected, "no", anna, now));
  EXPECT_EQ(count("auto_improve_rejections"), 0);

  const Proposal decided = *proposals::find(db, scope, one.summary.id);
  EXPECT_EQ(decided.summary.status, ProposalStatus::approved);
  EXPECT_EQ(decided.applied_page_id, version);
  // One for staging and one for the approval. The late attempt to turn it down has added none.
  ASSERT_EQ(decided.events.size(), 2u);
  EXPECT_EQ(json::text_of(decided.events[1].actor_json, "user"), "anna");
  EXPECT_EQ(proposals::list(db, scope, ProposalStatus::pending, 9).size(), 0u);
  EXPECT_EQ(proposals::list(db, scope, {}, 9).size(), 1u);
  const Scope other = add_project("default", {.name = "other"});
  EXPECT_FALSE(proposals::find(db, other, one.summary.id));
}

TEST_F(ProposalsTest, StandsOnlyWhileThePageDoes) {
  write(page("a.md", "old"));
  const Proposal update = staged(patch("a.md", "old"));
  EXPECT_FALSE(proposals::obstacle(db, update));
  write(page("a.md", "by hand"));
  EXPECT_THAT(proposals::obstacle(db, update).value_or(""), HasSubstr("changed since"));
  // Made for the present text, so it can stand. The earlier patch is given up on the way, because
  // its page has another version now.
  const auto next = stage({patch("a.md", "by hand")});
  EXPECT_EQ(next.proposals.size(), 1u) << "the outdated one is in nobody's way";
  EXPECT_EQ(next.outdated.at(0).summary.id, update.summary.id);
  EXPECT_EQ(proposals::find(db, scope, update.summary.id)->summary.status,
            ProposalStatus::conflict);
  // The other direction: staged while there was no page, and then somebody wrote one.
  const Proposal creation = staged(proposal("b.md"));
  write(page("b.md"));
  EXPECT_THAT(proposals::obstacle(db, creation).value_or(""), HasSubstr("changed since"));

  // A path, its slot_kind, and whether a pin protects the page. Outside the slots the kind plays
  // no part; within them it decides.
  for (const auto& [path, slot_kind, is_protected] : {std::tuple("pinned.md", "", true),
                                                      {"_slots/a.md", "Invariant", true},
                                                      {"_slots/b.md", "state", false}}) {
    write(page(path, "old"));
    // Staged before the page is pinned, so this tries obstacle. The later one is staged after that
    // and tries fault_of.
    const Proposal earlier = staged(patch(path, "old"));
    write(page(path, "old", {{"pinned", true}, {"slot_kind", slot_kind}}));
    // Only the beginning is compared, since a page without protection may still have another
    // obstacle, such as a new version.
    EXPECT_EQ(proposals::obstacle(db, earlier).value_or("").starts_with("target page is pinned"),
              is_protected)
        << path;
    // With another owner, so that the earlier proposal, still pending, is not what stops this one.
    const auto later = proposals::stage(
        db, {.scope = scope, .owner = "user:ben", .proposals = {patch(path, "old")}}, ++now);
    EXPECT_EQ(later.proposals.empty(), is_protected) << path;
  }
}

TEST_F(ProposalsTest, RemembersWhatWasTurnedDown) {
  proposals::NewRun run{.scope = scope};
  // Five candidates, of which three are kept: the first reason and the blank one are dropped. With
  // the proposal turned down below that makes four.
  run.rejected_candidates = {
      {{"reason", "too_few_observations"}, {"evidence", "2 of 8"}},  // teaches nothing
      {{"reason", " "}},
      {{"reason", "Too  vague"}, {"evidence", "_rules/a.md"}},
      {{"reason", "too vague"}, {"evidence", "_rules/a.md"}, {"kind", nullptr}},
      {{"reason", "eval_gate_failed"}, {"evidence", "8 of 9"}, {"kind", "rule"}},
  };
  // Staged at exactly 5, so that asking for rejections from 5 on includes these and from 6 on
  // leaves them out.
  proposals::stage(db, run, 5);
  const Proposal one = staged(proposal("new.md"));
  EXPECT_TRUE(proposals::turn_down(db, one, ProposalStatus::rejected, "not true", anna, now));

  const auto recent = rejections::recent(db, scope, 5, 10);
  ASSERT_EQ(recent.size(), 4u);
  EXPECT_EQ(recent[0].reason, "not true");
  EXPECT_EQ(recent[0].summary, "New");
  EXPECT_EQ(recent[0].proposal, one.summary.id);
  // The evidence "8 of 9" names no page, while "_rules/a.md" in the next one is taken as the
  // target.
  EXPECT_EQ(recent[1].target_path, std::nullopt);
  EXPECT_EQ(recent[2].target_path, "_rules/a.md");
  // Letter case, repeated spaces and a kind that is null instead of missing make no difference to
  // the fingerprint.
  EXPECT_EQ(recent[2].fingerprint, recent[3].fingerprint);
  EXPECT_EQ(rejections::recent(db, scope, 6, 10).size(), 1u);

  // A report is upkeep and not something learned. It adds to run_count, but is counted apart from
  // the other proposals.
  auto report = proposal("_meta/report.md");
  report.kind = "curator_report";
  stage({report});
  const ProposalCounts counts = count_proposals(db, scope, 0, 1);
  // Three runs were staged, one of them with a learning proposal. Reasons are counted by their
  // exact text, so "Too  vague" has 1, while the fingerprint shared by both spellings has 2.
  EXPECT_EQ(json::write(record::to_json(counts)),
            R"({"run_count":3,"runs_with_learning_proposals":1,)"
            R"("proposals_by_status":[{"key":"rejected","count":1}],)"
            R"("proposals_by_operation":[{"key":"create","count":1}],)"
            R"("proposals_by_edit_mode":[{"key":"full_page","count":1}],)"
            R"("proposals_by_kind":[{"key":"gotcha","count":1}],)"
            R"("maintenance_proposals_by_kind":[{"key":"curator_report","count":1}],)"
            R"("top_targets":[{"key":"new.md","count":1}],)"
            R"("rejections_by_reason":[{"key":"Too  vague","count":1}],"eval_gate_rejections":1,)"
            R"("repeated_rejection_fingerprints":[{"key":")" +
                recent[2].fingerprint +
                R"(","count":2}],"rejected_targets":[{"key":"_rules/a.md","count":2}]})");
}

// A model that proposes much and badly must not drown it.
TEST_F(ProposalsTest, WhatPeopleRefuseIsNotForgotten) {
  const Proposal one = staged(proposal("new.md"));
  // Still pending, and only what has been approved or rejected is consulted.
  EXPECT_FALSE(proposals::was_refused(db, scope, "new.md", ""));
  proposals::turn_down(db, one, ProposalStatus::rejected, "not true", anna, ++now);
  proposals::NewRun run{.scope = scope};
  // Staged after the refusal by a person, which must nevertheless come first in the list. Of these
  // two only "later" is kept.
  run.rejected_candidates = {{{"reason", "later"}},
                             {{"reason", "max_proposals_exceeded"}}};  // nothing is wrong with it
  proposals::stage(db, run, ++now);
  const auto recent = rejections::recent(db, scope, 0, 10);
  ASSERT_EQ(recent.size(), 2u);
  EXPECT_EQ(recent[0].reason, "not true");

  // The first matches by path alone, the second by title alone and in another letter case. The
  // third matches neither.
  EXPECT_TRUE(proposals::was_refused(db, scope, "new.md", ""));
  EXPECT_TRUE(proposals::was_refused(db, scope, "other.md", "NEW"));
  EXPECT_FALSE(proposals::was_refused(db, scope, "other.md", "Other"));
  // An earlier refusal does not keep stage from accepting the same path again; was_refused is for
  // callers to ask.
  const Proposal again = staged(proposal("new.md"));
  proposals::approve(db, again, write(page("new.md")), anna, ++now);
  // The approval is the newer decision and outweighs the refusal, for the path as well as the
  // title.
  EXPECT_FALSE(proposals::was_refused(db, scope, "new.md", "New"));
}

TEST_F(ProposalsTest, TheLatestFocusWaits) {
  const auto focus = proposal("_slots/current-focus.md");
  end_session(50);
  const Proposal earlier = staged(focus);
  // Both ended at 50, and only an earlier end gives way. The new one is skipped and the first goes
  // on waiting.
  EXPECT_EQ(stage({focus}).proposals.size(), 0u) << "the same session again";
  session = add_session(scope);
  end_session(60);
  // Now 50 is compared with 60, so the first proposal is given up and the new one takes its place.
  EXPECT_EQ(stage({focus}).outdated.at(0).summary.id, earlier.summary.id);
  EXPECT_THAT(rejections::recent(db, scope, 0, 9), testing::IsEmpty()) << "nobody refused it";
}

TEST_F(ProposalsTest, OneThatWaitsGivesWayToOneThatNeedNot) {
  stage({proposal("a.md")});
  // Neither is agreed, so the second has nothing over the first and is skipped. The agreed one
  // below displaces it.
  EXPECT_EQ(stage({proposal("a.md")}).skipped.size(), 1u);
  proposals::NewProposal agreed = proposal("a.md");
  agreed.is_agreed = true;
  EXPECT_EQ(stage({agreed}).outdated.size(), 1u);
}

TEST_F(ProposalsTest, SessionsAreReviewedOnce) {
  using namespace review_claims;
  const model_work::Piece review{ModelPass::review, session, scope};
  EXPECT_THAT(candidates(db, scope, 100, 9, 100), testing::IsEmpty()) << "it has not ended";
  end_session(50);
  EXPECT_EQ(latest_unreviewed(db, scope, {.sees_all = true}), session);
  // The third argument limits the end of the session: one that ended at 50 is not found with 49,
  // but is with 50.
  EXPECT_THAT(candidates(db, scope, 49, 9, 100), testing::IsEmpty());
  const auto found = candidates(db, scope, 50, 9, 50);
  ASSERT_EQ(found.size(), 1u);
  // A claim names the end that the caller saw. If that is not the session's end any more, the
  // claim fails.
  EXPECT_FALSE(claim(db, scope, {session, 49}, 60)) << "it went on meanwhile";
  EXPECT_TRUE(claim(db, scope, found[0], 60));
  EXPECT_FALSE(claim(db, scope, found[0], 60)) << "somebody is at it";
  release(db, session);
  EXPECT_TRUE(claim(db, scope, found[0], 61));
  release(db, session);

  // A first failure at 70, to be tried again at 80: at 79 the session is held back, at 80 it is
  // offered again.
  model_work::fail(db, review, {1, 70, 80, "down"});
  EXPECT_THAT(candidates(db, scope, 100, 9, 79), testing::IsEmpty()) << "it waits";
  EXPECT_EQ(candidates(db, scope, 100, 9, 80).size(), 1u);
  EXPECT_EQ(model_work::waiting(db, 79).at(0).last_error, "down");
  // Without a time for another try the session is given up, and even a much later time does not
  // bring it back. Only a new end does.
  model_work::fail(db, review, {2, 80, {}, "down"});
  EXPECT_THAT(candidates(db, scope, 100, 9, 999), testing::IsEmpty()) << "it was given up";
  end_session(90);  // somebody went on with it
  EXPECT_TRUE(claim(db, scope, {session, 90}, 90));
  release(db, session);
  // A run without any proposals is enough for the session to count as reviewed.
  stage({});
  EXPECT_FALSE(latest_unreviewed(db, scope, {.sees_all = true}));
  EXPECT_FALSE(claim(db, scope, {session, 90}, 92));
  EXPECT_THAT(model_work::waiting(db, now), testing::IsEmpty()) << "somebody has asked for it";
  // Adds a prompt and ends the session anew, then tries to claim it. A mere "thanks" is not worth
  // another review, a real question is.
  const auto go_on = [&](std::string said) {
    observations::insert(db,
                         {.session = session,
                          .scope = scope,
                          .kind = HookEvent::user_prompt,
                          .body = std::move(said),
                          .created_at = ++now},
                         now);
    end_session(++now);
    return claim(db, scope, {session, now}, now);
  };
  EXPECT_FALSE(go_on("thanks"));
  EXPECT_TRUE(go_on("Why does the cache never expire?"));
}

TEST_F(ProposalsTest, InterruptedReviewsWaitForAPerson) {
  using namespace review_claims;
  end_session(50);
  // Claimed and never released, as if the server had stopped in the middle of it.
  EXPECT_TRUE(claim(db, scope, {session, 50}, 60));
  const auto parked = park_interrupted(db, 70);
  ASSERT_EQ(parked.size(), 1u);
  EXPECT_EQ(parked[0].session, session);
  // Parked sessions are reported once, and are not offered for review again by themselves.
  EXPECT_THAT(park_interrupted(db, 80), testing::IsEmpty());
  EXPECT_THAT(candidates(db, scope, 100, 9, 100), testing::IsEmpty());
}

TEST_F(ProposalsTest, OldNewsStaysAsItIs) {
  using namespace review_claims;
  constexpr Micros day = micros_per_day;
  const auto count = [&] { return candidates(db, scope, 99 * day, 9, 99 * day).size(); };
  // Removes what the scheduler remembers, so that the next begin is its first.
  db.run("DELETE FROM auto_improve_scheduler_state");
  end_session(day);
  begin(db, 2 * day);
  EXPECT_EQ(count(), 0u) << "there was no model by then";
  end_session(3 * day);
  // A restart one day after the session's end must not move the starting point, or the session
  // would be lost.
  begin(db, 4 * day);
  EXPECT_EQ(count(), 1u) << "the server was started anew";
  EXPECT_EQ(ended_since_comparison(db, scope), 1);
  // The session ended on day 3, before the comparison on day 4, so nothing new is left to compare.
  mark_comparison(db, scope, 4 * day);
  EXPECT_EQ(ended_since_comparison(db, scope), 0);
  // The last begin was on day 4. After a gap of 36 days the scheduler starts afresh, and the
  // session of day 3 is no longer offered.
  begin(db, 40 * day);
  EXPECT_EQ(count(), 0u) << "it was off for a month";
}

}  // namespace
}  // namespace orvane

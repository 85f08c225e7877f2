/*
 * Takes proposals from staging to a decision in a test wiki, then looks at the row, the page and
 * the file that showed them. Proposals are staged through propose_one, which returns a copy read
 * back from the store. That copy does not follow later decisions, so using it twice plays the part
 * of somebody who read the proposal earlier.
 */
#include "wiki/proposal_pages.h"

#include <gmock/gmock.h>

#include "core/settings/webhooks.h"
#include "wiki/test_wiki.h"

namespace orvane::wiki {
namespace {

using testing::HasSubstr;
using Outcome = Approval::Outcome;

struct ProposalPagesTest : testing::Test, TestWiki {
  const Caller anna{.actor = {.user = "anna"}};

  // With a text in patched, its digest makes the change a patch against that body; without one,
  // the tests propose a page that does not exist yet. The rationale holds a made-up password, to
  // be looked for after cleaning.
  Proposal propose_one(std::string path, std::optional<std::string_view> patched = {},
                       std::string title = "Mind the gap") {
    proposals::NewProposal change{.path = std::move(path),
                                  .kind = "gotcha",
                                  .title = std::move(title),
                                  .confidence = 1,
                                  .rationale = "password=hunter2hunter2",
                                  .body = "# Mind the gap\n"};
    if (patched) change.patch = {json::Array(), digest::sha256(*patched)};
    const Proposed proposed = propose(wiki, {.scope = project, .proposals = {change}});
    return found(proposed.proposals.at(0));
  }
  Proposal found(const Uuid& id) {
    return *store.read([&](db::Connection& db) { return proposals::find(db, project, id); });
  }
};

TEST_F(ProposalPagesTest, AFileShowsWhatIsProposed) {
  const Proposal proposal = propose_one("a.md");
  const std::string text = files::read(file(proposal.artifact_path));
  // A confidence of 1 is printed without a decimal point.
  EXPECT_THAT(text, HasSubstr("- confidence: `1`\n"));
  EXPECT_THAT(
      text,
      HasSubstr("## Patch metadata\n\n```json\nnull\n```\n\n## Proposed body\n\n# Mind the gap\n"));
  EXPECT_THAT(text, testing::Not(HasSubstr("hunter2")));
  EXPECT_FALSE(stored(proposal.artifact_path)) << "it is no page";
}

TEST_F(ProposalPagesTest, APatchKeepsWhatElseThePageSays) {
  // Has a tier that new pages do not get from a proposal, and keys that page_of does not set, so
  // that keeping them can be told from setting them anew.
  wiki.write({.scope = project,
              .path = "a.md",
              .body = "old",
              .frontmatter = {{"tags", {"ci"}}, {"expires_at", "2999-01-01"}, {"owner", "ben"}},
              .tier = Tier::procedural},
             {});
  const Proposal patch = propose_one("a.md", stored("a.md")->body);
  const Approval approval = approve(wiki, patch, anna);
  ASSERT_EQ(approval.outcome, Outcome::approved);
  const pages::Page page = *stored("a.md");
  EXPECT_EQ(page.id, approval.version);
  EXPECT_EQ(page.tier, Tier::procedural);
  EXPECT_TRUE(page.expires_at);
  EXPECT_EQ(page.title, "Mind the gap");
  EXPECT_EQ(json::text_of(page.frontmatter, "owner"), "ben");
  EXPECT_EQ(json::text_of(page.frontmatter, "auto_improve_proposal_id"), patch.summary.id.text());
  EXPECT_EQ(page.trust, TrustClass::model_generated);
  // The copy still says pending, so the early check in approve lets it pass and the store has to
  // stop it.
  EXPECT_EQ(approve(wiki, patch, anna).outcome, Outcome::decided_already) << "who read it before";
  EXPECT_EQ(found(patch.summary.id).summary.status, ProposalStatus::approved);
  EXPECT_FALSE(std::filesystem::exists(file(patch.artifact_path))) << "it waits no more";
}

TEST_F(ProposalPagesTest, APatchWithoutATitleKeepsThePages) {
  wiki.write({.scope = project, .path = "a.md", .body = "old", .title = "How we work"}, {});
  // The digest matches the present body, so the patch applies and only the blank title is put to
  // the test.
  approve(wiki, propose_one("a.md", stored("a.md")->body, ""), anna);
  EXPECT_EQ(stored("a.md")->title, "How we work");
  EXPECT_EQ(json::text_of(stored("a.md")->frontmatter, "title"), "How we work");
}

// Else the first one would be the last that needs no person.
TEST_F(ProposalPagesTest, ThePresentFocusIsNotKeptByHand) {
  // No page is there yet, which is one of the two conditions under which page_of sets slot_kind.
  approve(wiki, propose_one("_slots/current-focus.md"), anna);
  EXPECT_EQ(json::text_of(stored("_slots/current-focus.md")->frontmatter, "slot_kind"), "state");
}

TEST_F(ProposalPagesTest, WhatPeopleWroteMeanwhileStays) {
  const Proposal creation = propose_one("a.md");
  // Changes the file after staging; the approval has to notice, leave the text alone and store its
  // reason.
  edit("a.md", "by hand");
  EXPECT_EQ(approve(wiki, creation, anna).outcome, Outcome::conflict);
  EXPECT_EQ(files::read(file("a.md")), "by hand");
  EXPECT_EQ(found(creation.summary.id).decision_reason, proposals::changed_since);
}

TEST_F(ProposalPagesTest, WhatWasRejectedIsNotWritten) {
  const Proposal proposal = propose_one("a.md");
  // No longer equals proposal_text, so take_away has to leave it although the proposal is decided.
  files::replace(file(proposal.artifact_path), "My notes on it");
  EXPECT_TRUE(reject(wiki, proposal, "it has password=hunter2hunter2", anna));
  EXPECT_FALSE(reject(wiki, proposal, "no", anna));
  EXPECT_THAT(found(proposal.summary.id).decision_reason.value_or(""),
              testing::Not(HasSubstr("hunter2")))
      << "models are told why";
  EXPECT_EQ(files::read(file(proposal.artifact_path)), "My notes on it");
  EXPECT_EQ(approve(wiki, proposal, anna).outcome, Outcome::decided_already);
  EXPECT_FALSE(std::filesystem::exists(file("a.md")));
}

TEST_F(ProposalPagesTest, TextsOfToolsAreNotTrustedMoreForBeingApprovedByPolicy) {
  // This name makes is_policy true. The run is of the same kind as in the patch test, where anna's
  // approval gives model_generated, so the lower trust comes from the approver alone.
  const Caller policy{.actor = {.agent = std::string(proposals::approvers::on_schedule)}};
  EXPECT_EQ(approve(wiki, propose_one("a.md"), policy).outcome, Outcome::approved);
  EXPECT_EQ(stored("a.md")->trust, TrustClass::tool_result);
}

}  // namespace
}  // namespace orvane::wiki

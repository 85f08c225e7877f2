/*
 * Feeds answers in JSON through the same parsing as a model's and looks at the reasons, the mended
 * text and the warnings. Two helpers build a proposal and a patch that pass, and each case changes
 * just what it is about, so the reason it gets can be put down to that change. The fixture holds
 * the settings and the known pages; a check works on a copy of them. A last test covers the
 * parsing of evidence by itself.
 */
#include "knowledge/reviews/proposal_checks.h"

#include <gmock/gmock.h>

#include "base/digest.h"

namespace orvane::knowledge {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// "### Notes" lies inside "## Steps", so an append to Steps has to land after the notes and before
// "## After".
constexpr std::string_view release =
    "# Release\n\n## Steps\n\nTag it.\n\n### Notes\n\n- x\n\n## After\n\nRest.\n";

// Passes as it is; `changes` replace fields or add new ones. The evidence is a bare string on
// purpose, which the parser has to take.
json::Value proposal(json::Object changes) {
  json::Object all = {{"path", "gotchas/cache.md"},
                      {"title", "The cache"},
                      {"kind", "gotcha"},
                      {"confidence", 0.9},
                      {"rationale", "It recurs"},
                      {"evidence", json::Array{"It is stale"}},
                      {"body", "# The cache\n\nClear it."}};
  for (const auto& [name, value] : changes) all[name] = value;
  return all;
}
json::Value patch(std::string_view op, std::string_view anchor, std::string_view content,
                  json::Object changes = {}) {
  json::Object edit = {{"op", op}, {"anchor", anchor}, {"content", content}};
  // The hash is that of "## After", whatever the anchor. With "## Steps" it is therefore wrong,
  // which makes the case of replace_section_hash_mismatch.
  if (op == "replace_section") edit["section_sha256"] = digest::sha256_hex("## After\n\nRest.\n");
  // "workflow" and "Patch" are not the usual spellings, so each patch built here also goes through
  // the mending.
  json::Object all = {{"path", "procedures/release.md"},
                      {"kind", "workflow"},
                      {"edit_mode", "Patch"},
                      {"edits", json::Array{edit}}};
  for (const auto& [name, value] : changes) all[name] = value;
  return proposal(all);
}

struct ProposalChecksTest : testing::Test {
  AutoImproveSettings settings;
  ProposalContext context;

  ProposalChecksTest() {
    // The capital letter and the two spaces are deliberate: "gotchas/login" and " login loops"
    // have to be recognised as the same path and title.
    context.pages.add("gotchas/Login.md", "Login  Loops");
    context.pages.add("procedures/release.md", "Release");
    context.pages.add("_rules/pnpm.md", "Always use pnpm");
    context.global.add("_rules/style.md", "Style");
    // "abc" is no real hash. The checks only pass it on, and a value that stands out shows that
    // they do.
    context.patchable["procedures/release.md"] = {
        .path = "procedures/release.md", .body = std::string(release), .body_sha256 = "abc"};
  }
  // The context is copied at each call, so paths taken in one check do not count in the next, and
  // the cases below do not depend on their order.
  CheckedProposals check(json::Array proposals) {
    return check_proposals(
        record::from_json<ReviewAnswer>({{"summary", "done"}, {"proposals", std::move(proposals)}}),
        settings, context);
  }
  // The reason, or nothing for an accepted one.
  std::string fault(const json::Value& proposal) {
    const CheckedProposals checked = check({proposal});
    return checked.rejected.empty() ? "" : checked.rejected.front().reason;
  }
};

TEST_F(ProposalChecksTest, RefusesEachWithItsReason) {
  // 5 bytes of heading and 7996 of text make 8001, too much for a rule under the default settings.
  // The same body passes below as a fact in notes/, which has no token limit of its own.
  const std::string long_rule = "# R\n\n" + std::string(7996, 'x');
  const std::pair<json::Value, std::string_view> cases[] = {
      {proposal({}), ""},
      {proposal({{"operation", "delete"}}), "unsupported_operation"},
      {proposal({{"operation", "Create-Or-Update"}}), ""},
      {proposal({{"confidence", 1.01}}), "confidence_out_of_range"},
      {proposal({{"confidence", 0.74}}), "confidence_below_threshold"},
      {proposal({{"confidence", 0.75}}), ""},
      {proposal({{"rationale", " "}}), "missing_rationale"},
      {proposal({{"evidence", json::Array{}}}), "missing_evidence"},
      {proposal({{"path", ""}}), "invalid_path"},
      {proposal({{"path", "gotchas/../../etc/x.md"}}), "invalid_path"},
      {proposal({{"edit_mode", "diff"}}), "unsupported_edit_mode"},
      {proposal({{"body", " "}}), "empty_body"},
      {proposal({{"body", "# A\n\n# B"}}), "extra_h1"},
      {proposal({{"body", "# A\n```\n# B\n```\n"}}), ""},
      {proposal({{"body", "# A\n\n## B\n\n## b "}}), "duplicate_anchor"},
      {proposal({{"path", "_slots/plan.md"}, {"kind", "slot"}}), "unsupported_path_prefix"},
      {proposal({{"path", "rules/a.md"}, {"kind", "Rules"}}), "unsupported_path_prefix"},
      {proposal({{"path", "gotchas/login"}}), "duplicate_existing_path"},
      {proposal({{"title", " login loops"}}), "duplicate_existing_title"},
      {proposal({{"title", "STYLE"}}), "duplicate_global_title"},
      {proposal({{"path", "_rules/a.md"}, {"kind", "rule"}, {"title", "Use pnpm"}}),
       "duplicate_existing_title"},
      {proposal({{"kind", "decision"}}), "kind_path_mismatch"},
      {proposal({{"path", "_rules/a.md"}, {"kind", "policy"}, {"body", long_rule}}),
       "rule_page_budget_exceeded"},
      {proposal({{"path", "notes/a.md"}, {"kind", "fact"}, {"body", long_rule}}), ""},
      {patch("append", "## Steps", "Push."), ""},
      {patch("append", "## steps", "Push."), "patch_anchor_not_found"},
      {patch("append", "# Release", "Push."), "patch_h1_anchor_unsupported"},
      {patch("delete_section", "## Steps", ""), "unsupported_patch_op"},
      {patch("add_section", "## Steps", "### Deeper"), "add_section_heading_level_mismatch"},
      {patch("replace_section", "## Steps", "## Steps\n\nNew"), "replace_section_hash_mismatch"},
      {patch("replace_section", "## After", "New"), "replace_section_anchor_mismatch"},
      {patch("append", "## Steps", "x", {{"path", "notes/a.md"}}), "patch_unsupported_path"},
      {patch("append", "## Steps", "x", {{"path", "procedures/b.md"}}),
       "patch_target_not_in_context"},
  };
  // Printing the value tells which case failed, as they all share this line.
  for (const auto& [value, reason] : cases) EXPECT_EQ(fault(value), reason) << value;
}

TEST_F(ProposalChecksTest, APatchBecomesTheWholePage) {
  // The "edits" in the changes replace the single edit that the helper makes from its first
  // arguments, so two edits are made on one body.
  const CheckedProposals checked = check({patch(
      "replace_section", "## After", "## After\n\nSleep.",
      {{"edits",
        json::Array{
            json::Object{{"op", "append"}, {"anchor", "## Steps"}, {"content", "Push.\n"}},
            json::Object{{"op", "replace_section"},
                         {"anchor", "## After"},
                         {"content", "## After\n\nSleep."},
                         {"section_sha256", digest::sha256_hex("## After\n\nRest.\n")}}}}})});
  // Has to stop the test on failure, as the lines below read the first element.
  ASSERT_EQ(checked.accepted.size(), 1u);
  EXPECT_EQ(checked.accepted[0].body_markdown,
            "# Release\n\n## Steps\n\nTag it.\n\n### Notes\n\n- x\n\nPush.\n\n"
            "## After\n\nSleep.\n");
  EXPECT_EQ(checked.accepted[0].expected_base_body_sha256, "abc");
  // ElementsAre also asks that there be no further warnings: a patch must not be told that its
  // body lacked a title.
  EXPECT_THAT(checked.warnings, ElementsAre(HasSubstr("kind normalized from workflow to procedure"),
                                            HasSubstr("edit_mode normalized from Patch to patch")));
}

// Staging would refuse the whole run.
TEST_F(ProposalChecksTest, ARepetitionCostsOnlyItself) {
  // The blank kind is found from the folder, so the slot passes without naming one.
  const json::Value slot =
      proposal({{"path", "_slots/current-focus.md"}, {"title", "Focus"}, {"kind", ""}});
  // The first is accepted; the second has its path, and the third its title. The first patch is
  // accepted and the second is for the same page. Of the two slots the first is accepted. That
  // makes three accepted and four refused.
  const CheckedProposals checked = check(
      {proposal({}), proposal({{"title", "Other"}}), proposal({{"path", "gotchas/b.md"}}),
       patch("append", "## Steps", "Push."), patch("append", "## Steps", "Pull."), slot, slot});
  EXPECT_EQ(checked.accepted.size(), 3u);
  EXPECT_EQ(checked.rejected.size(), 4u);

  // The slot that passed above is now refused, and for this reason alone, since the new check
  // starts with no paths taken.
  context.is_focus_newer = true;
  EXPECT_EQ(fault(slot), "newer_focus_exists");
}

TEST(ReviewAnswerTest, EvidenceMayBeABareQuote) {
  const auto answer = record::from_json<ReviewAnswer>(json::parse(
      R"({"proposals":[{"evidence":["a",{"quote":"b"},{}],"markdown":"# x","confidence":1}]})"));
  const ReviewProposal& proposal = answer.proposals.at(0);
  EXPECT_EQ(proposal.evidence.at(0).page, "unspecified");
  EXPECT_EQ(proposal.evidence.at(1).page, "unspecified");
  // An empty object gets no "unspecified" page, so check_proposals would refuse its proposal as
  // missing_evidence.
  EXPECT_EQ(proposal.evidence.at(2).page, "");
  EXPECT_EQ(proposal.body_markdown, "# x");
  // A number is neither a quote nor an object, and fails the whole answer instead of being
  // skipped.
  EXPECT_THROW(record::from_json<ReviewAnswer>(json::parse(R"({"proposals":[{"evidence":[1]}]})")),
               record::Error);
  const json::Value schema = ReviewAnswer::schema();
  // The schema asks the model for both fields, though the parser gets by with less.
  EXPECT_EQ(schema.at("$defs").at("AutoImproveEvidence").at("required").as_array().size(), 2u);
}

}  // namespace
}  // namespace orvane::knowledge

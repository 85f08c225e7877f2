/*
 * Checks which sources a plan keeps when the budget is short, that planning its result again
 * changes nothing, and that a text too long for one call is split without loss.
 */
#include "knowledge/bootstrap/plan.h"

#include <gmock/gmock.h>

namespace orvane::knowledge {
namespace {

using testing::ElementsAre;

BootstrapSource source(SourceKind kind, std::string label, std::size_t bytes) {
  return {kind, std::move(label), std::string(bytes, 'a')};
}

// Labels are enough to tell the sources apart, and their order shows the order of the plan.
std::vector<std::string> labels(const std::vector<BootstrapSource>& sources) {
  std::vector<std::string> result;
  for (const BootstrapSource& source : sources) result.push_back(source.label);
  return result;
}

// Going from the most important down, README fits, "endless" is skipped as it would never fit,
// "new" fits, and "old" ends the search. "code" is small enough but comes after that, so it is
// left out.
TEST(BootstrapPlanTest, KeepsWhatMattersMostWhereThereIsNoRoomForAll) {
  using enum SourceKind;
  const BootstrapBudget budget{5'000, 0};  // room for 3000 tokens
  const BootstrapPlan plan =
      plan_bootstrap({source(git_commit, "old", 4000), source(git_commit, "new", 4000),
                      source(readme, "README", 4000), source(doc_file, "endless", 100'000),
                      source(module_header, "code", 10)},
                     budget, {});
  EXPECT_THAT(labels(plan.sources), ElementsAre("new", "README"));
  // Five were given and two kept.
  EXPECT_EQ(plan.outcome(5).sources_dropped, 3);

  // The server plans what the command has sent.
  const BootstrapPlan again = plan_bootstrap(plan.sources, budget, {});
  EXPECT_EQ(labels(again.sources), labels(plan.sources));
  EXPECT_EQ(again.fingerprint({}, budget), plan.fingerprint({}, budget));
}

TEST(BootstrapPlanTest, SplitsWhatIsTooLongForOneCall) {
  std::string text;
  // Two bytes each in UTF-8, so the text has 20,000 bytes.
  for (int i = 0; i < 10'000; ++i) text += "é";
  // However little a call may have, it is not spent on instructions alone.
  for (const std::uint64_t of_call : {1, 1252, 2000}) {
    // All three budgets end at the same least room: 1,252, for instance, leaves 1,001 - 1,000 = 1
    // token, which is raised to 1,000.
    const BootstrapPlan plan = plan_bootstrap(
        {source(SourceKind::doc_file, "guide", 100), {SourceKind::readme, "README", text}},
        {100'000, of_call}, {});
    EXPECT_EQ(plan.chunks.size(), 6) << of_call;
    std::string joined;
    for (const BootstrapPlan::Chunk& chunk : plan.chunks)
      for (const BootstrapSource& part : chunk)
        if (part.kind == SourceKind::readme) joined += part.text;
    EXPECT_EQ(joined, text);
    // The README outranks the guide, so it opens the first call.
    EXPECT_EQ(plan.chunks.front().front().label, "README (part 1)");
  }
}

}  // namespace
}  // namespace orvane::knowledge

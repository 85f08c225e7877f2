/*
 * Runs the whole check against a wiki made for each test, and the curator against the same store.
 * Tests write pages through the wiki, shift their dates in the database, then compare the findings
 * as short strings and look at the stored report page. Several run the check two or more times,
 * because that page is also its memory: what a model or a client found earlier is read back from
 * it. The order of the steps within a test therefore matters.
 */
#include "knowledge/upkeep/lint.h"

#include <fmt/ranges.h>
#include <gmock/gmock.h>

#include "knowledge/upkeep/curator.h"
#include "llm/test_model.h"
#include "store/pages/feedback.h"
#include "store/search/page_vectors.h"
#include "store/sessions/sessions.h"
#include "wiki/test_wiki.h"

namespace orvane::knowledge {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

constexpr Micros day = micros_per_day;

// `project` refers into `memory`, which has to be declared before it.
struct LintTest : testing::Test {
  TestWiki memory;
  Config config;
  const Scope& project = memory.project;

  // A second write to the same path replaces the page with a new version under a new id. The tier
  // is semantic unless a test asks otherwise, which keeps pages out of the rule for stale ones.
  Uuid write(std::string path, std::string title, json::Object frontmatter = {},
             Tier tier = Tier::semantic) {
    return memory.wiki.write({.scope = project,
                              .path = std::move(path),
                              .body = "Text about " + title,
                              .title = title,
                              .frontmatter = std::move(frontmatter),
                              .tier = tier},
                             {});
  }
  // Goes past the wiki, so the page keeps its id and gets no new version. It has to follow the
  // write whose date it shifts.
  void age(const Uuid& page, int days) {
    memory.store.write("age", [&](db::Connection& db) {
      db.run("UPDATE pages SET updated_at = updated_at - ?2 WHERE id = ?1", page, days * day);
    });
  }
  // As "kind: pages".
  static std::vector<std::string> told(const LintReport& report) {
    std::vector<std::string> told;
    for (const LintFinding& finding : report.findings)
      told.push_back(fmt::format("{}: {}", finding.kind, fmt::join(finding.pages, " ")));
    return told;
  }
  LintReport run(llm::Model* model = nullptr) {
    return lint(memory.wiki, config, {.project = project, .model = model});
  }
  // Empty when there is no report page.
  std::optional<pages::Page> report() { return memory.stored("_lint/report.md"); }
};

TEST_F(LintTest, FindsWhatIsWrongAndForgetsWhatWasMended) {
  // The session's page is twice as old and yet not expected among the findings, since its path
  // exempts it.
  age(write("notes/old.md", "Old", {}, Tier::episodic), 40);
  age(write("sessions/01957b1e-4c10-7a52-9f0b-3d2a6c1e8f01.md", "All of them grow old", {}, Tier::episodic), 80);
  // Differs from the next title in case and spacing only, so the two count as duplicates. The
  // merged page has the same title too, but is left out for its merged_into.
  write("notes/a.md", "Build  Steps",
        {{"relations", {{"contradicts", json::Array{"notes/gone.md"}}}}});
  write("notes/b.md", "build steps");
  write("notes/merged.md", "Build steps", {{"merged_into", "notes/a.md"}});
  memory.store.write("flag", [&](db::Connection& db) {
    page_feedback::record(db, project, "notes/b.md", FeedbackKind::wrong, "port is 81", {}, 1);
  });
  const LintReport found = run();
  // The order is part of the test: single pages, then titles, then links, then feedback.
  EXPECT_THAT(told(found), ElementsAre("stale: notes/old.md", "duplicate: notes/a.md notes/b.md",
                                       "contradiction: notes/a.md notes/gone.md",
                                       "feedback_flagged: notes/b.md"));
  EXPECT_THAT(found.findings.back().message, testing::EndsWith(": port is 81"));

  // A second run with the same findings must not write a new version of the page.
  const Uuid version = report()->id;
  run();
  EXPECT_EQ(report()->id, version);

  // Each write removes a cause: the first drops the relation and the shared title, the second
  // replaces the version that was flagged, the third takes the page out of the episodic tier. With
  // nothing left to tell, the report page goes as well.
  write("notes/a.md", "How to build");
  write("notes/b.md", "Steps");
  write("notes/old.md", "Old", {}, Tier::semantic);
  EXPECT_THAT(run().findings, IsEmpty());
  EXPECT_FALSE(report());
}

TEST_F(LintTest, TheReportStaysShortAndIsNotWrittenAnewEachDay) {
  for (int i = 0; i < 60; ++i) write(fmt::format("notes/{}.md", i), "Old", {}, Tier::episodic);
  const auto pass_days = [&](int days) {
    memory.store.write("age", [&](db::Connection& db) {
      db.run("UPDATE pages SET updated_at = updated_at - ?1 WHERE path GLOB 'notes/*'", days * day);
    });
  };
  pass_days(40);
  const LintReport found = run();
  // There are 60 stale pages and one shared title. The stale ones are cut to 50 and the duplicate
  // keeps its place after them, which makes 51, and the line that counts the 10 left out is the
  // 52nd.
  ASSERT_EQ(found.findings.size(), 52u);
  EXPECT_EQ(found.findings[50].pages.size(), 50u) << "they share a title";
  EXPECT_EQ(found.findings.back().message, "10 more findings of the kind `stale` are not listed");
  const Uuid version = report()->id;
  // The pages are now 41 days old instead of 40, which changes the messages of the findings, but
  // must not change the stored page.
  pass_days(1);
  run();
  EXPECT_EQ(report()->id, version);
}

TEST_F(LintTest, WhatAClientSawInItsCheckoutHoldsOn) {
  const std::string commit(40, 'a');
  write("notes/a.md", "A", {{"source_files", json::Array{{{"path", "a.c"}, {"commit", commit}}}}});
  const auto look = [&](std::optional<std::vector<SourceDrift>> drift) {
    return told(lint(memory.wiki, config, {.project = project, .drift = std::move(drift)}));
  };
  EXPECT_THAT(look({{{"notes/a.md", "a.c", commit, Drift::modified}}}),
              ElementsAre("code_stale: notes/a.md"));
  // Here `{}` is an empty optional: no client looked, so what the page kept still holds. The empty
  // vector below says that a client looked and found nothing, which clears it for later runs too.
  EXPECT_THAT(look({}), ElementsAre("code_stale: notes/a.md"));
  EXPECT_THAT(look(std::vector<SourceDrift>()), IsEmpty());
  EXPECT_THAT(look({}), IsEmpty());
}

TEST_F(LintTest, TellsNobodyWhatOthersKeepToThemselves) {
  const sessions::Session session{
      .id = Uuid::generate(), .scope = project, .agent = AgentKind::codex, .owner = "user:anna"};
  memory.store.write("begin", [&](db::Connection& db) { sessions::begin(db, session); });
  // All three pages share a title, so they would be told as duplicates if personal pages counted.
  for (const std::string path : {"_slots/u-anna/focus.md", "_slots/u-bob/focus.md"})
    write(path, "My secret plan");
  age(write("sessions/" + session.id.text() + ".md", "My secret plan", {}, Tier::episodic), 90);
  EXPECT_THAT(run().findings, IsEmpty());
  // Looks 40 days ahead, so that the slots are old enough to be told of if they were not personal.
  const CuratorReport curated = memory.store.read([&](db::Connection& db) {
    return curate(db, projects::require(db, project), 0, now_micros() + 40 * day);
  });
  EXPECT_THAT(curated.findings, IsEmpty());
}

TEST_F(LintTest, BelievesAModelOnlyWhatItCanKnow) {
  write("notes/a.md", "Port 80");
  write("notes/b.md", "Port 81");
  write("notes/c.md", "Mended meanwhile");
  const auto finding = [](std::string_view message, json::Array pages) {
    return json::Value{
        {"kind", "contradiction"}, {"message", message}, {"pages", std::move(pages)}};
  };
  // Only the first can be believed: its line breaks become spaces and the backticks around a path
  // are dropped. The others name a page that does not exist, no page at all, or one that changes
  // while the model is at work.
  json::Array answer = {finding("Ports\n\n## differ", {"notes/a.md", "`notes/b.md`"}),
                        finding("Made up", {"notes/a.md", "notes/ghost.md"}),
                        finding("Of nothing", {}), finding("Mended", {"notes/a.md", "notes/c.md"})};
  // A thousand copies of one finding must come out as a single one.
  for (int i = 0; i < 1000; ++i) answer.push_back(answer.front());
  // The first run gets the answer, the second the error.
  llm::TestModel model(
      {json::Value{{"findings", answer}}, LlmError(LlmError::Kind::truncated_response, "cut off")});
  model.meanwhile = [&] { write("notes/c.md", "Mended"); };
  const LintReport found = run(&model);
  ASSERT_THAT(told(found), ElementsAre("contradiction: notes/a.md notes/b.md"));
  EXPECT_EQ(found.findings.front().message, "Ports ## differ");

  // A model that fails says so to whoever asked, and takes nothing from those who read the page.
  model.meanwhile = {};
  // The earlier contradiction is read back from the report page; the failure is added as a finding
  // without pages.
  EXPECT_THAT(told(run(&model)), ElementsAre("contradiction: notes/a.md notes/b.md", "other: "));
  EXPECT_THAT(report()->body,
              testing::AllOf(HasSubstr("Ports"), testing::Not(HasSubstr("cut off"))));
  // A new version of one of its pages ends the kept contradiction.
  write("notes/b.md", "Port 80, too");
  EXPECT_THAT(told(run(&model)), ElementsAre("other: "));
}

TEST_F(LintTest, ComparesPagesThatAreAboutTheSame) {
  const VectorSpace space{"local", "test", 2};
  // The vectors have length one, so the cosines are 0.60 for a and b, about 0.71 for b and c, and
  // 0.99 for a and c. The last pair is too close to be a mere candidate and is not expected.
  const std::pair<std::string, std::vector<float>> pages[] = {
      {"notes/a.md", {1, 0}}, {"notes/b.md", {0.6f, 0.8f}}, {"notes/c.md", {0.99f, 0.141f}}};
  for (const auto& [path, vector] : pages) {
    const Uuid page = write(path, path);
    memory.store.write("embed",
                       [&](db::Connection& db) { PageVectors(space).store(db, page, vector); });
  }
  const LintReport found = lint(memory.wiki, config, {.project = project, .space = space});
  EXPECT_THAT(told(found), UnorderedElementsAre("similarity_candidate: notes/a.md notes/b.md",
                                                "similarity_candidate: notes/b.md notes/c.md"));
  EXPECT_THAT(found.findings.front().message, HasSubstr("(cosine 0.60)"));
}

TEST_F(LintTest, TheCuratorTellsWhatHasFaded) {
  // One day apart, the two pages lie on either side of the threshold for cold ones. Neither was
  // ever read, so age alone decides.
  age(write("notes/cold.md", "Cold", {}, Tier::episodic), 81);
  age(write("notes/cool.md", "Cool", {}, Tier::episodic), 80);
  age(write("_slots/current-focus.md", "Focus"), 8);
  // As old as the slot above, but not expected in the report.
  age(write("_slots/stack.md", "Stack"), 8);
  const CuratorReport report = memory.store.read([&](db::Connection& db) {
    return curate(db, projects::require(db, project), config.decay.breadth_weight);
  });
  std::vector<std::string> messages;
  for (const CuratorFinding& finding : report.findings) messages.push_back(finding.message);
  EXPECT_THAT(messages,
              ElementsAre("Episodic page notes/cold.md is cold (score 0.198, age 81 days)",
                          "Slot _slots/current-focus.md has not changed for 8 days (threshold 7)"));
  EXPECT_EQ(report.summary, "2 conservative curator finding(s).");
}

}  // namespace
}  // namespace orvane::knowledge

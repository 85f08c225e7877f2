/*
 * Runs Dreamer on a test wiki with a model whose answers are fixed, then checks the stored pages
 * and how often the model was asked. The fixture's write() makes pages that differ in little but
 * path and text: each is aged and gets the same vector, so a test decides by one further property
 * whether they merge. The count of requests matters as much as the pages, since it shows whether a
 * page was ruled out before or after a model was paid for.
 */
#include "knowledge/upkeep/dream.h"

#include <gmock/gmock.h>

#include "llm/test_model.h"
#include "store/sessions/sessions.h"
#include "wiki/test_wiki.h"

namespace orvane::knowledge {
namespace {

using testing::HasSubstr;

// Keeps the detail `E0308` from the sources; the answer in the last test that drops it is refused.
const json::Value merged = {{"title", "Login fails"},
                            {"body_markdown", "The login fails with E0308 behind a proxy."}};

struct DreamTest : testing::Test {
  TestWiki memory;
  Config config;
  llm::ProviderHealth health;
  Meaning meaning{memory.store, std::nullopt, health, {}};
  const VectorSpace space{"local", "test", 2};
  llm::TestModel model{{merged}};

  // Cold, and about the same as all others.
  Uuid write(std::string path, std::string body, json::Object frontmatter = {},
             TrustClass trust = TrustClass::model_generated) {
    const Uuid page = memory.wiki.write({.scope = memory.project,
                                         .path = std::move(path),
                                         .body = std::move(body),
                                         .frontmatter = std::move(frontmatter),
                                         .tier = Tier::episodic,
                                         .trust = trust},
                                        {});
    memory.store.write("cool", [&](db::Connection& db) {
      // Has to follow the write, which would otherwise leave the page fresh. Zero is the epoch, so
      // the page counts as old.
      db.run("UPDATE pages SET updated_at = 0 WHERE id = ?1", page);
      // Two numbers, as `space` has two dimensions. Identical vectors have a cosine similarity of
      // 1.
      PageVectors(space).store(db, page, std::vector<float>{1, 0});
    });
    return page;
  }
  // Makes a new Dreamer for each call, so nothing held in one carries over to the next. The model
  // is shared, and its requests add up over calls.
  DreamReport dream() {
    Dreamer dreamer(memory.wiki, memory.admission, config, model, meaning);
    const auto project = memory.store.read(
        [&](db::Connection& db) { return projects::require(db, memory.project); });
    return dreamer.dream(project, space, {});
  }
};

TEST_F(DreamTest, PagesThatSayTheSameBecomeOne) {
  write("notes/a.md", "The login fails.", {}, TrustClass::tool_result);
  write("notes/b.md", "The login fails with E0308.", {{"summary", "Old"}},
        TrustClass::operator_authored);
  EXPECT_EQ(dream().merged, 1u);
  // Both are worth the same, so it may be either.
  const auto a = memory.stored("notes/a.md"), b = memory.stored("notes/b.md");
  // The model's title marks the page that took the merged text.
  const pages::Page& survivor = a->title == "Login fails" ? *a : *b;
  const pages::Page& other = &survivor == &*a ? *b : *a;
  EXPECT_THAT(survivor.body,
              testing::StartsWith("The login fails with E0308 behind a proxy.\n\n_Merged 1 "));
  // The sources were tool_result and operator_authored. Text that came partly from a tool must not
  // pass for the operator's, whichever page survives.
  EXPECT_EQ(survivor.trust, TrustClass::tool_result);
  EXPECT_EQ(survivor.tier, Tier::episodic);
  EXPECT_THAT(other.body, HasSubstr("This page was merged into [[notes/"));
  // The page that was merged away must not be matched with the survivor again, and no second
  // request may be made.
  EXPECT_EQ(dream().merged, 0u);
  EXPECT_EQ(model.requests().size(), 1u);
}

TEST_F(DreamTest, AModelIsShownOnlyAFewPagesAtOnce) {
  for (int i = 0; i < 30; ++i) write(fmt::format("notes/{}.md", i), "The login fails.");
  // Nine fits one cluster of ten: ten pages go in and one survives. The other twenty wait.
  EXPECT_EQ(dream().superseded, 9u);
}

TEST_F(DreamTest, SomePagesStayByThemselves) {
  const std::string anna = Uuid::generate().text(), bob = Uuid::generate().text();
  memory.store.write("begin", [&](db::Connection& db) {
    // Different owners keep the two session pages apart from each other and from the shared note.
    for (const auto& [id, owner] : {std::pair(anna, "user:anna"), std::pair(bob, "user:bob")})
      sessions::begin(db, {.id = *Uuid::parse(id),
                           .scope = memory.project,
                           .agent = AgentKind::codex,
                           .owner = owner});
  });
  write("sessions/" + anna + ".md", "The login fails.");
  write("sessions/" + bob + ".md", "The login fails.");
  write("notes/a.md", "The login fails.");
  write("notes/expires.md", "The login fails.", {{"expires_at", "2999-01-01"}});
  EXPECT_EQ(dream().merged, 0u);
  // Its vector equals that of the others, so length alone has to keep it out.
  write("notes/long.md", std::string(6001, 'x'));
  EXPECT_EQ(dream().merged, 0u);
  EXPECT_TRUE(model.requests().empty());
}

TEST_F(DreamTest, NothingIsLostToAModelOrBehindIt) {
  const std::string text = "The login fails with E0308 behind a proxy, and nobody knows why.";
  write("notes/a.md", text);
  write("notes/b.md", text);
  // Changes a source while the model is busy, so the answer rests on text that is no longer there.
  // The merge has to be dropped whole, leaving both pages as they are.
  model.meanwhile = [&] { memory.write("notes/b.md", "Mended."); };
  EXPECT_EQ(dream().merged, 0u);
  EXPECT_EQ(memory.stored("notes/a.md")->body, text);
  EXPECT_EQ(memory.stored("notes/b.md")->body, "Mended.");

  // Gives notes/a.md a partner with the same text again, now that notes/b.md says something else.
  write("notes/c.md", text);
  const llm::TestModel::Answer useless[] = {
      json::Value{{"title", "Login"}, {"body_markdown", "Merged."}},
      LlmError(LlmError::Kind::http, "timed out",
               {.failure_class = FailureClass::transient, .is_sent = true, .is_late = true})};
  for (const auto& answer : useless) {
    llm::TestModel poor({answer});
    // Lives through both nights, unlike the one in dream(), because what it has given up on is
    // kept in the object.
    Dreamer dreamer(memory.wiki, memory.admission, config, poor, meaning);
    const auto project = memory.store.read(
        [&](db::Connection& db) { return projects::require(db, memory.project); });
    for (int night = 0; night < 2; ++night) EXPECT_EQ(dreamer.dream(project, space, {}).merged, 0u);
    EXPECT_EQ(memory.stored("notes/c.md")->body, text);
    EXPECT_EQ(poor.requests().size(), 1u) << "it would be paid for each night";
  }
}

}  // namespace
}  // namespace orvane::knowledge

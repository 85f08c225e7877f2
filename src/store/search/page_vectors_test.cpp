/*
 * Checks how a search weighs meaning against words, and that vectors follow their pages through
 * new versions, deletion and reuse of rows. Vectors of three numbers stand for meanings, so each
 * cosine can be worked out by hand. The fixture writes pages, gives them vectors in the database
 * and in memory, and searches with `page_search::in_projects`.
 */
#include "store/search/page_vectors.h"

#include <algorithm>
#include <fmt/format.h>
#include <gmock/gmock.h>

#include "store/pages/test_pages.h"
#include "store/search/page_search.h"

namespace orvane {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct PageVectorsTest : PagesTest {
  const Reader reader{.viewer = {.is_unrestricted = true}, .own_slots = "_slots/"};
  const VectorSpace space{"local", "test", 3};
  std::shared_ptr<PageVectors> vectors = std::make_shared<PageVectors>(space);

  // Goes through the first 100 pages without a vector, because `hold` needs the row and the former
  // row, which the id does not tell. A page that has a vector already is not among them, and
  // nothing happens.
  void embed(const Uuid& id, const std::vector<float>& vector) {
    for (const PageVectors::Page& page : vectors->pages(db, {}, 100)) {
      if (page.id != id) continue;
      vectors->store(db, page.id, vector);
      vectors->hold(page, vector);
    }
  }
  std::vector<std::string> found(std::string text, std::vector<float> meaning) {
    const PageQuery query{
        .text = std::move(text), .meaning = std::move(meaning), .vectors = vectors};
    std::vector<std::string> paths;
    for (const PageHit& hit : page_search::in_projects(db, {scope}, query, reader, Config()).hits)
      paths.push_back(hit.path);
    return paths;
  }
};

TEST_F(PageVectorsTest, MeaningFindsWhatWordsDoNotAndDrownsNoAnswer) {
  embed(write(page("notes/sign-in.md", "tokens of the identity provider")), {1, 0, 0});
  embed(write(page("notes/people.md", "people who bake bread")), {0, 1, 0});
  embed(write(page("notes/cake.md", "flour and sugar")), {0, 0.8f, 0.6f});

  // The question comes to 0.9 with the first page, 0.3 with the second and 0.42 with the third.
  EXPECT_EQ(found("how do users log in", {0.9f, 0.3f, 0.3f}).front(), "notes/sign-in.md");
  // One word of many is no answer; all of them are.
  EXPECT_EQ(found("where do people authenticate themselves", {0.9f, 0.3f, 0.3f}).front(),
            "notes/sign-in.md");
  // The same meaning as before, but now the page at 0.3 has all three words and goes before the
  // one at 0.9.
  EXPECT_EQ(found("people bake bread", {0.9f, 0.3f, 0.3f}).front(), "notes/people.md");
  // The nearest page may still be far away.
  EXPECT_THAT(found("weather", {0.05f, -0.7f, -0.7f}), IsEmpty());
  // The three pages come to 0.05, -0.7 and -0.98, so even the nearest has hardly anything in
  // common with the question.
  EXPECT_THAT(found("people move furniture", {0.05f, -0.7f, -0.7f}), IsEmpty()) << "a word that they share is no answer";
}

TEST_F(PageVectorsTest, ThePageThatHasToBeTheNearestIsNoAnswer) {
  // From {1, 0, 0} to {1, 0.22, 0}: twelve pages that mean nearly the same.
  for (int i = 0; i < 12; ++i)
    embed(write(page(fmt::format("notes/{}.md", i), "bread")), {1, 0.02f * static_cast<float>(i), 0});
  embed(write(page("notes/sign-in.md", "tokens")), {0.5f, 0, 0.8f});
  // All twelve come to 0.6 and the other page to -0.34, so none of the twelve stands out, however
  // high that is.
  EXPECT_THAT(found("weather", {0.6f, 0, -0.8f}), IsEmpty()) << "all are near";
  // Now the other page has 0.94 against 0.6 for the twelve.
  EXPECT_EQ(found("how do users log in", {0.6f, 0, 0.8f}).front(), "notes/sign-in.md");
}

TEST_F(PageVectorsTest, ATermMayBeSaidOtherwiseInOnePage) {
  for (int i = 0; i < 12; ++i) embed(write(page(fmt::format("notes/{}.md", i), "bread")), {1, 0.01f * static_cast<float>(i), 0});
  embed(write(page("notes/mail.md", "mailing list")), {0.9f, 0, 0.4f});
  // The mail page comes to about 0.64, the others to between 0.55 and 0.47: it leads, but not by
  // much.
  const std::vector<float> near_mail{0.55f, -0.75f, 0.37f};
  for (const char* question : {"newsletter", "who writes the newsletter in spring"}) {
    const auto guesses = found(question, near_mail);
    // Only three of the thirteen pages are given. The assertion also keeps the next line from
    // reading an empty list.
    ASSERT_EQ(guesses.size(), 3u) << question;
    EXPECT_EQ(guesses[0], "notes/mail.md") << question;
  }
}

TEST_F(PageVectorsTest, APageWithoutAVectorYetIsNotDrownedByTheNearest) {
  embed(write(page("notes/database.md", "which version we have")), {1, 0, 0});
  // Not embedded, so only its words can lead to it: it has "tea", but not "temperature".
  write(page("notes/tea.md", "green tea at 80 degrees"));
  const PageQuery query{.text = "tea temperature", .meaning = {0.3f, 0.9f, 0}, .vectors = vectors};
  const auto hits = page_search::in_projects(db, {scope}, query, reader, Config()).hits;
  const auto tea = std::ranges::find(hits, "notes/tea.md", &PageHit::path);
  ASSERT_NE(tea, hits.end());
  EXPECT_LT(tea->rank, 0.2 * hits.front().rank) << "agents are told of no page that fits less";
}

TEST_F(PageVectorsTest, OnlyLatestVersionsAreComparedAndKept) {
  const Uuid first = write(page("notes/a.md", "one"));
  embed(first, {1, 0, 0});
  embed(write(page("notes/b.md", "two")), {0, 1, 0});
  const Uuid second = write(page("notes/a.md", "three"));
  // The vector of the first version is still held, since only `hold` of the second drops it, and
  // with 0.9 against 0.2 it would be the nearest. It must not be shown, because its page is no
  // longer the latest.
  EXPECT_THAT(found("unknown", {0.9f, 0.2f, 0}), ElementsAre("notes/b.md"));

  embed(second, {0, 0, 1});
  EXPECT_THAT(vectors->pages(db, {}, 100), IsEmpty());
  // One for b.md and one for the second version of a.md: `store` deleted that of the first.
  EXPECT_EQ(count("page_embeddings"), 2);
  EXPECT_EQ(found("unknown", {0, 0, 1}).front(), "notes/a.md");

  // The next start finds the same, and another model has everything before it.
  vectors = std::make_shared<PageVectors>(space);
  vectors->load(db);
  EXPECT_EQ(found("unknown", {0, 0, 1}).front(), "notes/a.md");
  const PageVectors other({"local", "other", 3});
  EXPECT_EQ(other.count(db, {}), 2u);
}

TEST_F(PageVectorsTest, APageThatTakesTheRowOfADeletedOneIsNotPassedOver) {
  const Uuid old = write(page("notes/a.md", "one"));
  embed(old, {1, 0, 0});
  // The page has its vector by now, so it is selected only with `with_vector`.
  const PageVectors::Selection seen{
      .after_row = vectors->pages(db, {.with_vector = true}, 1)[0].row, .after_page = old};
  EXPECT_TRUE(vectors->is_valid(db, seen));
  // In an empty table SQLite begins again with the first row, so b.md gets the row of the old page
  // under another id.
  db.run("DELETE FROM pages");
  write(page("notes/b.md", "two"));
  EXPECT_FALSE(vectors->is_valid(db, seen));

  // Until then the old vector is held under a row that now belongs to b.md, and would be taken for
  // its meaning.
  vectors->load(db);
  EXPECT_THAT(found("unknown", {1, 0, 0}), IsEmpty());
}

}  // namespace
}  // namespace orvane

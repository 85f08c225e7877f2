/*
 * Checks relate and Statement::of with whole sentences in English, German and Portuguese. Each row
 * starts from plain text, so a failure may come from the cutting into clauses, the word lists, the
 * stems or the comparison.
 */
#include "core/statement.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

// "Use pnpm instead of npm" leaves only pnpm to be taken back, as npm is an aside; "Use yarn, no
// longer pnpm" has a negated claim about pnpm, so the two are opposite. "Never use npm, always use
// pnpm" holds two orders, of which "Use npm" turns only one round, so that is none.
TEST(Statement, IsTakenBackByWhatIsAboutAllOfIt) {
  using enum Agreement;
  const struct {
    // The order counts, as relate asks whether later takes back first: "Never use npm, always use
    // pnpm" and then "Use npm" is none, but the other way round it would be opposite.
    const char *first, *later;
    Agreement agreement;
  } cases[] = {
      {"Always use pnpm", "Never use pnpm", opposite},
      {"Sempre use pnpm", "Nunca use pnpm", opposite},
      {"Always add emojis to commit messages", "Stop adding emojis to commit messages", opposite},
      {"Always add emojis to commit messages", "No emojis in commit messages any more", opposite},
      {"Always add emojis to commit messages", "Write commit messages without emojis", opposite},
      {"Sempre documente as funções", "Nunca documente a função", opposite},
      {"Use pnpm instead of npm", "Use yarn, no longer pnpm", opposite},
      {"npm is slow, always use pnpm", "Never use pnpm", opposite},
      {"Always add a changelog entry", "You can skip the changelog entry from now on", opposite},
      {"Always run the linter", "Forget about running the linter", opposite},
      {"Never use mocks", "Mocks are fine again, use them", opposite},
      {"Ask before deleting files", "You can delete files without asking now", opposite},
      {"Push to main", "I don't want you to push to main any more", opposite},
      {"Schreib Tests für Handler", "Schreib niemals Tests für Handler", opposite},
      {"Use pnpm", "Never use npm here, always use pnpm", same},
      {"Never use npm", "Use pnpm instead of npm", same},
      {"Run the tests", "Don't forget to run the tests", same},
      {"Squash", "Never push, and always squash", same},
      {"Always use pnpm", "Please always use pnpm!", same},
      {"Never use tabs", "Don't use tabs", same},
      {"Use pnpm", "Use yarn", alternative},
      {"Always write docs in German", "Write docs in English", alternative},
      {"Always use Postgres as the database", "Always use sqlite as the database", alternative},
      {"Sempre escreva os docs em inglês", "Escreva os docs em alemão", alternative},
      {"Use React for the frontend", "From now on use Svelte for the frontend", alternative},
      // What is about more is an exception, or another matter.
      {"Use React for the frontend", "Use eslint for the frontend", none},
      {"Never use git push --force", "Use git bisect instead of guessing", none},
      {"Never use git push --force", "Always use git", none},
      {"Always use pnpm", "Never use pnpm in the legacy folder", none},
      {"Always run the tests before you push", "Never push", none},
      {"Never use npm, always use pnpm", "Use npm", none},
      {"Nunca coloque segredos no git", "Jamais coloque segredos no git", same},
      {"Use pnpm for installs", "Use yarn for scripts", none},
      {"Use pnpm", "Never use yarn", none},
      {"Always", "Never", none},
  };
  // A failed row doesn't stop the others, so both sentences are printed to tell which one it was.
  for (const auto& [first, later, agreement] : cases) EXPECT_EQ(relate(first, later), agreement) << first << " | " << later;
}

// Has at least one sentence for each value of Reach, including usual, where nothing is said of it.
TEST(Statement, ReachesAsFarAsItSays) {
  using enum Statement::Reach;
  // The first pair fixes the type of the list; the bare braces behind it could not.
  for (const auto& [text, reach] : {std::pair{"In all my projects use tabs", everywhere}, {"Use tabs", usual}, {"Use tabs here", here},
                                    {"Don't use tabs today", once}, {"Não use tabs hoje", once}})
    EXPECT_EQ(Statement::of(text).reach, reach) << text;
}

}  // namespace
}  // namespace orvane

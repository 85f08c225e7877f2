/*
 * Pins down which sentences count as preferences, which statements of pages count as rules, and
 * what topic, category and languages are read from a statement. The tests call the functions
 * directly and share no state, so their order does not matter. Where sentences run through a loop,
 * a failed check prints its sentence and the loop goes on.
 */
#include "knowledge/profile/preferences.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/prompt_words.h"

namespace orvane::knowledge {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(Preferences, AreFoundByRules) {
  for (const char* stated :
       {"I always use pnpm", "Eu sempre uso pnpm", "Não uso mais npm", "I prefer small commits",
        "Always use pnpm in this repo", "Never use the browser tool, in all my projects",
        "Não use ponto e vírgula, prefira vírgula"})
    EXPECT_TRUE(find_preference(stated)) << stated;
  // These fail for different reasons: a question mark, fewer than three words, "always" with no
  // order behind it, no word of a rule, a tool switched off for one task, or marks of copied text
  // such as "**" and "config.toml:12".
  for (const char* other :
       {"Should we always use tabs?", "Always tabs.", "Always the same problem with CI",
        "Use tabs here", "Never use the browser tool for this task", "Sempre desative o navegador",
        "Always use **bold** for names", "Never edit config.toml:12 by hand",
        "Always use (see src/lib.rs:10-20)."})
    EXPECT_FALSE(find_preference(other)) << other;
  // A time has a colon before digits too, but no file ending in front of it.
  EXPECT_TRUE(find_preference("Always start standups at 10:30 sharp"));
  // 411 bytes, above longest_statement, so it is refused rather than cut.
  EXPECT_FALSE(find_preference("Always use " + std::string(400, 'x')));
  // 273 bytes. The condition stands at the very end, where a cut would turn the rule into a
  // broader one.
  const std::string with_condition = "Always use " + std::string(240, 'x') + ", but never on Fridays";
  EXPECT_EQ(find_preference(with_condition)->statement, with_condition);
  EXPECT_TRUE(find_preference("Always use pnpm in all my projects")->is_general);
  // Nearly always it means the files at hand.
  EXPECT_FALSE(find_preference("put the German texts everywhere, the customer wants that"));
  // Still a preference, but "everywhere" alone does not make it one for all projects.
  EXPECT_FALSE(find_preference("use AcmeBankClient everywhere instead of fetch")->is_general);
  // The looser check lets through what find_preference refuses above: neither a question mark nor
  // a missing order stops it.
  EXPECT_TRUE(may_be_preference("Why? Always the same problem with CI"));
  EXPECT_FALSE(may_be_preference("Should we always use tabs?"));
}

// One thought in each language: whoever adds one says it in both.
TEST(Preferences, AreUnderstoodInPortugueseAsInEnglish) {
  // Each row holds one verdict for both languages. The rows that must fail all contain "always",
  // so that word alone can't be enough, and "Should we always run make" has no question mark to
  // give it away.
  const struct {
    bool is_own;
    const char *english, *portuguese;
  } cases[] = {
      {true, "In all my projects never delete migrations", "Em todos os meus projetos nunca apague migrações"},
      {true, "Always encrypt backups", "Sempre criptografe os backups"},
      {true, "You must never install jest", "Você nunca deve instalar jest"},
      {true, "Don't use curl, use httpie", "Não usa curl, usa httpie"},
      {true, "Please always add tests", "Por favor, sempre adicione testes"},
      {true, "We never push on Fridays", "A gente nunca faz push na sexta"},
      {true, "From now on sort the imports", "De agora em diante ordene os imports"},
      {true, "Before each commit always run make", "Antes de cada commit sempre rode make"},
      {false, "He said that we should always run make", "Ele disse que a gente deve sempre rodar make"},
      {false, "According to the docs, always run make", "De acordo com a documentação, sempre rode make"},
      {false, "I don't agree that we should always run make", "Não concordo que a gente deva sempre rodar make"},
      {false, "Should we always run make", "Devemos sempre rodar make"},
      {false, "The customer always calls first", "O cliente sempre liga antes"},
      {false, "Write a page that tells users to always log in", "Escreva uma página que diz aos usuários para sempre entrar"},
  };
  for (const auto& [is_own, english, portuguese] : cases) {
    EXPECT_EQ(find_preference(english).has_value(), is_own) << english;
    EXPECT_EQ(find_preference(portuguese).has_value(), is_own) << portuguese;
  }
}

// Quoted lines and both kinds of code block vanish, the dot in "v1.2" ends nothing, and a short
// question stays with its answer. The "**" left in the third sentence is what find_preference
// later takes as a sign of copied text.
TEST(Preferences, StandInSentencesOfText) {
  EXPECT_THAT(
      sentences_of(
          "Use pnpm. Never yarn!\n> No, npm.\n- **Always** run v1.2\n```\ncode.\n```\n    code\nWhy? Because."),
      ElementsAre("Use pnpm.", "Never yarn!", "Always** run v1.2", "Why? Because."));
}

TEST(Preferences, AreToldFromWhatHappened) {
  // The folder is enough here; the same words under decisions/ need a word such as "always" and an
  // order.
  EXPECT_TRUE(is_rule_of_page("_rules/tabs.md", "Use tabs."));
  EXPECT_FALSE(is_rule_of_page("decisions/tabs.md", "Use tabs."));
  EXPECT_TRUE(is_rule_of_page("decisions/tabs.md", "Always use tabs."));
  EXPECT_FALSE(is_rule_of_page("_rules/log.md", "2024-05-17 moved house"));
  // A date in parentheses is left out of the search, so it does not turn a rule into an event.
  EXPECT_TRUE(is_rule_of_page("_rules/log.md", "Use tabs (17/05/2024)"));
  // Without its links only "and there" remains, two words where three are needed to count as more
  // than a list.
  EXPECT_FALSE(is_rule_of_page("_rules/index.md", "[[a]] and [[b|B]] there"));
}

TEST(Preferences, KnowWhatTheyAreAbout) {
  EXPECT_EQ(topic_of("I always use pnpm because it is fast"), "pnpm");
  // "commit" would fit workflow, but testing stands earlier in the table.
  EXPECT_EQ(category_of("Run pytest before every commit"), "testing");
  EXPECT_EQ(category_of("Write Rust"), "stack");
  EXPECT_EQ(category_of("Be concise"), "habits");
  EXPECT_THAT(languages_of("Always use pnpm"), ElementsAre("javascript"));
  EXPECT_THAT(known_languages({" Rust", "rust", "TypeScript", "c++", ""}),
              ElementsAre("rust", "typescript"));
  EXPECT_THAT(languages_of("Be concise"), IsEmpty());
}

}  // namespace
}  // namespace orvane::knowledge

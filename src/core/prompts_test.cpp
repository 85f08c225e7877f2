/*
 * Goes through the functions of core/prompts.h with tables of short texts. Many texts that pass
 * have a neighbour that fails by a letter, a blank or a word, so that a looser comparison shows up
 * at once. Each check prints the text it was made with, since the loops would otherwise not tell
 * which one failed.
 */
#include "core/prompts.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

// The predicates share one signature, so pointers to them fit into one table.
struct Case {
  bool (*test)(std::string_view);
  const char* text;
  bool expected;
};

TEST(PromptsTest, OthersWordsAreToldFromTheUsers) {
  const Case cases[] = {
      {is_injected_prompt, "  Another Claude session sent a message. Hi", true},
      {is_injected_prompt, "Another Claude session sent a message", false},
      {is_injected_prompt, "<agent-message from=x>", true},
      {is_injected_prompt, "<agent-messages>", false},
      {is_injected_prompt, "<agent-message", false},
      {is_injected_prompt, "Delegated task abc123 reached a terminal state", true},
      {is_injected_prompt, "Delegated task abc123 is done", false},
      {is_codex_internal_prompt,
       "\u200B # Overview\n\nGenerate 0 to 3 hyperpersonalized suggestions for what this user can "
       "do with Codex in this local project:",
       true},
      {is_codex_internal_prompt, "# Overview\nof my day", false},
      {is_agents_md_preamble, "# AGENTS.md instructions for /repo", true},
      {is_agents_md_preamble, "# AGENTS.md instructions", true},
      {is_agents_md_preamble, "# AGENTS.md instructionsX", false},
      {starts_with_markup_tag, " </local-command-stdout> x", true},
      {starts_with_markup_tag, "<a b>", false},
      {starts_with_markup_tag, "<>", false},
      {is_noise_prompt, " \n", true},
      {is_noise_prompt, "❯ ls", true},
      {is_noise_prompt, "<system-reminder>", true},
      {is_noise_prompt, "look at <main> first", false},
      {is_codex_memories_directory, "C:\\me\\.CODEX\\Memories\\", true},
      {is_codex_memories_directory, "/me/x.codex/memories", false},
  };
  for (const Case& c : cases) EXPECT_EQ(c.test(c.text), c.expected) << c.text;
}

TEST(PromptsTest, ThanksSayNothingOfWhatToDo) {
  // An empty prompt and one of marks alone ask for nothing new, so they count too.
  for (const char* text : {"", " . . ", "OK", "ok, thanks!", "Thank you thank you", "好的，谢谢",
                           "好的谢谢", "شكرا، تمام"})
    EXPECT_TRUE(refers_to_earlier_prompt(text)) << text;
  for (const char* text : {"ok, fix it", "oksure"})
    EXPECT_FALSE(refers_to_earlier_prompt(text)) << text;
}

TEST(PromptsTest, WhoeverOnlyGoesOnMeansWhatWasSaidBefore) {
  // Phrases may follow each other: "Hi! Where did we leave off?" is made of "hi", "where did we
  // leave off" and "?", with separators between them.
  for (const char* text :
       {"continue", "ok, go on please!", "Continue from where we left off.", "请继续",
        "続けてください", "mach weiter", "thanks", "Hi! Where did we leave off?",
        "What should I do next?", "/clear", "Oi, obrigado!"})
    EXPECT_TRUE(refers_to_earlier_prompt(text)) << text;
  // next.js gets past "next" and the dot and fails at "js"; /clearance has a letter right behind
  // /clear, so that command does not count at all.
  for (const char* text : {"continue with the tests", "go on, but without the cache", "next.js",
                           "weiterleiten", "what is next.js?", "/clearance", "/review"})
    EXPECT_FALSE(refers_to_earlier_prompt(text)) << text;
}

TEST(PromptsTest, ARecapIsAskedForAtTheStartOfAPrompt) {
  for (const char* text : {"reload context", " Reload Context, then go on", "RELOAD CONTEXT\nnow"})
    EXPECT_TRUE(asks_for_recap(text)) << text;
  // The phrase fails with a letter or _ right behind it, with two blanks in it, cut short, or
  // anywhere but at the start.
  for (const char* text : {"reload contexts", "reload context_2", "reload  context",
                           "please reload context", "reload contexté", "reload"})
    EXPECT_FALSE(asks_for_recap(text)) << text;
}

TEST(PromptsTest, APartOfAMessageMayHaveAText) {
  // nullptr stands for no text at all. Blanks around a text are kept, while those around a type,
  // and its case, do not matter.
  const std::pair<const char*, const char*> cases[] = {
      {R"(" a ")", " a "},
      {R"({"content":1,"input_text":"b"})", "b"},
      {R"({"type":" INPUT_IMAGE","text":"c"})", nullptr},
      {R"(["d"])", nullptr},
  };
  for (const auto& [part, text] : cases) {
    // Kept in a variable because the result is only a view and is compared after the call.
    const json::Value value = json::parse(part);
    EXPECT_EQ(message_part_text(value), text ? std::optional<std::string_view>(text) : std::nullopt)
        << part;
  }
}

}  // namespace
}  // namespace orvane

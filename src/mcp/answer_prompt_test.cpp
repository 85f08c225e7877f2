/*
 * Checks which snippets get into the prompt, in which order and how much of them, and which
 * citations pass. No model is asked. Tests of a narrow window first build a prompt with a wide one
 * and derive the narrow one from its estimate, adding the 2000 output tokens of the minimal tier.
 * So they need not know how large the schema and the fixed part are.
 */
#include "mcp/answer_prompt.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

namespace orvane::mcp {
namespace {

using testing::HasSubstr;
using testing::Not;

const Scope project{Uuid::generate(), Uuid::generate()};

// The path serves as both titles too, and each call makes a new id: two snippets of one path are
// two pages.
Snippet snippet(std::string path, std::string text, Micros time = 0) {
  const Uuid id = Uuid::generate();
  return {id, path, path, std::move(text), false, AnswerEvidence{project, path, time, {}}};
}

TEST(AnswerPromptTest, WithoutAKnownWindowEverythingIsShown) {
  const auto prompt = answer_prompt("why?", {snippet("a.md", "one"), snippet("a.md", "two")},
                                    ReasoningTier::low, std::nullopt);
  EXPECT_EQ(prompt.request->messages.front().text,
            "## Question\n\nwhy?\n\n## Memory page snippets\n\n"
            "1. path: `a.md`\n   title: a.md\n   snippet: one\n\n"
            "2. path: `a.md`\n   title: a.md\n   snippet: two\n\n");
  EXPECT_EQ(prompt.request->max_tokens, 3000u);
  EXPECT_FALSE(prompt.context);
  EXPECT_FALSE(prompt.checked({"x", {"a.md"}})) << "which of the two?";
}

TEST(AnswerPromptTest, TheLaterStateComesFirstAndTheEarlierOneNeverAlone) {
  Snippet old = snippet("a.md", "port 80", 1), now = snippet("b.md", "port 8080", 2);
  old.evidence->title = now.evidence->title = "Port";
  const auto prompt = [&](std::uint64_t window) {
    return answer_prompt("port?", {old, now, snippet("c.md", "…")}, ReasoningTier::minimal, window);
  };
  const auto both = prompt(100'000);
  const std::string text = both.request->messages.front().text;
  // The line break matters, since "port 80" alone would also be found in "port 8080".
  EXPECT_LT(text.find("8080"), text.find("port 80\n"));
  EXPECT_EQ(both.context->admitted, 2u) << "dots alone say nothing";

  now.text = std::string(3000, 'x');
  // This window has room for just what both took before. The later text no longer fits and has no
  // sentence end to clip at, the earlier one would fit but is held back, and the dots say nothing:
  // 3 omitted.
  const auto none = prompt(2000 + both.context->estimated_input_tokens);
  EXPECT_FALSE(none.request);
  EXPECT_EQ(none.context->omitted, 3u);
}

TEST(AnswerPromptTest, ALongTextKeepsItsLastWholeSentences) {
  const auto shown = [](std::string text) {
    const Snippet full = snippet("a.md", std::move(text));
    const auto whole = answer_prompt("?", {full}, ReasoningTier::minimal, 100'000);
    // Five bytes too few for the whole text. Leaving out the first sentence frees 48 and the mark
    // costs 4, so the rest fits.
    const auto less = answer_prompt("?", {full}, ReasoningTier::minimal,
                                    2000 + whole.context->estimated_input_tokens - 5);
    if (!less.request) return std::string("nothing");
    const std::string prompt = less.request->messages.front().text;
    const std::size_t begin = prompt.find("snippet: ") + 9;
    return prompt.substr(begin, prompt.find("\n\n", begin) - begin);
  };
  const std::string first = "The first sentence is long enough to make room. ";
  EXPECT_EQ(shown(first + "It runs on port 80."), "… It runs on port 80.");
  EXPECT_EQ(shown(first + "Ask Dr. Who, e.g. on Monday."), "… Ask Dr. Who, e.g. on Monday.");
  EXPECT_EQ(shown(first + "Never restart it without"), "nothing") << "half a sentence misleads";
}

TEST(AnswerPromptTest, OnlyWhatWasShownIsCited) {
  const auto prompt =
      answer_prompt("?", {snippet("a.md", "one")}, ReasoningTier::minimal, std::nullopt);
  EXPECT_EQ(prompt.checked({"x", {"a.md", "a.md"}})->citations, std::vector<std::string>{"a.md"});
  EXPECT_FALSE(prompt.checked({"x", {"a.md", "b.md"}}));
  EXPECT_TRUE(prompt.checked({"nobody knows", {}}));
}

}  // namespace
}  // namespace orvane::mcp

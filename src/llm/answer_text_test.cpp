/*
 * Checks how reasoning and fences are cut from a model's answer and how the JSON object is then
 * found in it, with tables of inputs and expected results, and a time limit for hostile amounts of
 * brackets.
 */
#include "llm/answer_text.h"

#include <chrono>
#include <gtest/gtest.h>

#include "llm/error.h"

namespace orvane::llm {
namespace {

TEST(AnswerTextTest, LeavesOutReasoningAndFences) {
  // In the sixth case the first stray tag clears "a", and the second stays as text. In the last,
  // `</thinking>` does not close `<think>`, so the search goes on to `</think>`.
  const std::pair<const char*, const char*> cases[] = {
      {"```json\n{\"a\":1}\n```", "{\"a\":1}"},
      {"Here: ```json\n{}\n```", "Here: ```json\n{}\n```"},
      {"<Think>a {</THINK>\n{}", "{}"},
      {"so I say</think>\n{}", "{}"},
      {"{}</think>", "{}</think>"},
      {"a</think>b</think>{}", "b</think>{}"},
      {R"({"a":"<think>x</think>"})", R"({"a":"<think>x</think>"})"},
      {"<think>a {}", "<think>a {}"},
      {"<think>a<think>b</think>c</think>{}", "{}"},
      {"<think>a</thinking>b</think>{}", "{}"},
  };
  for (const auto& [text, cleaned] : cases) EXPECT_EQ(clean_answer(text), cleaned) << text;
}

TEST(AnswerTextTest, MillionsOfBracketsAreNoAnswer) {
  // Both functions stop parsing after 1000 failures.
  const std::string brackets(4'000'000, '[');
  const auto begin = std::chrono::steady_clock::now();
  EXPECT_EQ(clean_answer(brackets), brackets);
  EXPECT_EQ(find_object(brackets), std::nullopt);
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(10));  // it took minutes
}

TEST(AnswerTextTest, FindsTheObjectInAnAnswer) {
  // "null" stands for nothing found. An object without its closing brace counts as none, while a
  // closed one that does not parse is passed over if a good one follows.
  const std::pair<const char*, const char*> cases[] = {
      {R"(Sure: {"a":"}"} and {"b":1})", R"({"a":"}"})"},
      {R"({oops} {"b":1})", R"({"b":1})"},
      {"[1]", "null"},
      {R"([{"a":1}])", R"({"a":1})"},
      {R"([{"a":1},{"a":2}])", "null"},
      {R"(See [1, 2]: {"a":1})", R"({"a":1})"},
      {R"({"a":)", "null"},
  };
  for (const auto& [text, object] : cases)
    EXPECT_EQ(json::write(find_object(text).value_or(nullptr)), object) << text;
  EXPECT_THROW(find_object("{oops}"), LlmError);
}

}  // namespace
}  // namespace orvane::llm

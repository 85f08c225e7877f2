/*
 * Puts one prompt into refusals written in several ways and expects no word of it to remain, while
 * the words around it do. A second test does the same for header values.
 */
#include "llm/repeated_text.h"

#include <gtest/gtest.h>

#include "base/json.h"

namespace orvane::llm {
namespace {

TEST(RepeatedTextTest, LeavesOutTheQuestionHoweverItIsWritten) {
  // Line breaks, a tab, quotation marks and an umlaut: each is written differently once it is
  // escaped.
  const std::string prompt = "Ana is ill.\nSie k\u00fcndigt, \"bald\".\nNobody\tmay know it yet.";
  const json::Value request = {{"model", "maker/a-model-with-quite-a-long-name"},
                               {"messages", json::Array{{{"content", prompt}}}}};
  const std::string body = json::write(request);
  const std::string refusals[] = {
      prompt,
      body,
      json::write(json::Value(body)),
      R"([{'content': 'Ana is ill.\nSie kündigt, "bald".\nNobody\tmay know it yet.'}])",
      R"({"msg": "Ana is ill.\\nSie k\\u00fcndigt, \\\"bald\\\".\\nNobody\\tmay know it yet."})",
  };
  for (const std::string& refusal : refusals) {
    const std::string shown = without_question("No: " + refusal + " is refused", body);
    // Only the repeated part may go: a cut that runs too far would take these with it.
    EXPECT_TRUE(shown.starts_with("No: ")) << shown;
    EXPECT_TRUE(shown.ends_with(" is refused")) << shown;
    for (const char* word : {"Ana", "ndigt", "bald", "know", "yet"})
      EXPECT_EQ(shown.find(word), std::string::npos) << shown;
  }
  // The model's name has 29 letters and digits, enough to be cut if add_texts did not pass over
  // `model`.
  const std::string reason = "There is no maker/a-model-with-quite-a-long-name.";
  EXPECT_EQ(without_question(reason, body), reason);
}

TEST(RepeatedTextTest, LeavesOutKeysOfAnyForm) {
  http::Headers sent;
  sent.add("Authorization", "Bearer our-house-key");
  sent.add("x-team", "memory-team-7");
  // Long enough to be replaced, but it stays because its header is a public one.
  sent.add("user-agent", "orvane/1.0");
  EXPECT_EQ(without_credentials("our-house-key of memory-team-7 by orvane/1.0 is unknown", sent),
            "[...] of [...] by orvane/1.0 is unknown");
}

}  // namespace
}  // namespace orvane::llm

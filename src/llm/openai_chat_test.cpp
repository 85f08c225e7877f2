/*
 * Runs the providers against a local HTTP server that is given its answers beforehand, then checks
 * both the results and the requests it received. The number of requests matters as much as the
 * result, since it shows whether a fallback, a retry or a remembered refusal took place. The
 * helpers build the answers and take the JSON body out of a recorded request. Each test puts its
 * model in a block of its own, so the model is gone before the requests are counted.
 */
#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_directory.h"
#include "base/test_http_server.h"
#include "llm/error.h"
#include "llm/openai_compat.h"

namespace orvane::llm {
namespace {

std::string says(std::string_view text, std::string_view finish_reason = "stop") {
  return http_answer("200 OK",
                     json::write({{"model", "m"},
                                  {"choices", json::Array{{{"message", {{"content", text}}},
                                                           {"finish_reason", finish_reason}}}}}));
}
std::string refuses(std::string_view text) {
  return http_answer("400 Bad Request", text);
}

// The body starts after the blank line that ends the headers; 4 is the length of "\r\n\r\n".
json::Value body_of(std::string_view request) {
  return json::parse(request.substr(request.find("\r\n\r\n") + 4));
}

// Asks a compatible service for an object by a schema. Returns what it was sent.
std::vector<std::string> ask(std::vector<std::string> answers, std::string* result) {
  // Answers are used up in order, one for each request.
  TestHttpServer server(std::move(answers));
  {
    OpenAiCompat model({.model = "m", .base_url = server.url()});
    try {
      const Request request{.messages = {{Role::user, "hi"}}, .temperature = 0.1f};
      *result = json::write(model.complete_json(request, {{"type", "object"}}, {}).value);
    } catch (const LlmError& error) {
      *result = error.class_name();
    }
  }
  return server.requests();
}

TEST(OpenAiCompatTest, AsksInPlainWordsWhoKnowsNoSchemas) {
  // Two requests mean that the schema was tried and then put in words. A refusal of the format
  // leads there, and so do an answer without JSON and one that is no object, like "[1]". An
  // unknown model, a cut-off answer and an empty one end after the first request, because asking
  // in words would not mend them. The error with code 402 arrives under status 200 and must still
  // be told apart by its code.
  const struct {
    std::vector<std::string> answers;
    const char* result;
    std::size_t requests;
  } cases[] = {
      {{says(R"({"a":1})")}, R"({"a":1})", 1},
      {{refuses("response_format is not supported"),
        says("<think>{</think>```json\n{\"a\":1}\n```")},
       R"({"a":1})",
       2},
      {{refuses(
            "Automatic parser generation failed: JSON schema error at #: unrecognized type foo"),
        says("{}")},
       "{}",
       2},
      {{says("Certainly!"), says("It is {\"a\":1}.")}, R"({"a":1})", 2},
      {{http_answer(
           "200 OK",
           R"({"model":null,"usage":{"prompt_tokens":-1.5},"choices":[{"message":{"content":
           [{"type":"thinking","thinking":"{}"},{"type":"text","text":"{\"a\":1}"}]}}]})")},
       R"({"a":1})",
       1},
      {{says("[1]"), says("none")}, "unexpected-shape", 2},
      {{refuses("no such model")}, "provider", 1},
      {{says(R"({"a":1})", "LENGTH")}, "truncated-response", 1},
      {{says(" ")}, "empty-content", 1},
      {{http_answer("200 OK", R"({"error":{"code":402,"message":"Insufficient credits"}})")},
       "quota-exhausted",
       1},
  };
  for (const auto& c : cases) {
    std::string result;
    const auto requests = ask(c.answers, &result);
    EXPECT_EQ(result, c.result);
    ASSERT_EQ(requests.size(), c.requests) << c.result;
    // The rest looks at the second request, which these cases don't have.
    if (c.requests < 2) continue;
    // In words means without the format member, and with the schema in the prompt instead.
    EXPECT_FALSE(json::find(body_of(requests[1]), "response_format"));
    EXPECT_NE(requests[1].find("matching this JSON Schema exactly"), std::string::npos);
  }
}

TEST(OpenAiCompatTest, PaysForNoSchemaThatIsIgnoredAgainAndAgain) {
  const std::string chats = says("Certainly!"), object = says("It is {\"a\":1}.");
  // The first two calls take two answers each, one wasted on the schema and one in words. The
  // third no longer tries the schema and takes the last: 2 + 2 + 1 = 5.
  TestHttpServer server({chats, object, chats, object, object});
  {
    OpenAiCompat model({.model = "m", .base_url = server.url()});
    for (int i = 0; i < 3; ++i) model.complete_json({}, {{"type", "object"}}, {});
  }
  EXPECT_EQ(server.requests().size(), 5u);
}

TEST(OpenAiCompatTest, LeavesOutWhatTheServiceRefusesByName) {
  TestHttpServer server({refuses("Unsupported parameter: 'temperature'"), says("a"), says("b")});
  {
    OpenAiCompat model({.model = "m", .base_url = server.url()});
    const Request request{.temperature = 0.1f};
    EXPECT_EQ(model.complete(request, {}).text, "a");
    EXPECT_EQ(model.complete(request, {}).text, "b");
  }
  // Three requests for two calls: the first call was refused and repeated, and the second left the
  // temperature out from the start.
  ASSERT_EQ(server.requests().size(), 3u);
  EXPECT_TRUE(json::find(body_of(server.requests()[0]), "temperature"));
  for (const int later : {1, 2})
    EXPECT_FALSE(json::find(body_of(server.requests()[later]), "temperature"));
}

TEST(OpenAiChatTest, TakesAKeyThatWasChangedInItsFile) {
  const TestDirectory directory;
  const auto file = directory.path() / "key";
  const std::string refused = http_answer("401 Unauthorized", "{}");
  TestHttpServer server({says("a"), refused, refused, says("b")});
  {
    OpenAi model(
        {.kind = ProviderKind::openai, .model = "m", .base_url = server.url(), .key_file = file});
    // The file doesn't exist yet, so this fails before anything is sent and isn't among the four
    // requests.
    EXPECT_THROW(model.complete({}, {}), LlmError);
    files::replace(file, "old\n");
    model.complete({}, {});
    // The file still holds the refused key, so there is no second attempt.
    EXPECT_THROW(model.complete({}, {}), LlmError);
    files::replace(file, "new\n");
    EXPECT_EQ(model.complete({}, {}).text, "b");
  }
  ASSERT_EQ(server.requests().size(), 4u);
  // The third call starts with the key it remembers and reads the new one only after the 401.
  EXPECT_NE(server.requests()[2].find("Bearer old"), std::string::npos);
  EXPECT_NE(server.requests()[3].find("Bearer new"), std::string::npos);
}

}  // namespace
}  // namespace orvane::llm

/*
 * Tests the JSON that a conversation is sent as, and what is read from streams that are whole,
 * sparse, cut off or failed. read_events() wraps a body in a response and reduces the outcome to
 * one string, the text or the error's class, so that the stream cases fit in one list.
 */
#include "llm/responses.h"

#include <gtest/gtest.h>

#include "llm/error.h"

namespace orvane::llm::responses {
namespace {

// Compares the written string, so the order of the keys counts as well. The 1 token rises to 16,
// and without a system text or a schema neither "instructions" nor "text" appears.
TEST(ResponsesTest, AConversationSaysWhoSaidWhat) {
  const Request request{.messages = {{Role::user, "a"}, {Role::assistant, "b"}}, .max_tokens = 1};
  EXPECT_EQ(
      json::write(request_body("gpt-5.4", request, {}, ReasoningEffort::persistent)),
      R"({"model":"gpt-5.4","input":[)"
      R"({"type":"message","role":"user","content":[{"type":"input_text","text":"a"}]},)"
      R"({"type":"message","role":"assistant","content":[{"type":"output_text","text":"b"}]}],)"
      R"("max_output_tokens":16,"store":false,"reasoning":{"effort":"xhigh"}})");
}

// The text, or the class of the error.
std::string read_events(std::string body) {
  http::Client::Response response{.status = 200, .headers = {}, .body = std::move(body)};
  response.headers.set("content-type", "text/event-stream");
  try {
    return read(response, "m", "").text;
  } catch (const LlmError& error) {
    return std::string(error.class_name()) +
           (error.failure_class() == FailureClass::transient ? ", passes" : "");
  }
}

TEST(ResponsesTest, FindsTheAnswerAmongTheEvents) {
  const std::string item =
      R"({"type":"message","content":[{"type":"output_text","text":"whole"}]})";
  // The first piece has its type only in the event's name and ends its lines with CRLF; the second
  // has it in the data and uses LF.
  const std::string pieces =
      "event: response.output_text.delta\r\ndata: {\"delta\":\"Hel\"}\r\n\r\n"
      "data: {\"type\":\"response.output_text.delta\",\"delta\":\"lo\"}\n\n";
  const std::string done = R"(data: {"type":"response.output_item.done","item":)" + item + "}\n\n";
  // No blank line follows, so the cases with this end also test that an unclosed last event is
  // read.
  const std::string end = R"(data: {"type":"response.completed","response":{"output":[]}})";
  // A finished item beats the pieces, so "Hello" gives way to "whole". Cutting the end at 50
  // characters stops within the key "output", which leaves broken JSON before any final reply.
  const std::pair<std::string, const char*> cases[] = {
      {pieces + end, "Hello"},
      {pieces + done + end, "whole"},
      {pieces + R"(data: {"type":"response.completed","response":{"output":[)" + item + "]}}",
       "whole"},
      {pieces + "data: [DONE]\n\n", "unexpected-shape, passes"},
      {pieces + end.substr(0, 50), "unexpected-shape, passes"},
      {R"(data: {"type":"response.incomplete","response":{"status":"incomplete","incomplete_details":{"reason":"max_output_tokens"}}})",
       "truncated-response"},
      {R"(data: {"type":"response.failed","response":{"error":{"code":"insufficient_quota"}}})",
       "quota-exhausted"},
  };
  for (const auto& [events, expected] : cases) EXPECT_EQ(read_events(events), expected) << events;
}

}  // namespace
}  // namespace orvane::llm::responses

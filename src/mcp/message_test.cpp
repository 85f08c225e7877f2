/*
 * Checks that receive gives no answer to a cancelled request, and that a batch is bounded both in
 * its messages and in the size of its answers. The lambdas take the place of the tools, and
 * messages go to receive directly, without any transport.
 */
#include "mcp/message.h"

#include <gtest/gtest.h>

namespace orvane::mcp {
namespace {

TEST(McpMessageTest, ACancelledRequestStopsAndIsNotAnswered) {
  Peer peer;
  const json::Value request = {{"id", 1}, {"method", "tools/call"}};
  const json::Value cancel = {{"method", "notifications/cancelled"},
                              {"params", {{"requestId", 1}}}};
  const Reply reply = receive(request, peer, {}, [&](const Request& running) -> json::Object {
    // The cancel comes while the request runs. It has no id, so its empty answer function is never
    // called.
    receive(cancel, peer, {}, nullptr);
    EXPECT_TRUE(running.stop.stop_requested());
    throw std::runtime_error("stopped");
  });
  EXPECT_FALSE(reply.message);
}

TEST(McpMessageTest, ABatchIsBounded) {
  Peer peer;
  int calls = 0;
  const auto send = [&](const json::Value& message) {
    const Reply reply = receive(message, peer, {}, [&](const Request&) -> json::Object {
      ++calls;
      return {{"text", std::string(3'000'000, 'x')}};
    });
    return reply.message.value_or(nullptr);
  };
  const auto request = [](int id) { return json::Value{{"id", id}, {"method", "tools/call"}}; };

  // Requests 1, 4 and 5 bring the answers to 3, 6 and 9 MB. That is past the bound of 8,388,608
  // bytes, so 6 and 7 are refused. The inner array takes one reply.
  json::Array batch = {request(1), json::Array{request(2), request(3)}};
  for (int id = 4; id < 8; ++id) batch.push_back(request(id));
  const json::Value replies = send(batch);
  EXPECT_EQ(calls, 3) << "no batches in batches, and nothing more when the answers are long enough";
  ASSERT_EQ(replies.as_array().size(), 6);
  EXPECT_EQ(json::text_of(replies.at(1).at("error"), "message"), "Invalid Request");
  EXPECT_EQ(replies.at(5).at("id"), 7);
  EXPECT_TRUE(json::text_of(replies.at(5).at("error"), "message").starts_with("not done"));

  EXPECT_EQ(json::text_of(send(json::Array(101, request(1))).at("error"), "message"),
            "a batch has at most 100 messages");
  EXPECT_EQ(calls, 3);
}

}  // namespace
}  // namespace orvane::mcp

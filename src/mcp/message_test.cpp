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
    receive(cancel, peer, {}, nullptr);
    EXPECT_TRUE(running.stop.stop_requested());
    throw std::runtime_error("stopped");
  });
  EXPECT_FALSE(reply.message);
}

}  // namespace
}  // namespace orvane::mcp

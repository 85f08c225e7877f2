/*
 * Checks that cancelling 7 stops neither the call with the id "7", which is a string, nor anything
 * else, and that an unknown id is ignored.
 */
#include "mcp/peer.h"

#include <gtest/gtest.h>

namespace orvane::mcp {
namespace {

TEST(PeerTest, ACallStopsWhenItIsCancelledOrItsCallerHasGone) {
  Peer peer;
  std::stop_source gone;
  const Peer::Call call(peer, 7, {}), other(peer, "7", gone.get_token());
  peer.cancel(7);
  peer.cancel(8);
  EXPECT_TRUE(call.stop().stop_requested());
  EXPECT_FALSE(other.stop().stop_requested());
  gone.request_stop();
  EXPECT_TRUE(other.stop().stop_requested());
}

}  // namespace
}  // namespace orvane::mcp

/*
 * Checks which address a request is put down to, with trusted and other peers, and the exact
 * complaint about each malformed network.
 */
#include "auth/client_address.h"

#include <gtest/gtest.h>
#include <stdexcept>

namespace orvane {
namespace {

TEST(ClientAddressTest, OnlyTrustedProxiesSayWhereARequestComesFrom) {
  const std::vector<Network> trusted = {Network::parse("10.0.0.0/9"), Network::parse(" ::1 ")};
  const struct {
    const char* peer;
    std::vector<const char*> forwarded;
    const char* client;
  } cases[] = {
      {"203.0.113.9", {"198.51.100.1"}, "203.0.113.9"},
      {"10.0.0.5", {}, "10.0.0.5"},
      {"10.0.0.5", {"198.51.100.1, 203.0.113.7, 10.0.0.9"}, "203.0.113.7"},
      {"10.0.0.5", {"198.51.100.1", "203.0.113.7"}, "203.0.113.7"},
      {"10.0.0.5", {"10.0.0.7,10.0.0.9"}, "10.0.0.7"},
      {"10.0.0.5", {"203.0.113.7:443"}, "10.0.0.5"},
      {"10.0.0.5", {"203.0.113.7,"}, "10.0.0.5"},
      {"10.128.0.5", {"203.0.113.7"}, "10.128.0.5"},
      {"::1", {"2001:db8::1"}, "2001:db8::1"},
      {"::ffff:10.0.0.5", {"::ffff:203.0.113.7"}, "203.0.113.7"},
  };
  for (const auto& [peer, forwarded, client] : cases) {
    http::Request request{.peer = peer};
    // Each value becomes a header of its own, so the cases cover a list in one header as well as a
    // list spread over two.
    for (const char* value : forwarded) request.headers.add("X-Forwarded-For", value);
    EXPECT_EQ(client_address(request, trusted).bytes, IpAddress::parse(client)->bytes) << peer;
  }
  EXPECT_EQ(IpAddress::parse("2001:db8::1")->source(),
            IpAddress::parse("2001:db8::ffff:1")->source());
  // Read as IPv6, the mapped addresses would share their first eight bytes, all zero, and so one
  // source.
  for (const std::string kind : {"", "::ffff:"})
    EXPECT_NE(IpAddress::parse(kind + "203.0.113.7")->source(), IpAddress::parse(kind + "203.0.113.8")->source());
}

TEST(ClientAddressTest, SaysWhatIsWrongWithANetwork) {
  const std::pair<const char*, const char*> cases[] = {
      {" ", "empty CIDR"},
      {"/8", "invalid CIDR address in /8"},
      {"10.0.0/8", "invalid CIDR address in 10.0.0/8"},
      {"10.0.0.0/-1", "invalid CIDR prefix in 10.0.0.0/-1"},
      {"10.0.0.0/", "invalid CIDR prefix in 10.0.0.0/"},
      {"10.0.0.0/33", "CIDR prefix 33 exceeds 32"},
  };
  for (const auto& [text, complaint] : cases) {
    try {
      Network::parse(text);
      // Reached only when parse has accepted the text.
      ADD_FAILURE() << text;
    } catch (const std::invalid_argument& error) {
      EXPECT_STREQ(error.what(), complaint);
    }
  }
}

}  // namespace
}  // namespace orvane

#include "base/port_owner.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "base/descriptor_posix.h"

namespace orvane {
namespace {

constexpr uid_t service = 987;

// Does something as somebody else.
template <class Work>
auto as_service(Work work) {
  EXPECT_EQ(::seteuid(service), 0);
  auto result = work();
  EXPECT_EQ(::seteuid(0), 0);
  return result;
}

// Between the question who listens and the first byte, a port can change hands twice.
TEST(PortOwnerTest, WhoeverHoldsTheOtherEndIsAStrangerWithoutListening) {
  if (::geteuid() != 0) GTEST_SKIP() << "only root can be somebody else";
  for (const bool takes_both : {false, true}) {
    const int family = takes_both ? AF_INET6 : AF_INET;
    sockaddr_in6 any_v6{.sin6_family = AF_INET6};
    sockaddr_in v4{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    sockaddr* const address =
        takes_both ? reinterpret_cast<sockaddr*>(&any_v6) : reinterpret_cast<sockaddr*>(&v4);
    socklen_t size = takes_both ? sizeof any_v6 : sizeof v4;
    Descriptor listener(as_service([&] { return ::socket(family, SOCK_STREAM, 0); }));
    ASSERT_EQ(::bind(listener.number(), address, size), 0);
    ASSERT_EQ(::listen(listener.number(), 1), 0);
    ASSERT_EQ(::getsockname(listener.number(), address, &size), 0);
    if (takes_both) v4.sin_port = any_v6.sin6_port;

    const Descriptor client(::socket(AF_INET, SOCK_STREAM, 0));
    ASSERT_EQ(::connect(client.number(), reinterpret_cast<sockaddr*>(&v4), sizeof v4), 0);
    const Url url = *Url::parse("http://localhost:" + std::to_string(ntohs(v4.sin_port)));
    EXPECT_EQ(stranger_behind(url, client.number()), "987");
    const Descriptor accepted(as_service([&] { return ::accept(listener.number(), nullptr, nullptr); }));
    listener = Descriptor();
    EXPECT_EQ(stranger_behind(url), std::nullopt);
    EXPECT_EQ(stranger_behind(url, client.number()), "987");

    trust_listener("987");
    EXPECT_EQ(stranger_behind(url, client.number()), std::nullopt);
    trust_listener("");
  }
}

}  // namespace
}  // namespace orvane

// Where a request comes from, when a proxy stands between.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/http_router.h"

namespace orvane {

struct IpAddress {
  bool is_v6 = false;
  std::array<std::uint8_t, 16> bytes{};  // of an IPv4 address the first four

  static std::optional<IpAddress> parse(std::string_view text);
  // What one household or server gets: the address itself, or the first half of an IPv6 one. A
  // limit for each address would be none for whoever has 2^64 of them.
  std::string source() const;
};

// "10.0.0.0/8", "::1"
struct Network {
  IpAddress address;
  int prefix = 0;

  // Throws std::invalid_argument, which says what is wrong with the text.
  static Network parse(std::string_view text);
  bool contains(const IpAddress& candidate) const;
};

// That of the connection, or what the proxies of trusted networks say of it in X-Forwarded-For:
// anybody else can write there what they like.
IpAddress client_address(const http::Request& request, std::span<const Network> trusted);

}  // namespace orvane

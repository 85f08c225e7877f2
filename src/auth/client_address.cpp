/*
 * Works out which address a request comes from. IPv4 and IPv6 are parsed into one form that
 * networks can be matched against bit by bit. The search starts at the connection's peer; if a
 * trusted network contains it, the forwarded hops are walked from the last to the first until one
 * isn't trusted.
 */
#include "auth/client_address.h"

#include <algorithm>
#include <arpa/inet.h>
#include <charconv>
#include <fmt/format.h>
#include <stdexcept>

#include "base/digest.h"
#include "base/text.h"

namespace orvane {
namespace {

// Nothing when one of them is no address, or the header no plain text.
std::optional<std::vector<IpAddress>> forwarded_for(const http::Headers& headers) {
  std::vector<IpAddress> addresses;
  // Several headers of this name are read as one list, in their order.
  for (const auto& [name, value] : headers) {
    if (!text::equal_ignoring_ascii_case(name, "x-forwarded-for")) continue;
    if (!http::is_plain_text(value)) return std::nullopt;
    for (const std::string_view item : text::split(value, ',')) {
      const auto address = IpAddress::parse(text::trim(item));
      if (!address) return std::nullopt;
      addresses.push_back(*address);
    }
  }
  return addresses;
}

}  // namespace

std::optional<IpAddress> IpAddress::parse(std::string_view text) {
  // inet_pton needs a text that ends in a zero byte, which a view doesn't promise.
  const std::string copy(text);
  IpAddress address;
  if (::inet_pton(AF_INET, copy.c_str(), address.bytes.data()) == 1) return address;
  address.is_v6 = true;
  if (::inet_pton(AF_INET6, copy.c_str(), address.bytes.data()) != 1) return std::nullopt;
  // So IPv4 arrives where one socket takes both kinds.
  constexpr std::array<std::uint8_t, 12> mapped = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xFF, 0xFF};
  if (!std::ranges::equal(mapped, std::span(address.bytes).first<mapped.size()>())) return address;
  IpAddress v4;
  std::copy(address.bytes.begin() + mapped.size(), address.bytes.end(), v4.bytes.begin());
  return v4;
}

std::string IpAddress::source() const {
  return digest::hex(std::span(bytes).first(is_v6 ? 8 : 4));
}

Network Network::parse(std::string_view written) {
  const std::string_view text = text::trim(written);
  if (text.empty()) throw std::invalid_argument("empty CIDR");
  // Without a slash the whole text is the address, and the prefix below stays at its full length.
  const std::size_t slash = std::min(text.find('/'), text.size());
  const auto address = IpAddress::parse(text.substr(0, slash));
  std::uint8_t prefix = address && !address->is_v6 ? 32 : 128;
  if (slash < text.size()) {
    const std::string_view digits = text.substr(slash + 1);
    // 300 doesn't fit the eight bits and is called invalid here; 200 does fit and fails at the
    // length check below.
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), prefix);
    if (error != std::errc() || end != digits.data() + digits.size())
      throw std::invalid_argument(fmt::format("invalid CIDR prefix in {}", text));
  }
  if (!address) throw std::invalid_argument(fmt::format("invalid CIDR address in {}", text));
  const int longest = address->is_v6 ? 128 : 32;
  if (prefix > longest)
    throw std::invalid_argument(fmt::format("CIDR prefix {} exceeds {}", prefix, longest));
  return {*address, prefix};
}

bool Network::contains(const IpAddress& candidate) const {
  if (candidate.is_v6 != address.is_v6) return false;
  const auto whole = static_cast<std::size_t>(prefix / 8);
  if (!std::equal(address.bytes.begin(), address.bytes.begin() + whole, candidate.bytes.begin()))
    return false;
  const int rest = prefix % 8;
  return rest == 0 || (address.bytes[whole] ^ candidate.bytes[whole]) >> (8 - rest) == 0;
}

IpAddress client_address(const http::Request& request, std::span<const Network> trusted) {
  const auto is_trusted = [&](const IpAddress& address) {
    return std::ranges::any_of(trusted,
                               [&](const Network& network) { return network.contains(address); });
  };
  // A peer that can't be parsed counts as 0.0.0.0.
  const IpAddress peer = IpAddress::parse(request.peer).value_or(IpAddress());
  if (!is_trusted(peer)) return peer;
  const auto hops = forwarded_for(request.headers);
  if (!hops || hops->empty()) return peer;
  // The last ones were written by the nearest proxies.
  const auto client = std::find_if_not(hops->rbegin(), hops->rend(), is_trusted);
  // When all hops are trusted, the first one, farthest from here, is taken.
  return client == hops->rend() ? hops->front() : *client;
}

}  // namespace orvane

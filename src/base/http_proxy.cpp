// Which proxy a request goes through.
#include <algorithm>
#include <boost/asio/ip/address.hpp>
#include <boost/asio/ip/network_v4.hpp>
#include <cstdlib>

#include "base/http_client.h"
#include "base/text.h"

namespace orvane::http {
namespace {

namespace asio = boost::asio;
using boost::system::error_code;

// Tries the name as given, then in capitals: "http_proxy" before "HTTP_PROXY". A variable set to
// empty text counts as unset, so the other spelling still gets its turn.
std::string variable(const std::string& name) {
  for (const std::string& spelling : {name, text::ascii_upper(name)})
    if (const char* value = std::getenv(spelling.c_str()); value && *value) return value;
  return {};
}

// Nothing for a host name: only address literals are parsed, and no name is looked up.
std::optional<asio::ip::address> address_of(std::string_view host) {
  error_code failure;
  const auto address = asio::ip::make_address(host, failure);
  return failure ? std::nullopt : std::optional(address);
}

bool is_this_machine(const std::string& host) {
  if (host == "localhost" || host.ends_with(".localhost") || host.starts_with("127.")) return true;
  const auto address = address_of(host);
  return address && (address->is_loopback() || address->is_unspecified());
}

bool is_in_network(const asio::ip::address& address, std::string_view text) {
  error_code failure;
  const auto network = asio::ip::make_network_v4(text, failure);
  if (failure || !address.is_v4()) return address_of(text) == address;
  return asio::ip::network_v4(address.to_v4(), network.prefix_length()).canonical() ==
         network.canonical();
}

// Entries are "*", an address, a network (10.0.0.0/8), or a name that stands for all names below it
// too.
bool is_excluded(const std::string& host, const std::string& list) {
  const auto address = address_of(host);
  return std::ranges::any_of(text::split(list, ','), [&](std::string_view entry) {
    entry = text::trim(entry);
    if (entry == "*") return true;
    if (address) return is_in_network(*address, entry);
    if (entry.starts_with('.')) entry.remove_prefix(1);
    // The dots in front make the match begin at a label: "example.com" covers "example.com" and
    // "a.example.com", but not "badexample.com". Only the entry is lowered, so the host must come
    // in lower case.
    return !entry.empty() && ("." + host).ends_with("." + text::ascii_lower(entry));
  });
}

}  // namespace

std::optional<Url> proxy_for(const Url& url) {
  if (is_this_machine(url.host)) return {};
  // The scheme of the target picks the variable, and `all_proxy` is asked only when that one is
  // unset or empty.
  std::string text = variable(url.scheme + "_proxy");
  if (text.empty()) text = variable("all_proxy");
  if (text.empty() || is_excluded(url.host, variable("no_proxy"))) return {};
  const std::optional<Url> proxy =
      Url::parse(text.find("://") == std::string::npos ? "http://" + text : text);
  const bool is_usable = proxy && (proxy->scheme == "http" || proxy->scheme == "https" ||
                                   proxy->scheme == "socks5" || proxy->scheme == "socks5h");
  return is_usable ? proxy : std::nullopt;
}

}  // namespace orvane::http

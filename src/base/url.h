// URLs, query strings and the paths under which servers are mounted.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace orvane {

// An absolute URL with a host, in its usual form: scheme and host in lower case, the port known,
// the path never empty. All parts but the host stay percent-encoded as they were written.
struct Url {
  std::string scheme;
  std::string user;
  std::string password;
  std::string host;  // an IPv6 address without its brackets
  std::uint16_t port = 0;
  std::string path;
  std::string query;
  std::string fragment;

  static std::optional<Url> parse(std::string_view text);

  // Where a link on this page leads: "/path", "../up?q=1", or an absolute URL.
  std::optional<Url> resolve(std::string_view link) const;

  std::string text() const;
  // "example.org", "example.org:8080", "[::1]:8080": without the scheme's own port.
  std::string authority() const;
  // The path and the query.
  std::string target() const;
};

// For messages and logs: without user name and password, or "an unparsable URL".
std::string redact_url(std::string_view text);

bool is_ip_address(std::string_view host);

// "127.0.0.1:80", "[::1]:80": the host as it is written, and the port. Nothing where that is missing, or
// no number up to 65535.
std::optional<std::pair<std::string_view, std::uint16_t>> split_port(std::string_view address);

// In the order of the query, repeated names included.
using QueryPairs = std::vector<std::pair<std::string, std::string>>;

// application/x-www-form-urlencoded: a blank is a "+".
std::string form_encode(const QueryPairs& pairs);
// Takes every text; the decoded ones are valid UTF-8.
QueryPairs form_decode(std::string_view query);

// Letters, digits and "-", ".", "_", "~" stay as they are.
std::string percent_encode(std::string_view text);
// A "%" without two digits behind it stays.
std::string percent_decode(std::string_view text);

// "/memory" for "memory/" or " //memory ". Empty for the root, and for whatever is no safe prefix:
// what comes back can be put before a route or into a page as it is.
std::string normalise_base_path(std::string_view text);

}  // namespace orvane

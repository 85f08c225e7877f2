#include "base/url.h"

#include <algorithm>
#include <boost/url/ipv4_address.hpp>
#include <boost/url/ipv6_address.hpp>
#include <boost/url/parse.hpp>
#include <boost/url/url.hpp>
#include <boost/url/url_view.hpp>
#include <charconv>
#include <fmt/format.h>

#include "base/digest.h"
#include "base/text.h"

namespace orvane {
namespace {

std::uint16_t own_port(std::string_view scheme) {
  if (scheme == "http") return 80;
  if (scheme == "https") return 443;
  if (scheme.starts_with("socks")) return 1080;
  return 0;
}

bool is_letter_or_digit(char c) {
  return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}

std::string encoded(std::string_view text, std::string_view kept) {
  std::string result;
  for (const char c : text) {
    if (is_letter_or_digit(c) || kept.find(c) != kept.npos)
      result += c;
    else
      result += fmt::format("%{:02X}", static_cast<unsigned char>(c));
  }
  return result;
}

std::string form_encoded(std::string_view text) {
  return text::replace_all(encoded(text, "*-._"), "%20", "+");
}

std::string form_decoded(std::string_view text) {
  return text::to_valid_utf8(percent_decode(text::replace_all(std::string(text), "+", " ")));
}

bool is_safe_segment(std::string_view segment) {
  return segment != "." && segment != ".." && std::ranges::all_of(segment, [](char c) {
           return is_letter_or_digit(c) || c == '-' || c == '.' || c == '_' || c == '~';
         });
}

}  // namespace

std::optional<Url> Url::parse(std::string_view text) {
  const auto parsed = boost::urls::parse_uri({text.data(), text.size()});
  // An encoded host could bring line breaks into a request.
  if (!parsed || parsed->encoded_host().empty() || parsed->encoded_host().contains('%')) return {};

  Url url;
  url.scheme = text::ascii_lower(parsed->scheme());
  url.user = parsed->encoded_user();
  url.password = parsed->encoded_password();
  url.host = text::ascii_lower(parsed->encoded_host_address());
  url.port = own_port(url.scheme);
  // The library's own number wraps around: 99999 would be 34463.
  if (const std::string_view port = parsed->port();
      !port.empty() &&
      std::from_chars(port.data(), port.data() + port.size(), url.port).ec != std::errc()) {
    return {};
  }
  url.path = parsed->encoded_path().empty() ? "/" : std::string(parsed->encoded_path());
  url.query = parsed->encoded_query();
  url.fragment = parsed->encoded_fragment();
  return url;
}

std::optional<Url> Url::resolve(std::string_view link) const {
  const auto reference = boost::urls::parse_uri_reference({link.data(), link.size()});
  boost::urls::url target(text());
  if (!reference || !target.resolve(*reference)) return {};
  return parse(target.buffer());
}

std::string Url::text() const {
  std::string result = scheme + "://" + user;
  if (!password.empty()) result += ":" + password;
  if (!user.empty() || !password.empty()) result += "@";
  result += authority() + target();
  if (!fragment.empty()) result += "#" + fragment;
  return result;
}

std::string Url::authority() const {
  std::string result = host.find(':') == std::string::npos ? host : "[" + host + "]";
  if (port != own_port(scheme)) result += ":" + std::to_string(port);
  return result;
}

std::string Url::target() const {
  return query.empty() ? path : path + "?" + query;
}

std::string redact_url(std::string_view text) {
  std::optional<Url> url = Url::parse(text);
  if (!url) return "an unparsable URL";
  url->user.clear();
  url->password.clear();
  std::string query;
  for (const std::string_view pair : text::split(url->query, '&')) {
    const std::string_view name = pair.substr(0, pair.find('='));
    const std::string lower = text::ascii_lower(name);
    const bool is_secret = std::ranges::any_of(
        std::initializer_list<std::string_view>{"key", "token", "secret", "pass", "sig", "auth"},
        [&](std::string_view mark) { return lower.find(mark) != lower.npos; });
    query += (query.empty() ? "" : "&") + std::string(is_secret ? name : pair);
    if (is_secret) query += "=...";
  }
  url->query = query;
  return url->text();
}

std::optional<std::pair<std::string_view, std::uint16_t>> split_port(std::string_view address) {
  const std::size_t colon = address.rfind(':');
  if (colon == address.npos) return std::nullopt;
  std::string_view digits = address.substr(colon + 1);
  if (digits.starts_with('+')) digits.remove_prefix(1);
  std::uint16_t port = 0;
  const auto [end, failure] = std::from_chars(digits.data(), digits.data() + digits.size(), port);
  if (failure != std::errc() || end != digits.data() + digits.size()) return std::nullopt;
  return std::pair(address.substr(0, colon), port);
}

bool is_ip_address(std::string_view host) {
  const boost::urls::string_view text(host.data(), host.size());
  return boost::urls::parse_ipv4_address(text) || boost::urls::parse_ipv6_address(text);
}

std::string form_encode(const QueryPairs& pairs) {
  std::string query;
  for (const auto& [name, value] : pairs) {
    if (!query.empty()) query += '&';
    query += form_encoded(name) + '=' + form_encoded(value);
  }
  return query;
}

QueryPairs form_decode(std::string_view query) {
  QueryPairs pairs;
  for (const std::string_view piece : text::split(query, '&')) {
    if (piece.empty()) continue;
    const std::size_t equals = std::min(piece.find('='), piece.size());
    const std::string_view value = piece.substr(equals);
    pairs.emplace_back(form_decoded(piece.substr(0, equals)),
                       form_decoded(value.substr(value.empty() ? 0 : 1)));
  }
  return pairs;
}

std::string percent_encode(std::string_view text) {
  return encoded(text, "-._~");
}

std::string percent_decode(std::string_view text) {
  std::string result;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const int high = text[i] == '%' && i + 2 < text.size() ? digest::hex_digit(text[i + 1]) : -1;
    const int low = high >= 0 ? digest::hex_digit(text[i + 2]) : -1;
    if (low >= 0) {
      result += static_cast<char>(high * 16 + low);
      i += 2;
    } else {
      result += text[i];
    }
  }
  return result;
}

std::string normalise_base_path(std::string_view text) {
  std::string path;
  for (const std::string_view segment : text::split(text::trim(text), '/')) {
    if (!is_safe_segment(segment)) return {};
    if (!segment.empty()) path.append("/").append(segment);
  }
  return path;
}

}  // namespace orvane

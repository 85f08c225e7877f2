/*
 * Sorts requests into those that go on to the next handler and those that get a refusal, by their
 * method, path, Host, Origin, Sec-Fetch and forwarding headers. Small predicates answer one
 * question at a time, and four guards combine them. host_guard carries its list of names along;
 * the other guards keep nothing between requests. Three of them call `next` or answer themselves,
 * while refuse_other_sites returns a refusal or nothing and leaves going on to its caller.
 */
#include "auth/request_guards.h"

#include <arpa/inet.h>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <netinet/in.h>

#include <algorithm>
#include <memory>

#include "base/log.h"
#include "base/text.h"
#include "core/i18n.h"

namespace orvane {
namespace {

constexpr log::Target log_serve{"orvane_cli::commands::serve"};

// Sent by this program's own hooks and commands.
constexpr std::string_view client_marker = "x-orvane-client";

// Any of them marks a request that came through a proxy.
constexpr std::string_view forwarding_headers[] = {
    "forwarded",         "x-forwarded-for",          "x-forwarded-host", "x-forwarded-proto",
    "x-forwarded-server", "x-forwarded-port",        "x-original-forwarded-for",
    "x-real-ip",         "x-client-ip",              "cf-connecting-ip", "true-client-ip",
    "via"};

// Any other value counts as no text.
std::optional<std::string_view> plain_header(const http::Request& request, std::string_view name) {
  // A header that is absent and one with odd bytes look the same to callers, so host_guard answers
  // 400 to both.
  const auto value = request.headers.find(name);
  return value && http::is_plain_text(*value) ? value : std::nullopt;
}

// Compared with and without the port: the entry "localhost" admits "localhost:49374", while
// "memory.lan:8080" admits that port alone.
bool is_allowed(std::string_view host, const std::vector<std::string>& allowed) {
  return std::ranges::any_of(allowed, [&](const std::string& entry) {
    return text::equal_ignoring_ascii_case(entry, host) ||
           text::equal_ignoring_ascii_case(entry, strip_port(host));
  });
}

// Without either header the answer is no, which lets programs through that are not browsers.
bool is_cross_site(const http::Request& request) {
  // When present, this header decides alone and Origin is not looked at. "same-site" counts as
  // another site, so a sibling subdomain is refused too.
  if (const auto site = request.headers.find("sec-fetch-site"))
    return *site != "none" && *site != "same-origin";
  if (!request.headers.contains("origin")) return false;
  const auto origin = plain_header(request, "origin");
  const auto host = plain_header(request, "host");
  // An unreadable Origin, or one without "://" such as "null", ends up as npos and so counts as
  // another site.
  const std::size_t scheme = origin ? origin->find("://") : std::string_view::npos;
  return scheme == std::string_view::npos || !host ||
         !text::equal_ignoring_ascii_case(origin->substr(scheme + 3), *host);
}

// A page, picture or script that a browser loads, unlike data that a script asks for.
bool is_browser_destination(const http::Request& request) {
  // Browsers send "empty" for what a script fetches. No header at all means no destination, as
  // with command line programs.
  const auto destination = request.headers.find("sec-fetch-dest");
  return destination && !text::equal_ignoring_ascii_case(*destination, "empty");
}

// Of another program than ours. Whoever fetches a handoff takes it away from the others.
bool is_strange_handoff(const http::Request& request) {
  // A marker with an empty value counts as none.
  const auto marker = request.headers.find(client_marker);
  return changes_nothing(request.method) && request.path == "/handoff" && (!marker || marker->empty());
}

// Without the marker, a handoff is given out only to a request that shows no sign of a proxy and
// names a loopback host; a missing or unreadable Host is refused.
bool is_refused_handoff(const http::Request& request) {
  if (!is_strange_handoff(request)) return false;
  const auto is_sent = [&](std::string_view name) { return request.headers.contains(name); };
  if (std::ranges::any_of(forwarding_headers, is_sent)) return true;
  const auto host = plain_header(request, "host");
  return !host || !is_loopback_host(*host);
}

// A missing header is unequal to "document", and so is "iframe": a page framed elsewhere is no
// followed link.
bool follows_link(const http::Request& request) {
  return changes_nothing(request.method) && request.headers.find("sec-fetch-dest") == "document";
}

std::string shown(std::optional<std::string_view> value) {
  return value ? fmt::format("\"{}\"", *value) : "none";
}

}  // namespace

// Compares exactly, so "get" in small letters counts as a method that changes something.
bool changes_nothing(std::string_view method) {
  return method == "GET" || method == "HEAD" || method == "OPTIONS";
}

// The result points into `host` and lives no longer than it. Text whose end is no port comes back
// whole, as "localhost:abc" does.
std::string_view strip_port(std::string_view host) {
  if (host.starts_with('[')) {
    if (const std::size_t end = host.find(']'); end != host.npos) return host.substr(1, end - 1);
  }
  const std::size_t colon = host.rfind(':');
  if (colon == host.npos) return host;
  const std::string_view name = host.substr(0, colon), port = host.substr(colon + 1);
  const bool is_port = std::ranges::all_of(port, [](char c) { return c >= '0' && c <= '9'; });
  // A second colon means a bare IPv6 address: "::1" splits into ":" and "1", yet stays whole.
  return is_port && name.find(':') == name.npos ? name : host;
}

bool is_loopback_host(std::string_view host) {
  const std::string name = text::ascii_lower(strip_port(host));
  constexpr std::string_view domain = ".localhost";
  // The size check keeps out ".localhost" itself, which has no name before the dot.
  if (name == "localhost" || (name.size() > domain.size() && name.ends_with(domain))) return true;
  in_addr v4{};
  if (::inet_pton(AF_INET, name.c_str(), &v4) == 1) return (ntohl(v4.s_addr) >> 24) == 127;
  in6_addr v6{};
  return ::inet_pton(AF_INET6, name.c_str(), &v6) == 1 && IN6_IS_ADDR_LOOPBACK(&v6);
}

http::Layer host_guard(std::vector<std::string> allowed_hosts) {
  // Copies of the returned function share this one list, which lives as long as the last of them.
  const auto allowed = std::make_shared<const std::vector<std::string>>(std::move(allowed_hosts));
  return [allowed](http::Request& request, const http::Handler& next) {
    const auto host = plain_header(request, "host");
    if (!host) return http::Response::text("missing Host header\n", 400);
    if (is_allowed(*host, *allowed)) return next(request);
    log_serve.warn("rejected request with disallowed Host header",
                   {{"host", *host}, {"allowed", fmt::format("{}", *allowed)}});
    // Somebody who followed a link reads the answer in a browser, so only they get the explanation
    // in their own language.
    if (!follows_link(request)) return http::Response::text("forbidden host\n", 403);
    const Localizer localizer(negotiate_language(request.headers.find_text("accept-language").value_or("en")));
    return http::Response::text(localizer.text("web-frame-strange-host", {{"host", strip_port(*host)}}) + "\n", 403);
  };
}

// Stricter than reader_guard: even an address typed by hand is refused, since its destination is
// "document".
http::Response browser_guard(http::Request& request, const http::Handler& next) {
  if (is_cross_site(request) || is_browser_destination(request)) {
    log_serve.debug("rejected browser request to an unauthenticated server",
                    {{"path", request.path},
                     {"origin", shown(request.headers.find("origin"))},
                     {"dest", shown(request.headers.find("sec-fetch-dest"))}});
    return http::Response::text("browser request refused\n", 403);
  }
  if (is_refused_handoff(request)) {
    log_serve.debug("rejected handoff fetch without the client marker on a non-loopback host",
                    {{"host", shown(request.headers.find("host"))}});
    return http::Response::text(
        "handoff fetch refused: this server has no bearer token and was reached through a non-loopback "
        "host name or a proxy, so it accepts the handoff fetch only from current orvane hooks; re-stage "
        "them with `orvane install-hooks` (or `orvane upgrade`), or configure ORVANE_AUTH_TOKEN\n",
        403);
  }
  return next(request);
}

http::Response reader_guard(http::Request& request, const http::Handler& next) {
  // Links must be let through first, because "document" is also a browser destination and would be
  // refused by the second half.
  if (follows_link(request) || !(is_cross_site(request) || is_browser_destination(request))) return next(request);
  log_serve.debug("rejected what another site asked of a page", {{"path", request.path}});
  return http::Response::text("browser request refused\n", 403);
}

// A link to /handoff gets past the first check but is stopped by the second, as it lacks the
// marker. Here a loopback host is no excuse, unlike in browser_guard.
std::optional<http::Response> refuse_other_sites(const http::Request& request) {
  if (is_cross_site(request) && !follows_link(request)) {
    log_serve.debug("rejected what another site sent through the proxy that signs people in",
                    {{"path", request.path}, {"origin", shown(request.headers.find("origin"))}});
    return http::Response::text("request of another site refused\n", 403);
  }
  // Browsers tell nobody over plain HTTP from where they fetch.
  if (is_strange_handoff(request))
    return http::Response::text(
        "handoff fetch refused: through a proxy that signs people in, only orvane's own hooks may fetch it\n",
        403);
  return std::nullopt;
}

}  // namespace orvane

/*
 * Turns refusals of page requests into something a person can act on, and checks where a sign-in
 * may lead back to. sign_in_redirect() lets the inner handler answer first and then replaces a 401
 * by the token page or the way to the login, and a 403 that asks for a new password by the way
 * there. Other requests keep their answer.
 */
#include "web/frame/sign_in_redirect.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/text.h"
#include "base/url.h"
#include "web/frame/visit.h"

namespace orvane::web {
namespace {

bool opens_document(const http::Request& request) {
  if (request.method != "GET") return false;
  // Where the browser says what it loads, that alone decides; "accept" is asked only without it.
  if (const auto destination = request.headers.find("sec-fetch-dest"))
    return text::equal_ignoring_ascii_case(*destination, "document");
  const std::string accepted = text::ascii_lower(request.headers.find_text("accept").value_or(""));
  return accepted.find("text/html") != accepted.npos;
}

// The browser then asks for a password by itself.
bool asks_browser(const http::Response& response) {
  const std::string challenge = text::ascii_lower(response.headers.find("www-authenticate").value_or(""));
  return challenge.starts_with("basic ") || challenge.find(", basic ") != challenge.npos;
}

}  // namespace

http::Response redirect(std::string_view where) {
  // 303 makes the browser fetch the new address with GET.
  http::Response response{.status = 303};
  response.headers.add("location", where);
  return response;
}

http::Layer sign_in_redirect(std::shared_ptr<const Site> site) {
  return [site](http::Request& request, const http::Handler& next) {
    const SitePaths& paths = site->paths;
    const std::string here = paths.base + request.path + (request.query.empty() ? "" : "?" + request.query);
    http::Response response = next(request);
    if (!opens_document(request) || request.path.starts_with("/api/v1")) return response;
    if (response.status == 401 && asks_browser(response)) {
      http::Response page = token_page(Visit::of_anybody(*site, request));
      // Without this header the browser would not ask; asks_browser() has just found it.
      page.headers.add("www-authenticate", *response.headers.find("www-authenticate"));
      return page;
    }
    if (response.status == 401)
      return redirect(fmt::format("{}?next={}", paths.login(), percent_encode(here)));
    if (response.status == 403 && response.body.find("password change required") != std::string::npos)
      return redirect(paths.new_password());
    return response;
  };
}

std::string safe_next(std::string_view next, const SitePaths& paths) {
  const std::string home = paths.root.empty() ? "/" : paths.root;
  next = text::trim(next);
  const std::string_view path = next.substr(0, next.find_first_of("?#"));
  // Browsers take "//host" for another server and a backslash for a slash.
  const bool is_odd = !next.starts_with('/') || next.starts_with("//") || next.find("://") != next.npos ||
                      next.find('\\') != next.npos ||
                      std::ranges::any_of(next, [](unsigned char c) { return c < 0x20 || c == 0x7f; });
  // The slash belongs to the comparison: with the root "/memory/web", "/memory/website" is no page
  // of ours.
  if (is_odd || !(path == home || path.starts_with(paths.root + "/"))) return home;
  // Decoded first, since "%2e%2e" climbs as ".." does.
  for (const std::string_view segment : text::split(path, '/'))
    if (const std::string plain = percent_decode(segment); plain == "." || plain == "..") return home;
  return std::string(next);
}

}  // namespace orvane::web

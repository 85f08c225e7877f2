/*
 * Lets browser pages of the listed origins call a handler. A preflight from such an origin is
 * answered here and never reaches the next layer; other requests go on.
 */
#include "web/api/cors.h"

#include <algorithm>

namespace orvane::web {

http::Layer allow_origins(std::vector<std::string> origins) {
  return [origins = std::move(origins)](http::Request& request, const http::Handler& next) {
    const std::string origin(request.headers.find("origin").value_or(""));
    const bool is_allowed = std::ranges::find(origins, origin) != origins.end();
    const bool is_question = request.method == "OPTIONS" && request.headers.contains("access-control-request-method");
    http::Response response{.status = 200};
    if (is_allowed && is_question) {
      response.headers.add("access-control-allow-methods", "GET,POST,OPTIONS");
      response.headers.add("access-control-allow-headers", "authorization,content-type,if-none-match,x-csrf-token");
      response.headers.add("access-control-max-age", "600");
    } else {
      // Must precede next, so that inner layers see a listed origin as same-origin.
      if (is_allowed) request.headers.set("sec-fetch-site", "same-origin");
      response = next(request);
      if (is_allowed) response.headers.add("access-control-expose-headers", "etag");
    }
    // Added for unlisted origins too, or a cache could give one origin's answer to another.
    response.headers.add("vary", "origin, access-control-request-method, access-control-request-headers");
    if (!is_allowed) return response;
    // Echoes the origin because browsers reject a wildcard together with credentials.
    response.headers.add("access-control-allow-origin", origin);
    response.headers.add("access-control-allow-credentials", "true");
    return response;
  };
}

}  // namespace orvane::web

/*
 * Wraps file contents in a response whose content type follows from the name's ending, and gives
 * responses headers that forbid framing.
 */
#include "web/files.h"

namespace orvane::web {

http::Response file_answer(std::string_view name, std::string content) {
  static constexpr std::pair<std::string_view, std::string_view> types[] = {
      {".css", "text/css; charset=utf-8"},  {".gif", "image/gif"},
      {".html", "text/html; charset=utf-8"}, {".ico", "image/x-icon"},
      {".jpg", "image/jpeg"},               {".js", "text/javascript; charset=utf-8"},
      {".json", "application/json"},        {".map", "application/json"},
      {".mjs", "text/javascript; charset=utf-8"}, {".png", "image/png"},
      {".svg", "image/svg+xml"},            {".txt", "text/plain; charset=utf-8"},
      {".wasm", "application/wasm"},        {".webmanifest", "application/manifest+json"},
      {".webp", "image/webp"},              {".woff", "font/woff"},
      {".woff2", "font/woff2"}};
  http::Response response{.body = std::move(content)};
  // Stays for endings that aren't in the table. The comparison minds case, so "LOGO.PNG" gets this
  // type too.
  std::string_view type = "application/octet-stream";
  for (const auto& [ending, known] : types)
    if (name.ends_with(ending)) type = known;
  response.headers.add("content-type", type);
  return response;
}

http::Response not_framed(http::Request& request, const http::Handler& next) {
  http::Response response = next(request);
  // The headers are checked after the handler has run, so one that set its own policy keeps it.
  // The two are filled in separately: a handler with its own content-security-policy still gets
  // DENY.
  if (!response.headers.contains("x-frame-options")) response.headers.add("x-frame-options", "DENY");
  if (!response.headers.contains("content-security-policy"))
    response.headers.add("content-security-policy", "frame-ancestors 'none'");
  return response;
}

}  // namespace orvane::web

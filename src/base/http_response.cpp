#include "base/http_response.h"

#include <fmt/format.h>

#include "base/time.h"

namespace orvane::http {

Response Response::json(const json::Value& value, int status) {
  Response response{.status = status, .body = json::write(value)};
  response.headers.add("content-type", "application/json");
  return response;
}

Response Response::text(std::string_view text, int status) {
  Response response{.status = status, .body = std::string(text)};
  response.headers.add("content-type", "text/plain; charset=utf-8");
  return response;
}

std::uint64_t Response::length() const {
  return file ? file->size() : body.size();
}

std::string Response::head(std::uint64_t length, bool keep_alive) const {
  std::string head = fmt::format("HTTP/1.1 {} {}\r\n", status, reason(status));
  head += fmt::format("date: {}\r\n", http_date(now_micros()));
  for (const auto& [name, value] : headers) {
    head.append(name).append(": ");
    // A line break in a value would begin a header, or an answer, of the caller's making.
    for (const char c : value) head += c == '\r' || c == '\n' ? ' ' : c;
    head.append("\r\n");
  }
  // An event stream ends with its connection, and so has no length.
  if (status != 204 && status != 304 && !events)
    head += fmt::format("content-length: {}\r\n", length);
  if (!keep_alive) head += "connection: close\r\n";
  return head + "\r\n";
}

}  // namespace orvane::http

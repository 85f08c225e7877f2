#include "base/http_input.h"

#include <fmt/format.h>

#include "base/text.h"

namespace orvane::http {

std::optional<Response> refuse_other_than_json(const Request& request) {
  const std::string_view type = request.headers.find("content-type").value_or("");
  if (text::equal_ignoring_ascii_case(text::trim(type.substr(0, type.find(';'))), "application/json"))
    return std::nullopt;
  return Response::text("Expected request with `Content-Type: application/json`", 415);
}

Response refuse_json(const json::ParseError& error) {
  return Response::text(fmt::format("Failed to parse the request body as JSON: {}", error.what()), 400);
}

Response refuse_query(const record::Error& error) {
  return Response::text(fmt::format("Failed to deserialize query string: {}", error.what()), 400);
}

Response refuse_body(const record::Error& error) {
  return Response::text(fmt::format("Failed to deserialize the JSON body into the target type: {}{}{}",
                                    error.where(), error.where().empty() ? "" : ": ", error.what()),
                        422);
}

}  // namespace orvane::http

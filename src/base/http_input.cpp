/*
 * Turns a request body into a filled record, or into the answer that tells the caller why it can't
 * be. The body passes its content type (415), then JSON syntax (400), then the fit to the record
 * (422), and the first failure decides. An empty optional means success.
 */
#include "base/http_input.h"

#include <fmt/format.h>

#include "base/text.h"

namespace orvane::http {

std::optional<Response> refuse_other_than_json(const Request& request) {
  const std::string_view header = request.headers.find("content-type").value_or("");
  // Parameters are cut off at the first semicolon, so "Application/JSON; charset=utf-8" compares
  // as "application/json". A missing header becomes empty text and is refused.
  const std::string type = text::ascii_lower(text::trim(header.substr(0, header.find(';'))));
  // "application/vnd.example+json" is some too.
  if (type == "application/json" || (type.starts_with("application/") && type.ends_with("+json"))) return std::nullopt;
  return Response::text("Expected request with `Content-Type: application/json`", 415);
}

std::optional<Response> read_body(const Request& request, const record::Table& table, void* input,
                                  record::Source source) try {
  if (auto refusal = refuse_other_than_json(request)) return refusal;
  table.read(json::parse(request.body, json::RepeatedKeys::refused), input, source);
  return std::nullopt;
} catch (const json::ParseError& error) {
  return refuse_json(error);
} catch (const record::Error& error) {
  return refuse_body(error);
}

Response refuse_json(const json::ParseError& error) {
  return Response::text(fmt::format("Failed to parse the request body as JSON: {}", error.what()), 400);
}

Response refuse_query(const record::Error& error) {
  return Response::text(fmt::format("Failed to deserialize query string: {}", error.what()), 400);
}

Response refuse_body(const record::Error& error) {
  // An error without a place also drops the colon that would follow it.
  return Response::text(fmt::format("Failed to deserialize the JSON body into the target type: {}{}{}",
                                    error.where(), error.where().empty() ? "" : ": ", error.what()),
                        422);
}

}  // namespace orvane::http

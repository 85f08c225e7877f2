// Answers to requests whose input can't be read. They say what to change.
#pragma once

#include <optional>

#include "base/exact_source.h"
#include "base/http_router.h"
#include "base/json.h"

namespace orvane::http {

// Nothing when the body is said to be JSON.
std::optional<Response> refuse_other_than_json(const Request& request);
Response refuse_json(const json::ParseError& error);

// Reads a JSON body. Returns the answer to one that does not fit the record. Whoever sends a body wants something done,
// so members that the record doesn't know are refused; `record::Source::json` skips them, for programs that may be newer
// than this one and only report.
std::optional<Response> read_body(const Request& request, const record::Table& table, void* input,
                                  record::Source source = record::exact);

// For what does not fit its record.
Response refuse_query(const record::Error& error);
Response refuse_body(const record::Error& error);

}  // namespace orvane::http

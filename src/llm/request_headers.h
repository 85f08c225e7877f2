// Headers that users add to every request, for a gateway in front of a provider: "Name: Value" or
// "Name=Value".
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/http.h"

namespace orvane::llm {

// Sets them over those that are there. `label` names the list in messages. Throws an LlmError for
// an entry that is no header, or one that a provider sets itself.
void add_headers(http::Headers& headers, std::string_view label,
                 const std::vector<std::string>& entries);

}  // namespace orvane::llm

// Services and proxies repeat in their refusals what they were sent. People other than the one who
// asked read those, in the status and in stored errors.
#pragma once

#include <string>
#include <string_view>

#include "base/http.h"

namespace orvane::llm {

// Leaves out the keys, and whatever else the headers of the request hold that is not for everybody.
std::string without_credentials(std::string text, const http::Headers& sent);

// Leaves out what `text` repeats of the texts in `question`, the body of the request: word for
// word, as JSON, as JSON within JSON, or in another language's way of writing it.
std::string without_question(std::string_view text, std::string_view question);

}  // namespace orvane::llm

// Whose words a page has, as its file tells it:
//
//   generated:
//     by: process:orvane/1.0
//     trust: tool_result
//     text: 5d41402abc4b
//
// The database knows it too. But a wiki outlives its database and is cloned to other machines, and
// a web page's advice must not count as its user's word there. Where people change anything in the
// page, `text` no longer fits, and the page is theirs.
#pragma once

#include <optional>
#include <string_view>

#include "base/json.h"
#include "core/page.h"

namespace orvane::page_origin {

// What was written by the server, trusted as `trust` says; `is_accepted` by a person who has read
// it. What people wrote gets no mark, and loses the one that it had.
void mark(json::Value& frontmatter, std::string_view body, TrustClass trust, bool is_accepted);

// Whether the file says who wrote it, perhaps before people changed it.
bool is_marked(const json::Value& frontmatter);

// How far the text may be trusted. Nothing where the file does not say, or people have changed it.
std::optional<TrustClass> trust(const json::Value& frontmatter, std::string_view body);

// Whether nobody has changed or accepted what the server wrote.
bool is_by_server_alone(const json::Value& frontmatter, std::string_view body);

// For comparing what two pages say.
void remove(json::Object& generated);

}  // namespace orvane::page_origin

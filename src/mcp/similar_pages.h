// Tells an agent which pages look like the one that it makes, so that it can merge them.
#pragma once

#include <string>

#include "base/json.h"
#include "mcp/tool_context.h"

namespace orvane::mcp {

// What the page is about, in a few words to search for. Empty for pages that have many of their
// kind: summaries of sessions, slots, reports.
std::string topic_of(const PageWrite& page);

// At most three other pages of the project. Empty when the search fails: the page is written.
json::Array similar_pages(const WikiFile& page, const std::string& topic,
                          const ToolContext& context);

}  // namespace orvane::mcp

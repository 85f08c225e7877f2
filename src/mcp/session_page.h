// Pages that agents write from what a session recorded, in place of the server's own consolidation.
#pragma once

#include <string>
#include <string_view>

#include "mcp/page_tools.h"
#include "store/sessions/sessions.h"

namespace orvane::mcp {

// The session that a writer cites. It must be one of the project, and the page not pinned.
sessions::Session cited_session(const Uuid& id, const PageProject& project, std::string_view path,
                                const ToolContext& context);

// The page that sums a session up, sessions/<id>.md, says so in its frontmatter.
void stamp(json::Value& frontmatter, const sessions::Session& session);

// ...and has a title that no other page has.
void entitle(PageWrite& page, const sessions::Session& session, const ToolContext& context);

// After that page was written, nobody else needs to write it.
void settle_consolidation(const sessions::Session& session, const ToolContext& context);

}  // namespace orvane::mcp

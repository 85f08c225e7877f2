// What rules make of a session's page.
#pragma once

#include "knowledge/sessions/story.h"
#include "store/sessions/sessions.h"
#include "wiki/wiki.h"

namespace orvane::knowledge {

PageWrite session_page_text(const sessions::Session& session, const SessionStory& story);

// Of how many events such a text tells. Nothing where that line is missing: the text is somebody's
// own.
std::optional<std::int64_t> events_told(std::string_view body);

}  // namespace orvane::knowledge

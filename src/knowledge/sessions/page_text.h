// What rules make of a session's page.
#pragma once

#include "knowledge/sessions/story.h"
#include "store/sessions/sessions.h"
#include "wiki/wiki.h"

namespace orvane::knowledge {

PageWrite session_page_text(const sessions::Session& session, const SessionStory& story);

}  // namespace orvane::knowledge

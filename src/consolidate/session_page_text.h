// What rules make of a session's page.
#pragma once

#include "consolidate/session_story.h"
#include "store/sessions.h"
#include "wiki/wiki.h"

namespace orvane::consolidate {

PageWrite session_page_text(const sessions::Session& session, const SessionStory& story);

}  // namespace orvane::consolidate

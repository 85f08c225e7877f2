// The page that every session with work has in the wiki, sessions/<id>.md, until an agent or a model
// writes a better one.
#pragma once

#include "hooks/session_story.h"
#include "store/sessions.h"
#include "wiki/wiki.h"

namespace orvane::hooks {

PageWrite session_page(const sessions::Session& session, const SessionStory& story);

// Its path, if the session has one.
std::optional<std::string> find_session_page(db::Connection& db, const observations::Part& session);

// Whether somebody gave the page a text of their own.
bool is_written_by_hand(const pages::Page& page);

}  // namespace orvane::hooks

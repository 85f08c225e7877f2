// The page that every session with work has in the wiki, sessions/<id>.md. Rules write it, until an agent
// or a model writes a better one.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "consolidate/session_story.h"
#include "store/sessions.h"
#include "wiki/wiki.h"

namespace orvane::consolidate {

struct SessionPage {
  SessionStory story{};
  std::int64_t observations = 0;  // of the session, that the story covers
  std::optional<Uuid> version{};  // the latest; none where the wiki refuses the page
  bool is_new = false;            // that version was written just now, and waits for a commit
};

// Lets the page tell all that happened until now. It stays as it is where is_written_by_hand. Fails only
// where the database does.
SessionPage write_session_page(Wiki& wiki, const sessions::Session& session);

// Its path, if the session has one.
std::optional<std::string> find_session_page(db::Connection& db, const observations::Part& session);

// Whether somebody gave the page a text of their own.
bool is_written_by_hand(const pages::Page& page);

}  // namespace orvane::consolidate

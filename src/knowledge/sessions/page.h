// The page that every session with work has in the wiki, sessions/<id>.md. Rules write it, until an
// agent or a model writes a better one.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "knowledge/sessions/story.h"
#include "store/sessions/sessions.h"
#include "wiki/wiki.h"

namespace orvane::knowledge {

struct SessionPage {
  SessionStory story{};
  std::int64_t observations = 0;  // of the session, that the story covers
  std::optional<Uuid> version{};  // the latest; none where the wiki refuses the page
  bool is_new = false;            // that version was written just now, and waits for a commit
  bool is_by_model = false;       // which has to tell what came since, too
};

// Lets the page tell all that happened until now. What people have changed in it stays as they
// wrote it, and gets only what is new; one that is_taken_over stays as it is. Fails where the page
// can't be written for now: the session stays open then, and whoever ends it tries again.
SessionPage write_session_page(Wiki& wiki, const sessions::Session& session);

// Its path, if the session has one.
std::optional<std::string> find_session_page(db::Connection& db, const observations::Part& session);

// Whether rules have no say in the page any more: it is pinned, or a person, an agent or a model
// wrote it anew.
bool is_taken_over(const pages::Page& page);

// Whether a model has no say in it either: it is pinned, an agent wrote it, or a person did or
// changed it.
bool is_own_work(db::Connection& db, const sessions::Session& session, const pages::Page& page);

// The few lines that a person has added to what rules wrote, if nothing else was done with the
// page. A model may write the rest anew.
std::optional<std::string> person_note(db::Connection& db, const sessions::Session& session,
                                       const pages::Page& page);

}  // namespace orvane::knowledge

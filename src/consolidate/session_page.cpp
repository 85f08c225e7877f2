/*
 * Writes a session's wiki page by rules, unless somebody gave it a text of their own.
 * write_session_page takes the story, the title and the latest version from one read, then hands
 * the text to the wiki together with the version it saw, so that a page changed in between comes
 * back as a conflict instead of being overwritten. look_at supplies that snapshot, and
 * is_written_by_hand decides whether to write at all.
 */
#include "consolidate/session_page.h"

#include "base/error.h"
#include "base/log.h"
#include "consolidate/session_page_text.h"
#include "core/page_path.h"
#include "store/page_listing.h"

namespace orvane::consolidate {
namespace {

constexpr log::Target log_pages{"orvane_consolidate::session_page"};

struct Found {
  SessionPage written;
  bool is_by_hand = false;
};

// What there is to tell, and the page as it is.
Found look_at(db::Connection& db, const sessions::Session& session) {
  Found found{{.story = session_story(db, {session.id, session.scope}),
               .observations = sessions::count_observations(db, session.id)}};
  std::string& title = found.written.story.title;
  title = pages::session_title(db, session.scope, session.id, title);
  if (const auto page = pages::latest(db, session.scope, page_path::of_session(session.id))) {
    found.written.version = page->id;
    found.is_by_hand = is_written_by_hand(*page);
  }
  return found;
}

}  // namespace

SessionPage write_session_page(Wiki& wiki, const sessions::Session& session) {
  // At most two rounds: a conflict in the first reads everything again, which also notices a text
  // written by hand meanwhile. A conflict in the second, where tries_left is 1, returns the other
  // writer's version with is_new still false.
  for (int tries_left = 2;; --tries_left) {
    // This read stands outside the try, so its exceptions reach the caller.
    Found found = wiki.store().read([&](db::Connection& db) { return look_at(db, session); });
    SessionPage& written = found.written;
    if (found.is_by_hand) return written;
    try {
      const Wiki::Outcome outcome = wiki.write_all(
          {{session_page_text(session, written.story), pages::Seen{written.version}}},
          {.actor = session.actor()});
      if (const auto* versions = std::get_if<std::vector<Uuid>>(&outcome)) {
        // One page went in, so the first version is its own.
        written.version = versions->front();
        written.is_new = true;
        return written;
      }
      // Somebody else has just written it, perhaps by hand.
      if (tries_left == 1) {
        written.version = std::get<pages::Conflict>(outcome).latest;
        return written;
      }
    } catch (const std::exception& error) {
      // The session must end even where its page is refused.
      log_pages.warn("session page could not be written",
                     {{"session", session.id.text()}, {"error", describe(error)}});
      written.version.reset();
      return written;
    }
  }
}

std::optional<std::string> find_session_page(db::Connection& db, const observations::Part& session) {
  std::string path = page_path::of_session(session.session);
  // The condition is evaluated before the move, so latest_id still sees the whole path.
  return pages::latest_id(db, session.scope, path) ? std::optional(std::move(path)) : std::nullopt;
}

bool is_written_by_hand(const pages::Page& page) {
  const json::Value* consolidated = json::find(page.frontmatter, "consolidated");
  return page.pinned || (consolidated && *consolidated == true) ||
         json::text_of(page.frontmatter, "consolidated_by") == "agent";
}

}  // namespace orvane::consolidate

#include "knowledge/sessions/page.h"

#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "core/page_path.h"
#include "core/session_page.h"
#include "knowledge/sessions/carry_over.h"
#include "knowledge/sessions/page_text.h"
#include "knowledge/whose_page.h"
#include "store/pages/listing.h"
#include "store/sessions/sources.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_pages{"orvane_consolidate::session_page"};

struct Found {
  SessionPage written;
  std::optional<PageWrite> text{};  // that the page should have; none where it stays as it is
};

PageWrite text_as_of(db::Connection& db, const sessions::Session& session, SessionStory& story,
                     PageForm form = PageForm::words) {
  story.title = pages::session_title(db, session.scope, session.id, story.title);
  return session_page_text(session, story, form);
}

// Each property that says what the rules said last follows them. All others are somebody's own.
json::Value with_news(const json::Object& before, const json::Object& after, json::Value edited) {
  json::Object& own = edited.get_object();
  for (const auto& [name, value] : after) {
    const json::Value* earlier = before.if_contains(name);
    const json::Value* present = own.if_contains(name);
    if (earlier ? present && *present == *earlier : !present) own[name] = value;
  }
  // Whose page it is no one changes; tools that write pages know nothing of it.
  for (const char* name : {"session_id", "agent"}) own[name] = after.at(name);
  // It repeats the summary, and comes back with it.
  const json::Value* summary = before.if_contains("summary");
  if (const json::Value* told = own.if_contains("description");
      told && summary && *told == *summary)
    own.erase("description");
  return edited;
}

// What the rules wrote when the page got its last news. Nothing for a page of somebody else, or one
// to which somebody gave another title.
std::optional<std::string> text_by_rules(db::Connection& db, const sessions::Session& session,
                                         const pages::Page& page) {
  const auto told = session_page::events_told(page.body);
  if (!told) return std::nullopt;
  SessionStory story = session_story(db, {session.id, session.scope}, told);
  // Other pages may have had that title then, or have it now.
  if (!page.title.starts_with(text::trim(story.title))) return std::nullopt;
  story.title = page.title;
  return session_page_text(session, story, form_of(page.body)).body;
}

// What there is to tell, and the page as it is.
Found look_at(db::Connection& db, const sessions::Session& session) {
  const observations::Part part{session.id, session.scope};
  Found found{{.story = session_story(db, part, observations::count(db, part)),
               .observations = sessions::count_observations(db, session.id)}};
  PageWrite text = text_as_of(db, session, found.written.story);
  if (auto page = pages::latest(db, session.scope, text.path)) {
    found.written.version = page->id;
    found.written.is_by_model = is_by_model(*page) && !page->pinned;
    if (is_taken_over(*page)) return found;
    SessionStory earlier = session_story(db, part, session_page::events_told(page->body));
    const PageWrite before = text_as_of(db, session, earlier, form_of(page->body));
    text.body = carry_over(before.body, text.body, page->body);
    text.frontmatter = with_news(before.frontmatter.get_object(), text.frontmatter.get_object(),
                                 std::move(page->frontmatter));
    text.tier = page->tier;
  }
  found.text = std::move(text);
  return found;
}

// Anything else passes: a full disk, a webhook that does not answer.
bool is_refusal(const std::exception& error) {
  if (const auto* refused = find_in_chain<AdmissionError>(error))
    return refused->kind() == AdmissionError::Kind::refused;
  const auto* store = find_in_chain<StoreError>(error);
  return store && store->kind() == StoreError::Kind::session_purged;
}

}  // namespace

SessionPage write_session_page(Wiki& wiki, const sessions::Session& session) {
  for (int tries_left = 3;; --tries_left) {
    Found found = wiki.store().read([&](db::Connection& db) { return look_at(db, session); });
    SessionPage& written = found.written;
    if (!found.text) return written;
    try {
      const Wiki::Outcome outcome = wiki.write_all(
          {{*std::move(found.text), pages::Seen{written.version}}}, {.actor = session.actor()},
          [&](db::Connection& db, const std::vector<Uuid>&) { sources::require(db, session.scope, {&session.id, 1}); });
      if (const auto* versions = std::get_if<std::vector<Uuid>>(&outcome)) {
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
      if (!is_refusal(error)) throw;
      // The session must end all the same.
      log_pages.warn("session page could not be written",
                     {{"session", session.id.text()}, {"error", describe(error)}});
      written.version.reset();
      return written;
    }
  }
}

std::optional<std::string> find_session_page(db::Connection& db,
                                             const observations::Part& session) {
  std::string path = page_path::of_session(session.session);
  return pages::latest_id(db, session.scope, path) ? std::optional(std::move(path)) : std::nullopt;
}

bool is_taken_over(const pages::Page& page) {
  return page.pinned || is_by_agent(page) || is_by_model(page) || !session_page::events_told(page.body);
}

bool is_own_work(db::Connection& db, const sessions::Session& session, const pages::Page& page) {
  if (page.pinned || is_by_agent(page)) return true;
  if (is_by_model(page)) return !is_by_model_alone(db, page);
  const auto written = text_by_rules(db, session, page);
  return !written || text::trim(*written) != text::trim(page.body);
}

std::optional<std::string> person_note(db::Connection& db, const sessions::Session& session,
                                       const pages::Page& page) {
  constexpr std::size_t longest = 2000;
  if (is_taken_over(page)) return std::nullopt;
  const auto written = text_by_rules(db, session, page);
  auto note = written ? added_to(*written, page.body) : std::nullopt;
  return note && !note->empty() && note->size() <= longest ? note : std::nullopt;
}

}  // namespace orvane::knowledge

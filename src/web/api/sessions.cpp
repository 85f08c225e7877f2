/*
 * Lists the sessions of a project and the observations of one session as JSON. Each handler reads
 * its query into a record whose member defaults apply to what is left out, bounds the numbers, and
 * runs its lookups in one store read. The answers repeat the paging values, with limits as applied
 * rather than as asked, so that a client can work out its next offset.
 */
#include <algorithm>

#include "base/text.h"
#include "core/clip.h"
#include "store/sessions/listing.h"
#include "store/sessions/observation_listing.h"
#include "web/api/api.h"

namespace orvane::web::api {
namespace {

// Open sessions are left out unless the query asks for them.
struct SessionsQuery {
  bool include_open = false;
  std::uint64_t offset = 0;
  std::uint64_t limit = 20;

  static const record::Table& table() {
    using Q = SessionsQuery;
    static const auto table = record::Table::of<Q>(
        "SessionsQuery", {record::defaulted<&Q::include_open>("include_open"), record::defaulted<&Q::offset>("offset"),
                          record::defaulted<&Q::limit>("limit")});
    return table;
  }
};

struct ObservationsQuery {
  std::uint64_t limit = 50;
  std::uint64_t offset = 0;
  std::string order;
  std::string kinds;
  std::optional<std::string> q;
  std::uint64_t body_max_chars = 4000;

  static const record::Table& table() {
    using Q = ObservationsQuery;
    static const auto table = record::Table::of<Q>(
        "ObservationsQuery", {record::defaulted<&Q::limit>("limit"), record::defaulted<&Q::offset>("offset"),
                              record::defaulted<&Q::order>("order"), record::defaulted<&Q::kinds>("kinds"),
                              record::optional<&Q::q>("q"), record::defaulted<&Q::body_max_chars>("body_max_chars")});
    return table;
  }
};

// An empty text means oldest first, which is how the default of the order member gets its meaning.
// Case is ignored, so "DESC" works.
observations::Order order_of(std::string_view text) {
  text = text::trim(text);
  if (text.empty() || text::equal_ignoring_ascii_case(text, "asc")) return observations::Order::oldest_first;
  if (text::equal_ignoring_ascii_case(text, "desc")) return observations::Order::newest_first;
  throw Refusal(400, fmt::format("unknown order: {} (expected asc or desc)", text));
}

// Blank pieces are skipped and one unknown name refuses the whole list. An empty text gives an
// empty list; repeated names stay repeated.
std::vector<HookEvent> kinds_of(std::string_view text) {
  std::vector<HookEvent> kinds;
  for (const std::string_view piece : text::split(text, ',')) {
    const std::string_view name = text::trim(piece);
    if (name.empty()) continue;
    const auto kind = record::find<HookEvent>(name);
    if (!kind) throw Refusal(400, fmt::format("unknown observation kind: {}", name));
    kinds.push_back(*kind);
  }
  return kinds;
}

}  // namespace

json::Value sessions(const Visit& visit) {
  const auto query = visit.query<SessionsQuery>();
  const std::uint64_t limit = bounded(query.limit, 100);
  const auto found = visit.site.store.read([&](db::Connection& db) {
    // The project is resolved within the same read as the listing, from the visit's own path and
    // viewer.
    return sessions::list(db, project(db, visit).ids, visit.reader.sessions,
                          {.state = query.include_open ? sessions::State::any : sessions::State::ended},
                          static_cast<std::int64_t>(limit), static_cast<std::int64_t>(query.offset));
  });
  // The limit here is the bounded one, while the offset is returned just as it was given.
  return {{"sessions", record::to_json(found)}, {"offset", query.offset}, {"limit", limit}};
}

json::Value observations(const Visit& visit) {
  const auto query = visit.query<ObservationsQuery>();
  const std::string_view given = visit.request.parameter("session");
  const auto id = Uuid::parse(given);
  if (!id) throw Refusal(400, fmt::format("invalid session id: {}", given));
  // Kinds and order are parsed before the store is read, so a bad one is refused without touching
  // the database.
  const observations::Query wanted{.kinds = kinds_of(query.kinds),
                                   .text = query.q,
                                   .order = order_of(query.order),
                                   .limit = static_cast<std::int64_t>(bounded(query.limit, 200)),
                                   .offset = static_cast<std::int64_t>(query.offset)};
  // Kept between 200 and 16384: a wish for 0 gives 200, one for 50000 gives 16384.
  const std::uint64_t longest = std::clamp<std::uint64_t>(query.body_max_chars, 200, 16'384);
  // Declared outside because the read returns the page, and the session is needed for the answer
  // as well.
  std::optional<sessions::Entry> session;
  auto page = visit.site.store.read([&](db::Connection& db) {
    const Scope scope = project(db, visit).ids;
    session = sessions::entry(db, scope, visit.reader.sessions, *id);
    // The session is looked up within the project's scope and the reader's view of sessions. When
    // that finds nothing the answer is 404, and throwing here also skips the listing.
    if (!session) throw Refusal(404, fmt::format("session '{}' not found", id->text()));
    return observations::list(db, {*id, scope}, wanted, stopwords(visit.site.config.search.fts.stopwords));
  });
  // Bodies are shortened after the read has ended, so this work doesn't prolong it.
  for (observations::Entry& entry : page.entries) entry.body = clip(entry.body, longest, "body");
  // The session can be dereferenced here, since the read above throws when it is empty.
  return {{"session", record::to_json(*session)},
          {"observations", record::to_json(page.entries)},
          {"total", page.total},
          {"offset", query.offset},
          {"limit", wanted.limit},
          {"order", wanted.order == observations::Order::newest_first ? "desc" : "asc"},
          {"body_max_chars", longest},
          {"elided_other_scope", page.elsewhere}};
}

}  // namespace orvane::web::api

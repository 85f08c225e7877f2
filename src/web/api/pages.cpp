/*
 * Answers requests about pages: the recent ones or a feed of changes, one page with its text and
 * links, and its versions with a diff. Guides and the state of features are answered here too.
 * Handlers that need the store check their parameters first, resolve the project inside the read,
 * and build the JSON after it. The feed keeps nothing on the server: a Cursor carries the project,
 * the starting bound and the last page given, and changes checks them when the cursor comes back.
 */
#include <algorithm>

#include "base/digest.h"
#include "core/page_path.h"
#include "store/pages/links.h"
#include "store/pages/listing.h"
#include "web/api/api.h"
#include "web/pages/features.h"
#include "web/pages/guides.h"
#include "web/pages/page_changes.h"
#include "wiki/line_changes.h"
#include "wiki/page_reading.h"

namespace orvane::web::api {
namespace {

// --- What changed ----------------------------------------------------------------------------------

struct RecentQuery {
  // Either this or a cursor turns the request into a feed; without both, recent lists the latest
  // pages.
  std::optional<std::string> updated_since;
  std::optional<std::string> cursor;
  std::uint64_t limit = 10;

  static const record::Table& table() {
    using Q = RecentQuery;
    static const auto table = record::Table::of<Q>(
        "RecentQuery", {record::optional<&Q::updated_since>("updated_since"), record::optional<&Q::cursor>("cursor"),
                        record::defaulted<&Q::limit>("limit")});
    return table;
  }
};

// Where a feed goes on. Programs send it back as it came.
struct Cursor {
  // Lets changes refuse a cursor that was made for another project.
  Uuid project;
  // The bound the feed began with. It is copied unchanged from cursor to cursor, so that an
  // updated_since sent along can be checked against it.
  std::string since;
  std::string updated_at;  // of the last page that was given
  // Marks the place together with updated_at, since several pages can share one time.
  std::string path;

  static const record::Table& table() {
    using C = Cursor;
    static const auto table = record::Table::of<C>(
        "RecentCursor", {record::required<&C::project>("project"), record::required<&C::since>("since"),
                         record::required<&C::updated_at>("updated_at"), record::required<&C::path>("path")});
    return table;
  }
  // The base64url alphabet has no plus or slash, so the cursor fits into a query string without
  // escaping them.
  std::string text() const {
    const std::string json = json::write(record::to_json(*this));
    return digest::base64url({reinterpret_cast<const std::uint8_t*>(json.data()), json.size()});
  }
  // Undoes text(). The argument is a copy because it is rewritten in place, back to the standard
  // base64 alphabet.
  static Cursor parse(std::string text) {
    try {
      std::ranges::replace(text, '-', '+');
      std::ranges::replace(text, '_', '/');
      // Restores the padding up to a multiple of four: 10 characters get two signs, 11 get one,
      // and 12 get none thanks to the outer remainder.
      text.append((4 - text.size() % 4) % 4, '=');
      return record::from_json<Cursor>(json::parse(digest::from_base64(text).value_or("")));
    } catch (const std::exception&) {
      // Whichever step of the decoding threw, the program gets one 400 and no internal error.
      throw Refusal(400, "invalid recent cursor");
    }
  }
};

// Insists on a T after the ten characters of the date, so "2024-05-01 10:00:00Z" with a space is
// refused before it is parsed. The length test comes first because it guards the index.
Micros time_of(const std::string& text) {
  const auto time = text.size() > 10 && (text[10] == 'T' || text[10] == 't') ? parse_rfc3339(text) : std::nullopt;
  if (!time) throw Refusal(400, "invalid RFC3339 timestamp");
  return *time;
}

// Needs a cursor or updated_since in the query, because one of them is dereferenced for the bound,
// and a limit of at least 1, because the last remaining row is read for the next cursor.
json::Value changes(const Visit& visit, const RecentQuery& query, std::int64_t limit) {
  std::optional<Cursor> cursor;
  if (query.cursor) cursor = Cursor::parse(*query.cursor);
  const Micros since = time_of(cursor ? cursor->since : *query.updated_since);
  // Compares times and not texts, so two spellings of the same moment do not conflict.
  if (cursor && query.updated_since && time_of(*query.updated_since) != since)
    throw Refusal(400, "conflicting recent cursor bounds");
  Scope scope{};
  std::vector<pages::Heading> found = visit.site.store.read([&](db::Connection& db) {
    scope = project(db, visit).ids;
    // Can't be checked earlier, as the project's id is known only once its names are resolved.
    if (cursor && cursor->project != scope.project) throw Refusal(400, "recent cursor does not match scope");
    const auto after = cursor ? std::optional<std::string_view>(cursor->path) : std::nullopt;
    // The first request starts at since without a path, later ones at the last page given. One
    // page more than wanted is asked for, to learn whether others follow.
    return pages::changed_since(db, scope, visit.reader, cursor ? time_of(cursor->updated_at) : since, after,
                                limit + 1);
  });
  json::Value next = nullptr;
  // With a limit of 10, eleven pages found means that the last is dropped and the cursor names the
  // tenth. Ten or fewer leave next_cursor null, which ends the feed.
  if (std::ssize(found) > limit) {
    found.pop_back();
    next = Cursor{scope.project, rfc3339(since), rfc3339(found.back().updated_at), found.back().path}.text();
  }
  json::Array rows;
  for (const pages::Heading& page : found) rows.push_back(entry(page));
  return {{"pages", std::move(rows)}, {"next_cursor", std::move(next)}};
}

// --- One page --------------------------------------------------------------------------------------

json::Value author(const pages::Author& author) {
  json::Object person = {{"username", author.username}};
  // Name and email are left out when unset, not written as null.
  if (author.name) person["name"] = *author.name;
  if (author.email) person["email"] = *author.email;
  return person;
}

json::Array linked(const links::LinkedPages& pages) {
  json::Array rows;
  for (const links::LinkedPage& page : pages.pages)
    rows.push_back({{"path", page.path},
                    {"title", page.title},
                    {"kind", page.kind},
                    {"workspace", page.workspace},
                    {"project", page.project}});
  return rows;
}

// Stops ill-formed paths with 400 before the store or the wiki files are asked for them.
std::string_view path_of(const Visit& visit) {
  const std::string_view path = visit.request.parameter("path");
  if (const auto fault = page_path::form_fault(path)) throw Refusal(400, fmt::format("invalid path: {}", *fault));
  return path;
}

json::Value change(const wiki::TextDiff& diff) {
  json::Array hunks;
  for (const wiki::DiffHunk& hunk : diff.hunks) {
    json::Array lines;
    for (const wiki::DiffLine& line : hunk.lines) lines.push_back({{"op", std::string(1, line.op)}, {"text", line.text}});
    hunks.push_back({{"old_start", hunk.old_start},
                     {"old_len", hunk.old_lines},
                     {"new_start", hunk.new_start},
                     {"new_len", hunk.new_lines},
                     {"lines", std::move(lines)}});
  }
  // "same" is tested first; otherwise a refusal text means that no comparison was made, and it is
  // passed on as the reason.
  json::Object answer = {{"status", diff.is_same ? "same" : diff.refusal.empty() ? "changed" : "too_large"}};
  if (!diff.refusal.empty()) answer["reason"] = diff.refusal;
  answer["truncated"] = diff.is_cut;
  answer["hunks"] = std::move(hunks);
  return answer;
}

}  // namespace

json::Value recent(const Visit& visit) {
  const auto query = visit.query<RecentQuery>();
  const auto limit = static_cast<std::int64_t>(bounded(query.limit, 100));
  // The shape of the answer changes here: a feed is an object with pages and next_cursor, the
  // plain list a bare array.
  if (query.cursor || query.updated_since) return changes(visit, query, limit);
  json::Array rows;
  for (const pages::Preview& page : visit.site.store.read([&](db::Connection& db) {
         return pages::recent(db, project(db, visit).ids, visit.reader, {}, limit);
       }))
    rows.push_back(entry(page));
  return rows;
}

json::Value page(const Visit& visit) {
  const std::string_view path = path_of(visit);
  links::Neighbours neighbours;
  // The neighbours are fetched only after the page is found for this reader, so a page that can't
  // be read gives 404 and not its links.
  const pages::Detail found = visit.site.store.read([&](db::Connection& db) {
    const Scope scope = project(db, visit).ids;
    auto page = pages::detail(db, scope, path, visit.reader);
    if (!page) throw Refusal(404, "page not found");
    neighbours = links::neighbours(db, scope, path, visit.reader);
    return *std::move(page);
  });
  // The store supplies the facts about the page, its file the text. Text that is marked as coming
  // from the store is refused like a missing file.
  const auto text = wiki::read_page(visit.site.wiki, {found.scope, std::string(path)});
  if (!text || text->is_from_store) throw Refusal(404, "page file not found");
  // Comes after the refusals, so that a request that failed isn't reported as a read.
  visit.has_read(found.id);
  json::Object answer = {{"id", found.id.text()},
                         {"workspace", found.workspace},
                         {"project", found.project},
                         {"path", found.path},
                         {"title", found.title},
                         {"kind", found.kind},
                         {"tier", record::name(found.tier)},
                         {"pinned", found.pinned},
                         {"created_at", rfc3339(found.created_at)},
                         {"updated_at", rfc3339(found.updated_at)},
                         {"supersedes", found.supersedes_path ? json::Value(*found.supersedes_path) : nullptr},
                         {"frontmatter", text->frontmatter},
                         {"body_markdown", text->body},
                         {"links", linked(neighbours.links)},
                         {"backlinks", linked(neighbours.backlinks)}};
  // The key is missing without an author, whereas supersedes is always there and may be null.
  if (found.author) answer["author"] = author(*found.author);
  return answer;
}

json::Value history(const Visit& visit) {
  struct Query {
    std::optional<Uuid> from, to;
    std::uint64_t limit = 50;
    std::uint64_t offset = 0;

    static const record::Table& table() {
      using Q = Query;
      static const auto table = record::Table::of<Q>(
          "HistoryQuery", {record::optional<&Q::from>("from").also_as(absent_if_blank),
                           record::optional<&Q::to>("to").also_as(absent_if_blank),
                           record::defaulted<&Q::limit>("limit"), record::defaulted<&Q::offset>("offset")});
      return table;
    }
  };
  const auto query = visit.query<Query>();
  const std::string_view path = path_of(visit);
  const std::uint64_t limit = bounded(query.limit, 200);
  const PageChanges found = visit.site.store.read([&](db::Connection& db) {
    auto changes =
        page_changes(db, visit, project(db, visit), path, {query.from, query.to, limit, query.offset});
    // The message depends on the question: if either version id was given, the 404 speaks of the
    // version, otherwise of the page.
    if (!changes) throw Refusal(404, query.from || query.to ? "version not found" : "page not found");
    return *std::move(changes);
  });
  json::Array versions;
  for (const pages::Version& version : found.history.versions) {
    json::Object row = {{"id", version.id.text()},
                        {"supersedes", version.supersedes ? json::Value(version.supersedes->text()) : nullptr},
                        {"is_latest", version.is_latest},
                        {"title", version.title},
                        {"tier", record::name(version.tier)},
                        {"created_at", rfc3339(version.created_at)},
                        {"body_chars", version.body_chars}};
    if (version.author) row["author"] = author(*version.author);
    versions.push_back(std::move(row));
  }
  // Describes one end of the comparison without its body, since the hunks carry the text.
  const auto side = [](const pages::FullVersion& version) {
    return json::Object{{"id", version.id.text()}, {"title", version.title}, {"created_at", rfc3339(version.created_at)}};
  };
  // Without an earlier version the body is compared with empty text, so a first version shows up
  // as added throughout, and "from" is null.
  json::Object diff = change(wiki::text_diff(found.from ? found.from->body : "", found.to.body)).as_object();
  diff["from"] = found.from ? json::Value(side(*found.from)) : nullptr;
  diff["to"] = side(found.to);
  // The limit given back is the bounded one, so a program that asked for 500 sees 200 and can step
  // its offset by that.
  return {{"workspace", found.project.workspace},
          {"project", found.project.project},
          {"path", path},
          {"total", found.history.total},
          {"offset", query.offset},
          {"limit", limit},
          {"versions", std::move(versions)},
          {"diff", std::move(diff)}};
}

// --- Guides ----------------------------------------------------------------------------------------

namespace {

// Leaves out the guide's text, which only the request for a single guide returns.
json::Object summary(const Guide& guide) {
  return {{"id", guide.name}, {"title", guide.title}, {"description", guide.summary}, {"category", guide.category}};
}

}  // namespace

json::Value guides(const Visit& visit) {
  struct Query {
    std::string q;
    static const record::Table& table() {
      static const auto table = record::Table::of<Query>("DocsQuery", {record::defaulted<&Query::q>("q")});
      return table;
    }
  };
  json::Array documents;
  for (const Guide* guide : search_guides(visit.query<Query>().q)) documents.push_back(summary(*guide));
  return {{"version", ORVANE_VERSION}, {"documents", std::move(documents)}};
}

json::Value guide(const Visit& visit) {
  const Guide* const guide = find_guide(visit.request.parameter("guide"));
  if (!guide) throw Refusal(404, "there is no such guide: GET /api/v1/docs lists them");
  return {{"version", ORVANE_VERSION}, {"document", summary(*guide)}, {"markdown", guide->text}};
}

json::Value feature_status(const Visit& visit) {
  json::Array rows;
  // The language is fixed, so the wording doesn't vary with the visitor's own.
  for (const Feature& feature : features(visit, Localizer(Language::english))) rows.push_back(record::to_json(feature));
  return {{"version", ORVANE_VERSION}, {"features", std::move(rows)}};
}

}  // namespace orvane::web::api

/*
 * Answers a search asked with a query string or a JSON body; both end up as a SearchRequest in
 * search_with. The query string is taken apart by read, which decodes strictly and refuses
 * malformed input with a 400. search_with then checks the filters, resolves the named places to
 * scopes and runs either a ranked search in those projects or a search everywhere. An empty list
 * of scopes means everywhere, so the checks before the search must keep a half-given place from
 * looking like none. Hits become rows through a lookup of their page for the viewer.
 */
#include "web/api/search.h"

#include <algorithm>
#include <charconv>

#include "base/digest.h"
#include "base/text.h"
#include "base/url.h"
#include "core/match_snippet.h"
#include "store/pages/listing.h"
#include "store/search/page_search.h"

namespace orvane::web::api {
namespace {

constexpr std::uint64_t most_hits = 100;
constexpr std::size_t most_places = 25;

// Other parts of the program take what can't be read as it stands; a program learns here that it sent nonsense.
std::string decoded(std::string_view text) {
  // Each '%' needs two hex digits after it, and this is checked before percent_decode sees the
  // text. In "%4" the second digit would lie past the end, so the size test has to come before the
  // digits are read.
  for (std::size_t at = text.find('%'); at != text.npos; at = text.find('%', at + 1))
    if (at + 2 >= text.size() || digest::hex_digit(text[at + 1]) < 0 || digest::hex_digit(text[at + 2]) < 0)
      throw Refusal(400, "invalid percent-encoding in query");
  // Pluses become spaces before decoding, so that an encoded plus survives: "a+b%2Bc" gives "a
  // b+c".
  std::string value = percent_decode(text::replace_all(std::string(text), "+", " "));
  // Bytes such as %FF show up after decoding, so the check can't be made any earlier.
  if (!text::is_valid_utf8(value)) throw Refusal(400, "query must be valid UTF-8");
  return value;
}

std::uint64_t number(std::string_view text) {
  // from_chars takes no leading plus. In a query string it has to come as "%2B5", since decoded
  // has already made a space of a bare one.
  if (text.starts_with('+')) text.remove_prefix(1);
  std::uint64_t value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  // Parsing must reach the end, so "10x" is refused, as are an empty text, a negative number and
  // one too large for 64 bits.
  if (text.empty() || error != std::errc() || end != text.data() + text.size())
    throw Refusal(400, "limit must be an integer");
  return value;
}

// "a/x,b/y"
void add_places(std::vector<SearchPlace>& places, std::string_view list) {
  for (const std::string_view item : text::split(list, ',')) {
    // Blank items are skipped: "a/x,,b/y" names two places.
    if (text::is_blank(item)) continue;
    const auto names = text::split(item, '/');
    // Exactly one slash is allowed: "a/x/y" splits into three names and is refused.
    if (names.size() != 2 || text::is_blank(names[0]) || text::is_blank(names[1]))
      throw Refusal(400, "scope must use the workspace/project format");
    places.push_back({std::string(text::trim(names[0])), std::string(text::trim(names[1]))});
  }
}

// When a single-valued name is repeated, the last one wins, while each "scope" adds to the list.
// Unknown names are ignored, though their encoding is still checked.
SearchRequest read(std::string_view query) {
  SearchRequest request;
  std::vector<std::string> lists;
  for (const std::string_view piece : text::split(query, '&')) {
    if (piece.empty()) continue;
    // A piece without '=' is a name with an empty value. Both ends are held to the size of the
    // piece, so that substr never starts beyond it.
    const std::size_t equals = std::min(piece.find('='), piece.size());
    const std::string name = decoded(piece.substr(0, equals));
    std::string value = decoded(piece.substr(std::min(equals + 1, piece.size())));
    if (name == "q" || name == "query") request.q = std::move(value);
    if (name == "workspace") request.workspace = std::move(value);
    if (name == "project") request.project = std::move(value);
    if (name == "kind") request.kind = std::move(value);
    if (name == "tier") request.tier = std::move(value);
    if (name == "tag") request.tag = std::move(value);
    if (name == "path_prefix") request.path_prefix = std::move(value);
    if (name == "scope") lists.push_back(std::move(value));
    if (name == "limit") request.limit = number(value);
  }
  // Lists are split after decoding, so an encoded comma or slash separates just as a plain one
  // does.
  for (const std::string& list : lists) add_places(request.scopes, list);
  return request;
}

// A missing or blank value counts as no filter. The length is taken after trimming and in code
// points, so accented letters don't use up the limit faster than plain ones.
std::optional<std::string> filter(std::string_view name, std::size_t most, const std::optional<std::string>& given) {
  const std::string_view value = text::trim(given ? *given : std::string_view());
  if (value.empty()) return std::nullopt;
  if (text::count_code_points(value) > most || text::has_control(value))
    throw Refusal(400, fmt::format("{} must be at most {} characters and contain no control characters", name, most));
  return std::string(value);
}

pages::Filter filters(const SearchRequest& request) {
  pages::Filter filters{.kind = filter("kind", 64, request.kind)};
  filters.path_prefix = filter("path_prefix", 1024, request.path_prefix);
  filters.tag = filter("tag", 128, request.tag);
  filters.tier = filter("tier", 16, request.tier);
  // Lowered before the lookup, so "Semantic" is accepted and passed on as "semantic".
  if (filters.tier) *filters.tier = text::ascii_lower(*filters.tier);
  if (filters.tier && !record::find<Tier>(*filters.tier))
    throw Refusal(400, "tier must be working, episodic, semantic or procedural");
  return filters;
}

// Where to search; empty for everywhere.
std::vector<Scope> places(const Visit& visit, const SearchRequest& request) {
  const std::string_view workspace = text::trim(request.workspace ? *request.workspace : std::string_view());
  const std::string_view project = text::trim(request.project ? *request.project : std::string_view());
  if (request.scopes.size() > most_places)
    throw Refusal(400, fmt::format("at most {} scopes are allowed", most_places));
  // Exactly one of the two is an error. Let through, a workspace alone would be dropped below and
  // the search would run everywhere.
  if (request.scopes.empty() && workspace.empty() != project.empty())
    throw Refusal(400, "workspace and project must be provided together");
  std::vector<SearchPlace> named = request.scopes;
  if (!project.empty()) named.push_back({std::string(workspace), std::string(project)});
  std::vector<Scope> found;
  visit.site.store.read([&](db::Connection& db) {
    for (const SearchPlace& place : named) {
      // Names are resolved for this viewer with read access, so the search below works on scopes
      // obtained under that check.
      const Scope scope = scope::by_names(db, text::trim(place.workspace), text::trim(place.project), visit.viewer,
                                          Access::read).ids;
      // Compared by project, so a place named twice is searched once, at the position where it
      // first appeared.
      if (std::ranges::find(found, scope.project, &Scope::project) == found.end()) found.push_back(scope);
    }
  });
  return found;
}

}  // namespace

json::Value search_with(const Visit& visit, const SearchRequest& request) {
  // Blank strings count as not given here, so a client may send empty workspace and project
  // members along with its scopes.
  if (!request.scopes.empty() &&
      !(text::is_blank(request.workspace.value_or("")) && text::is_blank(request.project.value_or(""))))
    throw Refusal(400, "scopes cannot be combined with workspace/project");
  const pages::Filter filter = filters(request);
  const std::vector<Scope> projects = places(visit, request);
  if (projects.empty() && (filter.kind || filter.tier || filter.path_prefix || filter.tag))
    throw Refusal(400, "filters require an explicit project or scope");

  // Without a limit of its own a request asks for 10 hits; most_hits is the bound for larger
  // wishes.
  const PageQuery query{.text = std::string(text::trim(request.q)),
                        .limit = static_cast<std::int64_t>(bounded(request.limit.value_or(10), most_hits)),
                        .filter = filter};
  json::Array rows;
  // Comes after the checks, so a bad filter or place is refused even when there is nothing to
  // search for.
  if (query.text.empty()) return rows;
  std::vector<PageHit> hits;
  // The ranked search runs outside the store read below, while the search everywhere needs that
  // read's connection.
  if (!projects.empty()) hits = visit.site.ranker.search(projects, query, visit.reader, visit.request.gone).hits;
  visit.site.store.read([&](db::Connection& db) {
    if (projects.empty()) hits = page_search::everywhere(db, query, visit.reader, visit.site.config).hits;
    for (const PageHit& hit : hits)
      if (const auto page = pages::detail(db, hit.id, visit.viewer))
        rows.push_back({{"workspace", page->workspace},
                        {"project", page->project},
                        {"path", page->path},
                        {"title", page->title},
                        {"kind", page->kind},
                        {"snippet", snippet_html(hit.snippet)},
                        {"rank", hit.rank}});
  });
  return rows;
}

json::Value search(const Visit& visit) { return search_with(visit, read(visit.request.query)); }

const record::Table& SearchPlace::table() {
  // Built on the first call and shared by later ones; the language makes this initialization safe
  // between threads.
  static const auto table = record::Table::of<SearchPlace>(
      "ApiSearchScope", {record::required<&SearchPlace::workspace>("workspace"),
                         record::required<&SearchPlace::project>("project")});
  return table;
}

const record::Table& SearchRequest::table() {
  using record::defaulted, record::optional;
  using R = SearchRequest;
  // The alias lets a JSON body say "query" for "q", as read does for query strings.
  static const auto table = record::Table::of<R>(
      "ApiSearchRequest", {defaulted<&R::q>("q").alias("query"), optional<&R::workspace>("workspace"),
                           optional<&R::project>("project"), defaulted<&R::scopes>("scopes"),
                           optional<&R::limit>("limit"), optional<&R::kind>("kind"), optional<&R::tier>("tier"),
                           optional<&R::tag>("tag"), optional<&R::path_prefix>("path_prefix")});
  return table;
}

}  // namespace orvane::web::api

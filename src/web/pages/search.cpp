/*
 * Serves the search page: with words it runs a ranked search, without them it lists recent pages,
 * in one project or across all. search_page reads the query, settles the place and calls search or
 * latest, which both return a Found with rows of the same shape. Within a project the search goes
 * through the site's ranker and can carry scores and times; across all projects it asks the store
 * directly and has neither. The chosen filters go back to the template along with the rows.
 */
#include <algorithm>

#include "base/text.h"
#include "core/match_snippet.h"
#include "store/pages/listing.h"
#include "store/projects/listing.h"
#include "store/projects/projects.h"
#include "web/frame/links.h"
#include "web/pages/pages.h"
#include "web/pages/score_table.h"

namespace orvane::web {
namespace {

struct Query {
  std::string q;
  std::string workspace;
  std::string project;
  std::string scope;  // both in one, as the form sends them
  std::string kind;
  std::string tier;
  std::string explain;
  std::optional<std::uint64_t> limit;

  static const record::Table& table() {
    using Q = Query;
    static const auto table = record::Table::of<Q>(
        "SearchPageQuery",
        {record::defaulted<&Q::q>("q"), record::defaulted<&Q::workspace>("workspace"),
         record::defaulted<&Q::project>("project"), record::defaulted<&Q::scope>("scope"),
         record::defaulted<&Q::kind>("kind"), record::defaulted<&Q::tier>("tier"),
         record::defaulted<&Q::explain>("explain"), record::optional<&Q::limit>("limit").also_as(absent_if_blank)});
    return table;
  }

  // The comparison is exact, so "True" or an empty value leaves explanations off.
  bool explains() const { return explain == "1" || explain == "on" || explain == "yes" || explain == "true"; }
};

// Bounds the list shown without words; the limit parameter has no effect there.
constexpr std::int64_t most_recent = 10;
// Choices for the form, not a check: filter_of passes on a kind that isn't listed here.
constexpr std::string_view kinds[] = {"rule",      "slot", "session",    "decision", "gotcha",
                                      "concept", "procedure", "note", "preference", "fact"};

// Workspace and project, or nothing for all.
std::optional<std::pair<std::string, std::string>> place_of(const Query& query) {
  const std::string_view scope = text::trim(query.scope);
  std::pair<std::string, std::string> place{text::trim(query.workspace), text::trim(query.project)};
  // A scope wins over workspace and project. Only the first slash divides, so "a/b/c" gives
  // workspace a and project b/c.
  if (!scope.empty()) {
    // Without a slash, find returns npos and min pulls it back to the length: "acme" gives
    // workspace acme and an empty project, which the check below refuses.
    const std::size_t slash = std::min(scope.find('/'), scope.size());
    place.first = scope.substr(0, slash);
    place.second = scope.substr(std::min(slash + 1, scope.size()));
  }
  // Both halves or neither: "acme/" is an error, while "/" leaves both empty and means all
  // projects.
  if (place.first.empty() != place.second.empty())
    throw record::Error("workspace and project must be provided together");
  return place.first.empty() ? std::nullopt : std::optional(std::move(place));
}

// The tier is lowered and must be a known name, or this throws; the kind is merely trimmed. A
// blank value leaves its member unset.
pages::Filter filter_of(const Query& query) {
  const std::string kind(text::trim(query.kind)), tier = text::ascii_lower(text::trim(query.tier));
  if (!tier.empty() && !record::find<Tier>(tier))
    throw record::Error("tier must be working, episodic, semantic or procedural");
  pages::Filter filter;
  if (!kind.empty()) filter.kind = kind;
  if (!tier.empty()) filter.tier = tier;
  return filter;
}

// What search and latest both return. latest fills just the rows; results and rerank_ms are set by
// a search within one project.
struct Found {
  json::Array rows;
  bool has_more = false;
  std::optional<PageResults> results{};  // with explanations
  std::optional<double> rerank_ms{};
};

json::Object row(std::string_view workspace, std::string_view project, std::string_view path, std::string_view title,
                 std::string_view snippet, const QueryMembers& recall) {
  return {{"link", with_query(page_link(workspace, project, path), recall)},
          {"place", fmt::format("{}/{}", workspace, project)},
          {"path", path},
          {"title", title},
          {"snippet", snippet_html(snippet)}};
}

// Pages tell from these why they were found.
QueryMembers recall_of(const Query& query, std::int64_t limit, bool is_everywhere) {
  // Carries the page's own limit, not the one hit more that search asks for. Values are trimmed as
  // in the search itself, so the links repeat what was really looked for.
  return {{"recall_q", std::string(text::trim(query.q))},
          {"recall_limit", fmt::to_string(limit)},
          {"recall_global", is_everywhere ? "1" : ""},
          {"recall_kind", std::string(text::trim(query.kind))},
          {"recall_tier", std::string(text::trim(query.tier))}};
}

Found search(const Visit& visit, const Query& query, const std::optional<ResolvedScope>& project, std::int64_t limit) {
  // Asks for one hit more than is shown. With a limit of 20, a 21st hit proves that there are more
  // and is then dropped, which saves a separate count.
  const PageQuery wanted{.text = std::string(text::trim(query.q)),
                         .limit = limit + 1,
                         .filter = filter_of(query),
                         .explains = query.explains()};
  const QueryMembers recall = recall_of(query, limit, !project);
  Found found;
  std::vector<PageHit> hits;
  if (project) {
    auto ranked = visit.site.ranker.search({project->ids}, wanted, visit.reader, visit.request.gone);
    // The hits and the rerank time are taken before ranked is moved into the result. The hits are
    // a copy, so dropping the extra one later doesn't change found.results.
    hits = ranked.hits;
    found.rerank_ms = ranked.rerank_ms;
    found.results = std::move(ranked);
  } else {
    hits = visit.site.store
               .read([&](db::Connection& db) {
                 return page_search::everywhere(db, wanted, visit.reader, visit.site.config);
               })
               .hits;
  }
  found.has_more = std::ssize(hits) > limit;
  if (found.has_more) hits.pop_back();
  // A hit refers to its project by scope, so this read looks up the names that the link and the
  // place need.
  visit.site.store.read([&](db::Connection& db) {
    for (const PageHit& hit : hits) {
      const auto place = projects::require(db, hit.scope);
      found.rows.push_back(row(place.workspace_name, place.name, hit.path, hit.title, hit.snippet, recall));
      // The row is already in, so the size is its position counted from 1, as score_table expects,
      // and back() is the row that gets the score.
      if (project && query.explains())
        found.rows.back().as_object()["score"] = score_table(visit, hit, found.rows.size());
    }
  });
  return found;
}

// What changed last, for whoever types nothing.
Found latest(const Visit& visit, const Query& query, const std::optional<ResolvedScope>& project) {
  const pages::Filter filter = filter_of(query);
  Found found;
  for (const pages::Preview& page : visit.site.store.read([&](db::Connection& db) {
         return project ? pages::recent(db, project->ids, visit.reader, filter, most_recent)
                        : pages::recent_anywhere(db, visit.reader, filter, most_recent);
       })) {
    // Within a project all rows share its names; across all projects each page brings its own.
    const std::string_view workspace = project ? project->workspace : page.workspace;
    const std::string_view name = project ? project->project : page.project;
    found.rows.push_back(row(workspace, name, page.path, page.title, page.snippet, {}));
  }
  return found;
}

// Marks the chosen name, ignoring ASCII case, and appends it when the list lacks it, so an unusual
// value from the address stays selected in the form. "Rule" marks rule and adds nothing; "memo" is
// added at the end as chosen.
json::Array choices(const auto& names, std::string_view chosen) {
  json::Array choices;
  // An empty choice counts as known, or an option without a name would be appended.
  bool is_known = chosen.empty();
  const auto add = [&](std::string_view name) {
    const bool is_chosen = text::equal_ignoring_ascii_case(name, chosen);
    is_known |= is_chosen;
    choices.push_back({{"name", name}, {"is_chosen", is_chosen}});
  };
  for (const std::string_view name : names) add(name);
  if (!is_known) add(chosen);
  return choices;
}

json::Array projects_to_choose(const Visit& visit, const std::optional<ResolvedScope>& chosen) {
  // Should the list fetched with this bound leave out the chosen project, choices still adds its
  // label.
  constexpr std::int64_t most = 1000;
  return choices(visit.site.store.read([&](db::Connection& db) { return projects::labels(db, visit.viewer, most); }),
                 chosen ? chosen->label() : "");
}

}  // namespace

http::Response search_page(const Visit& visit) {
  const auto query = visit.query<Query>();
  const auto place = place_of(query);
  std::optional<ResolvedScope> project;
  if (place)
    project = visit.site.store.read([&](db::Connection& db) { return visit.project(db, place->first, place->second); });
  // Without a parameter the limit is 20 within a project and 50 across all. Clamping comes before
  // use as a signed number, so a huge value becomes 100 instead of overflowing, and 0 becomes 1.
  const auto limit = static_cast<std::int64_t>(std::clamp<std::uint64_t>(query.limit.value_or(project ? 20 : 50), 1, 100));
  // A view into query.q, so query has to live as long as words is used.
  const std::string_view words = text::trim(query.q);
  Found found = words.empty() ? latest(visit, query, project) : search(visit, query, project, limit);

  std::vector<std::string_view> tiers;
  for (const record::Name& tier : names_of(Tier{}).all()) tiers.push_back(tier.name);
  // Braces evaluate in order, so count reads the size of the rows before the last member moves
  // them away.
  json::Object values = {{"query", words},
                         {"is_search", !words.empty()},
                         {"place", project ? project->label() : ""},
                         {"everywhere_link", with_query("search", {{"q", std::string(words)},
                                                                   {"kind", std::string(text::trim(query.kind))},
                                                                   {"tier", std::string(text::trim(query.tier))}})},
                         {"projects", projects_to_choose(visit, project)},
                         {"kinds", choices(kinds, text::trim(query.kind))},
                         {"tiers", choices(tiers, text::trim(query.tier))},
                         {"is_filtered", !text::is_blank(query.kind) || !text::is_blank(query.tier)},
                         {"explains", query.explains()},
                         {"has_more", found.has_more},
                         {"count", found.rows.size()},
                         {"hits", std::move(found.rows)}};
  if (found.results && query.explains()) values["times"] = search_times(*found.results, found.rerank_ms);
  // A search across all projects returns no results to time, so a text takes the place of the
  // times.
  if (!project && !words.empty() && query.explains()) values["times"] = visit.text("web-search-explained-in-one");
  return visit.show({.title = words.empty() ? visit.text("web-frame-search") : fmt::format("{} — {}", words, visit.text("web-frame-search")),
                     .entry = "search",
                     .workspace = project ? project->workspace : "",
                     .project = project ? project->project : ""},
                    "web/templates/search.html", std::move(values));
}

}  // namespace orvane::web

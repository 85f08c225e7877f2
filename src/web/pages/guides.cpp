/*
 * Serves the guides that are built into the program: a list with search, a page for each guide,
 * and its Markdown source. guides() reads the embedded files when it is first called, takes name,
 * title, summary and category from them, sorts them and keeps them while the program runs. Search,
 * pages and the links within a text all work on that one list, through pointers into it. Code that
 * runs while the list is being built must not ask for the list, as it would wait for itself.
 */
#include "web/pages/guides.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/embedded.h"
#include "base/text.h"
#include "web/frame/links.h"
#include "web/frame/markdown.h"
#include "web/pages/features.h"
#include "web/pages/pages.h"

namespace orvane::web {
namespace {

// A guide that is missing here stands at the end.
constexpr std::pair<std::string_view, std::string_view> order[] = {
    {"agents", "start"},         {"features", "start"},
    {"mcp-install", "start"},    {"learning", "learning"},
    {"healthy-wiki", "learning"}, {"forgetting", "learning"},
    {"cross-project-profile", "learning"}, {"bootstrap", "learning"},
    {"language-models", "learning"}, {"rights", "access"},
    {"https-via-proxy", "access"}, {"api", "access"},
    {"lifecycle-ops", "operations"}};

// Expects a path such as docs/agents.md and keeps "agents" as the name. Name and text are views,
// so what they point to must outlast the guide. The category set here remains for guides that the
// order above doesn't name.
Guide read_guide(std::string_view path) {
  constexpr std::string_view folder = "docs/", ending = ".md";
  Guide guide{.name = path.substr(folder.size(), path.size() - folder.size() - ending.size()),
              .category = "operations",
              .text = embedded::text(path)};
  const std::string_view text = guide.text;
  const std::size_t line = std::min(text.find('\n'), text.size());
  // The second argument is a length and not an end, so this can reach beyond the first line; the
  // next statement cuts that off. "# Agents" gives "Agents".
  guide.title = text::trim(text.substr(std::min(text.find_first_not_of("# "), line), line));
  guide.title = guide.title.substr(0, guide.title.find('\n'));
  // The first paragraph that is no code.
  for (std::size_t at = line; at < text.size();) {
    const std::size_t begin = std::min(text.find_first_not_of('\n', at), text.size());
    const std::size_t end = std::min(text.find("\n\n", begin), text.size());
    const std::string_view paragraph = text.substr(begin, end - begin);
    at = end;
    // The first characters decide, so tables and headings are passed over like indented code. A
    // heading with text right below it, without a blank line, is passed over together with that
    // text.
    if (paragraph.starts_with("    ") || paragraph.starts_with('|') || paragraph.starts_with('#')) continue;
    guide.summary = text::replace_all(text::collapse_white_space(paragraph), "`", "");
    // Cuts before the first full stop that a space follows, or else drops the last character, and
    // the next statement puts a full stop back. So "Run it. Then stop." and "Run it." both give
    // "Run it.", and a paragraph that ends in a colon gets a full stop instead.
    guide.summary.resize(std::min(guide.summary.find(". "), guide.summary.size() - 1));
    guide.summary += '.';
    break;
  }
  return guide;
}

// Links between guides lead to their pages; all others lead to files that are not here.
std::optional<std::string> address_of(std::string_view destination) {
  // The part from # on is set aside and put back at the end: ../docs/api.md#keys becomes
  // docs/api#keys. A link that is only a fragment has an empty path here and gets no address.
  const std::string_view path = destination.substr(0, destination.find('#'));
  if (!path.ends_with(".md")) return std::nullopt;
  // Without a slash rfind gives npos, and adding 1 to it wraps around to 0, so the whole path is
  // the file name.
  const std::string_view file = path.substr(path.rfind('/') + 1);
  const Guide* const guide = find_guide(file.substr(0, file.size() - 3));
  if (!guide) return std::nullopt;
  return fmt::format("docs/{}{}", guide->name, destination.substr(path.size()));
}

// The whole list stands at the guide that explains it; who connects an agent sees what that is about.
json::Array features_for(const Guide& guide, const Visit& visit) {
  json::Array shown;
  const bool is_about_all = guide.name == "features";
  if (!is_about_all && guide.name != "agents") return shown;
  // These have to match ids in features.cpp; one that matches nothing is left out without an
  // error.
  constexpr std::string_view of_agents[] = {"capture", "tokens", "inbox", "external-clients"};
  for (const Feature& feature : features(visit, visit.localizer))
    if (is_about_all || std::ranges::find(of_agents, feature.id) != std::end(of_agents))
      shown.push_back(record::to_json(feature));
  return shown;
}

struct Query {
  std::string q;

  static const record::Table& table() {
    static const auto table = record::Table::of<Query>("GuidesQuery", {record::defaulted<&Query::q>("q")});
    return table;
  }
};

}  // namespace

// The list is built once, on first use; other threads that ask meanwhile wait until it is
// complete.
const std::vector<Guide>& guides() {
  static const std::vector<Guide> all = [] {
    std::vector<Guide> found;
    for (const std::string_view path : embedded::paths("docs/")) found.push_back(read_guide(path));
    const auto place = [](const Guide& guide) {
      return std::ranges::find(order, guide.name, &std::pair<std::string_view, std::string_view>::first);
    };
    for (Guide& guide : found)
      if (const auto known = place(guide); known != std::end(order)) guide.category = known->second;
    // The key is the position in order. Guides that aren't named there share the position at the
    // end, and a stable sort leaves them in the order of their embedded paths.
    std::ranges::stable_sort(found, {}, place);
    return found;
  }();
  return all;
}

// Null if no guide has this exact name. The pointer stays good, as the list doesn't change once it
// is built.
const Guide* find_guide(std::string_view name) {
  const auto found = std::ranges::find(guides(), name, &Guide::name);
  return found == guides().end() ? nullptr : &*found;
}

// A word may also stand inside another: "log" finds "login". Without any words every guide
// matches, so the page shows the whole list until somebody searches.
std::vector<const Guide*> search_guides(std::string_view words) {
  std::vector<const Guide*> found;
  const std::string wanted = text::lower(text::collapse_white_space(words));
  for (const Guide& guide : guides()) {
    const std::string text = text::lower(guide.text);
    if (std::ranges::all_of(text::split(wanted, ' '), [&](std::string_view word) { return text.find(word) != text.npos; }))
      found.push_back(&guide);
  }
  return found;
}

http::Response guides_page(const Visit& visit) {
  const auto query = visit.query<Query>();
  json::Array rows;
  for (const Guide* guide : search_guides(query.q))
    rows.push_back({{"link", fmt::format("docs/{}", guide->name)},
                    {"title", guide->title},
                    {"summary", guide->summary},
                    {"category", visit.text(fmt::format("web-guides-{}", guide->category))}});
  // Values in braces are evaluated from left to right, so the count has to stand before the rows
  // are moved away.
  return visit.show({.title = visit.text("web-guides-title"), .entry = "docs"}, "web/templates/guides.html",
                    {{"query", query.q}, {"count", rows.size()}, {"version", ORVANE_VERSION}, {"guides", std::move(rows)}});
}

http::Response guide_page(const Visit& visit) {
  std::string_view name = visit.request.parameter("guide");
  // The ending only chooses the form: "agents" gives the page and "agents.md" the source of the
  // same guide. The ending has to go before the search, as names don't have it.
  const bool is_source = name.ends_with(".md");
  if (is_source) name.remove_suffix(3);
  const Guide* const guide = find_guide(name);
  if (!guide) throw NotFound();
  if (is_source) {
    http::Response response{.body = std::string(guide->text)};
    response.headers.add("content-type", "text/markdown; charset=utf-8");
    response.headers.add("cache-control", "private, no-store");
    return response;
  }
  const std::string here = fmt::format("docs/{}", guide->name);
  const RenderedMarkdown body = render_markdown(without_title(guide->text, guide->title), here, address_of);
  json::Array others;
  // The guide itself is in this list too, marked as the current one.
  for (const Guide& other : guides())
    others.push_back({{"link", fmt::format("docs/{}", other.name)},
                      {"title", other.title},
                      {"is_current", other.name == guide->name}});
  return visit.show({.title = guide->title, .entry = "docs"}, "web/templates/guide.html",
                    {{"title", guide->title},
                     {"category", visit.text(fmt::format("web-guides-{}", guide->category))},
                     {"source_link", here + ".md"},
                     {"body", body.html},
                     {"contents", body.contents(here)},
                     {"features", features_for(*guide, visit)},
                     {"is_about_features", guide->name == "features"},
                     {"status_link", visit.site.paths.base + "/api/v1/docs/features/status"},
                     {"guides", std::move(others)}});
}

}  // namespace orvane::web

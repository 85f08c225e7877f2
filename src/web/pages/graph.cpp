/*
 * Draws two graphs as nodes on a circle with lines between them: projects whose pages link to each
 * other, and the pages within one project. Each handler reads links from the store, gives every
 * node an index, and turns the links into pairs of indexes for the lines and into rows of text.
 * drawing() computes the coordinates for both, and the handler adds the rows and its headings to
 * that same object, which goes to the template they share.
 */
#include <cmath>
#include <map>
#include <numbers>
#include <set>

#include "core/clip.h"
#include "store/pages/links.h"
#include "web/frame/links.h"
#include "web/pages/pages.h"

namespace orvane::web {
namespace {

// Limits the query, decides whether the graph counts as cut, and is the number that the larger
// circle in drawing() has room for. A higher limit needs new measures there.
constexpr std::int64_t most_pages = 120;

struct Node {
  std::string link;
  std::string title;
  std::string label;
};

// Nodes on a circle, always the same for the same links, and lines between them. Many labels point outwards, as
// otherwise they would cover each other.
json::Object drawing(const std::vector<Node>& nodes, const std::vector<std::pair<std::size_t, std::size_t>>& edges) {
  constexpr std::size_t longest_label = 24, most_upright = 12;
  // Twelve nodes still have upright labels above or below them; from the thirteenth on the circle
  // is larger, the nodes smaller and the labels turned.
  const bool is_crowded = nodes.size() > most_upright;
  // 120 lines of text find room around the larger circle, and each of them between it and the edge.
  const int middle = is_crowded ? 550 : 400, radius = is_crowded ? 330 : 300;
  const int size = is_crowded ? 6 : 12;
  std::vector<std::pair<int, int>> places;
  json::Array shown, lines;
  for (std::size_t i = 0; i < nodes.size(); ++i) {
    // The first node stands at the top and the others follow clockwise, as y grows downwards. With
    // four nodes the second has a turn of 0.25, which gives x = 400 + 300 = 700 and y = 400.
    const double turn = static_cast<double>(i) / static_cast<double>(nodes.size());
    const double angle = 2 * std::numbers::pi * turn;
    const int x = static_cast<int>(std::lround(middle + radius * std::sin(angle)));
    const int y = static_cast<int>(std::lround(middle - radius * std::cos(angle)));
    places.emplace_back(x, y);
    // Only the label is cut, and it gets its dots only if something was lost; the title stays
    // whole.
    const std::string_view beginning = first_characters(nodes[i].label, longest_label);
    // Exactly half a turn, the node at the bottom, counts as right.
    const bool is_left = turn > 0.5, is_above = y < middle;
    json::Object node = {
        {"link", nodes[i].link},
        {"title", nodes[i].title},
        {"label", beginning.size() < nodes[i].label.size() ? std::string(beginning) + "…" : nodes[i].label},
        {"x", x},
        {"y", y},
        {"size", size},
        {"anchor", !is_crowded ? "middle" : is_left ? "end" : "start"},
        {"label_x", !is_crowded ? x : x + (is_left ? -14 : 14)},
        {"label_y", is_crowded ? y + 4 : y + (is_above ? -24 : 36)}};
    // Turned labels lie along the radius. On the right 90 is taken off, so the top gives -90 and a
    // quarter turn gives 0, which is level. On the left 270 is taken off and the text ends at its
    // node, so three quarters of a turn give 0 as well and no label stands upside down.
    if (is_crowded) node["turn"] = std::lround(360 * turn - (is_left ? 270 : 90));
    shown.push_back(std::move(node));
  }
  // Edges hold indexes into nodes, and nothing checks them here: each has to be smaller than the
  // number of nodes.
  for (const auto& [from, to] : edges)
    lines.push_back({{"x1", places[from].first}, {"y1", places[from].second},
                     {"x2", places[to].first}, {"y2", places[to].second}});
  return {{"width", 2 * middle}, {"nodes", std::move(shown)}, {"lines", std::move(lines)}};
}

}  // namespace

http::Response graph_page(const Visit& visit) {
  const auto links =
      visit.site.store.read([&](db::Connection& db) { return links::across_projects(db, visit.reader); });
  // A map sorts the projects by workspace and name, so the order in which links arrive doesn't
  // move the nodes. The indexes are all 0 until every name is in; the loop further down sets them.
  std::map<std::pair<std::string, std::string>, std::size_t> places;
  for (const links::CrossLink& link : links)
    for (const links::LinkedPage* end : {&link.from, &link.to}) places.try_emplace({end->workspace, end->project});
  std::vector<Node> nodes;
  // The keys are views of the names in places, so no entry may be removed there while this is in
  // use.
  std::map<std::string_view, std::size_t> namesakes;
  for (const auto& [name, place] : places) ++namesakes[name.second];
  for (auto& [name, place] : places) {
    place = nodes.size();
    const auto& [workspace, project] = name;
    const std::string whole = fmt::format("{}/{}", workspace, project);
    // Two projects called docs in workspaces a and b are labelled a/docs and b/docs; a name that
    // occurs once stands without its workspace.
    nodes.push_back({project_link(workspace, project), whole, namesakes.at(project) > 1 ? whole : project});
  }
  std::vector<std::pair<std::size_t, std::size_t>> edges;
  std::set<std::pair<std::size_t, std::size_t>> drawn;
  json::Array rows;
  for (const auto& [from, to] : links) {
    const std::size_t a = places.at({from.workspace, from.project}), b = places.at({to.workspace, to.project});
    // Links in both directions share one line, as minmax puts the smaller index first: (2, 0) and
    // (0, 2) are both (0, 2). Every link still gets its own row below.
    if (drawn.insert(std::minmax(a, b)).second) edges.emplace_back(a, b);
    const auto name = [](const links::LinkedPage& page) {
      return fmt::format("{}/{} · {}", page.workspace, page.project, page.title);
    };
    rows.push_back({{"from_link", page_link(from.workspace, from.project, from.path)},
                    {"from", name(from)},
                    {"to_link", page_link(to.workspace, to.project, to.path)},
                    {"to", name(to)}});
  }
  json::Object values = drawing(nodes, edges);
  values["links"] = std::move(rows);
  values["heading"] = visit.text("web-graph-title");
  return visit.show({.title = visit.text("web-graph-title"), .entry = "graph"}, "web/templates/graph.html",
                    std::move(values));
}

http::Response project_graph_page(const Visit& visit) {
  // Set inside the read, whose return value is already taken by the graph, and needed for the
  // links afterwards.
  std::optional<ResolvedScope> project;
  const links::Graph graph = visit.site.store.read([&](db::Connection& db) {
    project = visit.project(db);
    return links::graph(db, project->ids, visit.reader, most_pages);
  });
  const auto link = [&](std::string_view path) { return page_link(project->workspace, project->project, path); };
  // The keys are views of paths that belong to graph, so graph has to outlive this map.
  std::map<std::string_view, std::size_t> places;
  std::vector<Node> nodes;
  for (const links::Graph::Node& page : graph.nodes) {
    places[page.path] = nodes.size();
    nodes.push_back({link(page.path), page.title, page.title});
  }
  std::vector<std::pair<std::size_t, std::size_t>> edges;
  json::Array rows;
  for (const auto& [from, to] : graph.edges) {
    if (from == to) continue;  // a link to itself can't be seen
    // at() throws for a path that isn't among the nodes. The graph from the store must therefore
    // leave out links to pages that fell beyond the limit.
    edges.emplace_back(places.at(from), places.at(to));
    rows.push_back({{"from_link", link(from)},
                    {"from", nodes[places.at(from)].title},
                    {"to_link", link(to)},
                    {"to", nodes[places.at(to)].title}});
  }
  json::Object values = drawing(nodes, edges);
  values["links"] = std::move(rows);
  values["workspace"] = project->workspace;
  values["project"] = project->project;
  values["project_link"] = project_link(project->workspace, project->project);
  values["heading"] = visit.text("web-graph-of-project", {{"project", fmt::format("{}/{}", project->workspace, project->project)}});
  // The total decides, not the number of nodes: 120 pages are shown whole, 121 are cut, although
  // both give 120 nodes at most.
  values["is_cut"] = graph.total > most_pages;
  values["shown"] = nodes.size();
  values["total"] = graph.total;
  return visit.show({.title = visit.text("web-graph-of-project", {{"project", project->project}}),
                     .workspace = project->workspace,
                     .project = project->project},
                    "web/templates/graph.html", std::move(values));
}

}  // namespace orvane::web

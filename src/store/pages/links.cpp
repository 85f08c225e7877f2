/*
 * Stores the links between pages and keeps each tied to the page it means. A link is kept both as
 * it was written, by workspace, project and path, and resolved, as to_page_id, which is NULL while
 * no page is found. store resolves new links; repoint_incoming, follow_page and reresolve correct
 * the stored ones when a page or project changes, always starting from the written names. The
 * second half reads: neighbours, graph and across_projects answer for a reader, and the others
 * find linked pages, dead links and contradictions in a project.
 */
#include "store/pages/links.h"

#include <fmt/format.h>

#include <algorithm>
#include <numeric>
#include <set>
#include <tuple>
#include <unordered_map>

#include "base/text.h"
#include "core/project_names.h"
#include "store/pages/conditions.h"
#include "store/pages/listing.h"
#include "store/pages/pages.h"
#include "store/projects/lookup.h"
#include "store/projects/successor.h"
#include "store/projects/workspaces.h"

namespace orvane::links {
namespace {

// The column link_type.
std::string_view type_of(std::optional<Relation> relation) {
  return relation ? record::name(*relation) : "references";
}

// A project that bears the name now goes before the successor of one that bore it. An unknown
// workspace also leads to the successor, since its name may have changed too.
std::optional<projects::Project> project_called(db::Connection& db, const std::string& workspace,
                                               const std::string& name) {
  const auto id = workspaces::find(db, workspace);
  auto project = id ? projects::find_exactly(db, *id, name) : std::nullopt;
  return project ? std::move(project) : projects::successor(db, workspace, name);
}

// The names by which links mean the project.
std::vector<projects::FormerName> names_of(db::Connection& db, const Uuid& id) {
  const auto project = projects::get(db, id);
  if (!project) return {};
  std::vector<projects::FormerName> names = projects::former_names(db, id);
  // If a project "a" was renamed to "b" and another is now called "a", links to "a" mean the new
  // one. The former name is then dropped here, or repoint_incoming would draw those links to the
  // wrong project.
  std::erase_if(names, [&](const projects::FormerName& former) {
    const auto called = project_called(db, former.workspace, former.name);
    return !called || called->scope != project->scope;  // another is called so now
  });
  names.push_back({project->workspace_name, project->name});
  return names;
}

// What a link leaves out is taken from the page that has it: without a project it stays in that
// page's project, and without a workspace in that page's workspace.
std::optional<Scope> target_scope(db::Connection& db, const Scope& from, const PageLink& link) {
  if (!link.project) return from;
  const auto workspace = link.workspace ? link.workspace : workspaces::name_of(db, from.workspace);
  if (!workspace) return std::nullopt;
  const auto project = project_called(db, *workspace, *link.project);
  return project ? std::optional(project->scope) : std::nullopt;
}

// Finds nothing if either the project or the page is absent. The callers write that as NULL, which
// makes the link a dangling one until it is resolved again.
std::optional<Uuid> target(db::Connection& db, const Scope& from, const PageLink& link) {
  const auto scope = target_scope(db, from, link);
  if (!scope) return std::nullopt;
  return pages::latest_id(db, *scope, pages::known_path(db, *scope, link.path));
}

}  // namespace

// Adds to what the version has and removes nothing, so it is meant for a version without links.
void store(db::Connection& db, const Scope& scope, const Uuid& page,
           const std::vector<PageLink>& links) {
  std::set<PageLink> stored;
  for (PageLink link : links) {
    // There is one project for all, and every workspace means it.
    if (link.project == project_names::global && !link.workspace)
      link.workspace = project_names::default_workspace;
    // Duplicates are sought after the workspace was filled in: a link to the global project
    // without a workspace and one that names the default workspace are the same by now.
    if (!stored.insert(link).second) continue;
    // The names are stored as written, not as resolved. Only so can the link find its page later,
    // when the page is created or the project gets another name.
    db.run(
        "INSERT INTO links (from_page_id, to_page_id, to_workspace, to_project, to_path, link_type)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6)",
        page, target(db, scope, link), link.workspace, link.project, link.path,
        type_of(link.relation));
  }
}

// Called with the id of the version that the links should lead to from now on. The call for the
// composed spelling ends there, as composing a second time changes nothing.
void repoint_incoming(db::Connection& db, const Scope& scope, std::string_view path,
                      const Uuid& page) {
  // Accents in the name of a file may be written in another way than those in a text.
  if (const std::string composed = text::composed(path); composed != path)
    repoint_incoming(db, scope, composed, page);
  // Links that name no project mean the one of their own page, so only pages of this project are
  // asked.
  db.run(
      "UPDATE links SET to_page_id = ?1 WHERE to_project IS NULL AND to_path = ?2 AND EXISTS ("
      " SELECT 1 FROM pages source"
      " WHERE source.id = from_page_id AND source.workspace_id = ?3 AND source.project_id = ?4)",
      page, path, scope.workspace, scope.project);
  // The other links name a project, perhaps by a former name, and may come from anywhere. One
  // without a workspace fits if its own page lies in a workspace of that name.
  for (const auto& [workspace, project] : names_of(db, scope.project)) {
    db.run(
        "UPDATE links SET to_page_id = ?1 WHERE to_project = ?3 AND to_path = ?2"
        " AND (to_workspace = ?4 OR to_workspace IS NULL AND EXISTS ("
        "  SELECT 1 FROM pages source JOIN workspaces w ON w.id = source.workspace_id"
        "  WHERE source.id = from_page_id AND w.name = ?4))",
        page, path, project, workspace);
  }
}

namespace {

// The link must be one of `l`, the page that has it `source`.
void resolve_again(db::Connection& db, std::string_view condition, const auto&... values) {
  // What target() needs to know about a stored link, and the row to write the result to.
  struct Link {
    std::int64_t row;
    Scope from;
    PageLink link;
  };
  // Read before the first change, which would disturb the running statement.
  std::vector<Link> affected;
  // The condition becomes part of the statement itself, so it has to be fixed text; whatever
  // varies goes through the values.
  for (const db::Row& row :
       db.query(fmt::format("SELECT l.rowid, source.workspace_id, source.project_id, l.to_path, l.to_workspace,"
                            " l.to_project FROM links l JOIN pages source ON source.id = l.from_page_id WHERE {}",
                            condition),
                values...))
    affected.push_back({row.get<std::int64_t>(0),
                        {row.get<Uuid>(1), row.get<Uuid>(2)},
                        {row.get<std::string>(3), row.get<std::optional<std::string>>(4),
                         row.get<std::optional<std::string>>(5)}});
  // A link whose page is no longer found gets NULL here and does not keep its old target.
  for (const Link& link : affected)
    db.run("UPDATE links SET to_page_id = ?1 WHERE rowid = ?2", target(db, link.from, link.link), link.row);
}

}  // namespace

// The page must already be in its new project, because the scope of its links is read from its
// row. Its own links without a project now mean pages there, and links to it from the old project
// no longer reach it by path alone.
void follow_page(db::Connection& db, const Scope& from, const Scope& to, const Uuid& page) {
  resolve_again(db, "l.from_page_id = ?1 OR l.to_page_id = ?1", page);
  // Links in the new project may have waited for a page of this path, and these did not point to
  // it before. Within one project there are none to gain.
  if (const auto path = db.one<std::string>("SELECT path FROM pages WHERE id = ?1", page); path && from != to)
    repoint_incoming(db, to, *path, page);
}

void reresolve(db::Connection& db, const Uuid& project) {
  // Of the project's own links, those that name no project and have found their page are left out,
  // as they do not depend on any project's name.
  resolve_again(db, "source.project_id = ?1 AND (l.to_project IS NOT NULL OR l.to_page_id IS NULL)", project);
  // Then come links from anywhere that name the project, now or formerly. The workspace is not
  // compared, so links to namesakes are included, but each is resolved by its own names and stays
  // right.
  for (const auto& [workspace, name] : names_of(db, project)) resolve_again(db, "l.to_project = ?1", name);
}

// --- Reading -------------------------------------------------------------------------------------

namespace {

// `this_end` is the column of links that holds the page asked about, `other_end` that of its
// neighbours, so one text serves both directions. DISTINCT folds several links to a page into one
// row. The window counts before LIMIT cuts: with 30 neighbours and a limit of 10, each of the 10
// rows says 30.
std::string linked_pages(std::string_view this_end, std::string_view other_end) {
  return fmt::format(
      "SELECT *, COUNT(*) OVER () FROM ("
      " SELECT DISTINCT pg.path, pg.title, pg.kind, w.name AS workspace, p.name AS project"
      " FROM links l JOIN pages pg ON pg.id = l.{}"
      " JOIN projects p ON p.id = pg.project_id JOIN workspaces w ON w.id = pg.workspace_id"
      " WHERE l.{} = ?1 AND (?2 IS NULL OR l.link_type = ?2) AND {} AND {} AND {})"
      " ORDER BY workspace, project, path LIMIT ?9",
      other_end, this_end, pages::live("pg", 3),
      access::readable("pg.project_id", 4), pages::visible("pg", 6));
}

}  // namespace

Neighbours neighbours(db::Connection& db, const Scope& scope, std::string_view path,
                      const Reader& reader, std::optional<std::int64_t> limit,
                      std::optional<Relation> relation) {
  static const std::string links = linked_pages("from_page_id", "to_page_id");
  static const std::string backlinks = linked_pages("to_page_id", "from_page_id");
  const auto page = pages::latest_id(db, scope, path);
  if (!page) return {};
  const auto type = relation ? std::optional(record::name(*relation)) : std::nullopt;
  const auto read = [&](const std::string& statement) {
    LinkedPages linked;
    // The values follow the numbers in linked_pages: the time is ?3, access takes ?4 and ?5,
    // visibility ?6 to ?8, and the limit ?9. SQLite takes a negative limit as none.
    for (const db::Row& row :
         db.query(statement, *page, type, now_micros(), reader.viewer.is_unrestricted, reader.viewer.person(),
                  reader.own_slots, reader.sessions.sees_all, reader.sessions.owner, limit.value_or(-1))) {
      linked.pages.push_back({row.get<std::string>(0), row.get<std::string>(1),
                              row.get<std::string>(2), row.get<std::string>(3),
                              row.get<std::string>(4)});
      // The total comes with the rows, so it stays 0 where the limit lets none through.
      linked.total = row.get<std::int64_t>(5);
    }
    return linked;
  };
  return {read(links), read(backlinks)};
}

// Put together here: the database would compare every page with every other one.
Graph graph(db::Connection& db, const Scope& scope, const Reader& reader, std::int64_t most_nodes) {
  // Only pages that the reader may see have a heading, and the rest of the function works with
  // their places in this list.
  std::vector<pages::Heading> pages = pages::headings(db, scope, reader);
  std::unordered_map<Uuid, std::size_t> places;
  for (std::size_t i = 0; i < pages.size(); ++i) places.emplace(pages[i].id, i);

  std::vector<std::pair<std::size_t, std::size_t>> links;
  // In SQLite, CROSS JOIN fixes the order: first the pages of the project, then the links of each.
  for (const db::Row& row : db.query("SELECT l.from_page_id, l.to_page_id FROM pages pg CROSS JOIN links l"
                                     " ON l.from_page_id = pg.id AND l.to_page_id IS NOT NULL"
                                     " WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND pg.is_latest = 1",
                                     scope.workspace, scope.project)) {
    const auto from = places.find(row.get<Uuid>(0)), to = places.find(row.get<Uuid>(1));
    // An end without a place is a page from elsewhere or one that the reader does not get. Such
    // links are dropped before the counting, so that the numbers do not betray hidden pages.
    if (from != places.end() && to != places.end()) links.emplace_back(from->second, to->second);
  }
  // unique only removes equal neighbours, so the pairs have to be sorted first. Two links from a
  // to b count once, while a to b and b to a remain two.
  std::ranges::sort(links);
  links.erase(std::unique(links.begin(), links.end()), links.end());
  std::vector<std::uint64_t> counts(pages.size());
  for (const auto& [from, to] : links) {
    ++counts[from];
    // A page that links to itself gets one for it, not two.
    if (to != from) ++counts[to];
  }

  // Those with most links; headings come by their path.
  std::vector<std::size_t> chosen(pages.size());
  std::iota(chosen.begin(), chosen.end(), 0);
  // A negative number becomes a huge one in the cast, and all pages are then taken.
  const std::size_t count = std::min(pages.size(), static_cast<std::size_t>(most_nodes));
  // The signs turn the ascending order around: most links first, then the latest change. Remaining
  // ties go by place, so the same data gives the same choice.
  std::ranges::partial_sort(chosen, chosen.begin() + static_cast<std::ptrdiff_t>(count), std::ranges::less(), [&](std::size_t i) {
    return std::tuple(-static_cast<std::int64_t>(counts[i]), -pages[i].updated_at, i);
  });
  chosen.resize(count);
  Graph graph{.total = std::ssize(pages)};
  std::vector<bool> is_shown(pages.size());
  for (const std::size_t i : chosen) {
    is_shown[i] = true;
    graph.nodes.push_back({pages[i].path, pages[i].title, counts[i]});
  }
  // Edges need both ends among the nodes, whereas the count of a node also includes links to pages
  // that were cut off.
  for (const auto& [from, to] : links)
    if (is_shown[from] && is_shown[to]) graph.edges.emplace_back(pages[from].path, pages[to].path);
  return graph;
}

// The first half of the statement takes links that leave pages of the project, the second those
// that arrive there, so pages of other projects can be in the set as well. The source must be
// live; the target is not tested.
std::unordered_set<Uuid> linked(db::Connection& db, const Scope& scope) {
  static const std::string statement = fmt::format(
      "SELECT l.from_page_id, l.to_page_id FROM links l JOIN pages source ON source.id = l.from_page_id AND {0}"
      " WHERE source.workspace_id = ?1 AND source.project_id = ?2"
      " UNION SELECT l.from_page_id, l.to_page_id FROM links l JOIN pages target ON target.id = l.to_page_id"
      " JOIN pages source ON source.id = l.from_page_id AND {0}"
      " WHERE target.workspace_id = ?1 AND target.project_id = ?2",
      pages::live("source", 3));
  std::unordered_set<Uuid> pages;
  for (const db::Row& row : db.query(statement, scope.workspace, scope.project, now_micros())) {
    pages.insert(row.get<Uuid>(0));
    // A link that leads nowhere still makes its source a linked page.
    if (const auto target = row.get<std::optional<Uuid>>(1)) pages.insert(*target);
  }
  return pages;
}

std::vector<CrossLink> across_projects(db::Connection& db, const Reader& reader, std::optional<Uuid> project) {
  // Gives five columns for one end. The source thus has columns 1 to 5 and the target 6 to 10, on
  // which ORDER BY relies: workspace, project and path of the source, then those of the target.
  const auto end = [](std::string_view page, std::string_view project, std::string_view workspace) {
    return fmt::format("{0}.path, {0}.title, {0}.kind, {2}.name, {1}.name", page, project, workspace);
  };
  // Both ends must be live, readable and visible, as a link would otherwise tell of a page that
  // the reader may not see. Both share the same parameters. INDEXED BY makes SQLite refuse the
  // statement if that index cannot be used, so the index and the condition on to_project must
  // change together.
  static const std::string statement = fmt::format(
      "SELECT DISTINCT {}, {} FROM links l INDEXED BY idx_links_scope CROSS JOIN pages source ON source.id = l.from_page_id"
      " CROSS JOIN pages target ON target.id = l.to_page_id AND target.project_id <> source.project_id"
      " JOIN projects sp ON sp.id = source.project_id JOIN workspaces sw ON sw.id = sp.workspace_id"
      " JOIN projects tp ON tp.id = target.project_id JOIN workspaces tw ON tw.id = tp.workspace_id"
      " WHERE l.to_project IS NOT NULL AND {} AND {} AND {} AND {} AND {} AND {}"
      " AND (?7 IS NULL OR ?7 IN (source.project_id, target.project_id)) ORDER BY 4, 5, 1, 9, 10, 6",
      end("source", "sp", "sw"), end("target", "tp", "tw"), pages::live("source", 1), pages::live("target", 1),
      access::readable("source.project_id", 2), access::readable("target.project_id", 2),
      pages::visible("source", 4), pages::visible("target", 4));
  std::vector<CrossLink> links;
  // `first` is where the five columns of an end begin, counted from 0 here.
  const auto page = [](const db::Row& row, int first) {
    return LinkedPage{row.get<std::string>(first), row.get<std::string>(first + 1), row.get<std::string>(first + 2),
                      row.get<std::string>(first + 3), row.get<std::string>(first + 4)};
  };
  for (const db::Row& row :
       db.query(statement, now_micros(), reader.viewer.is_unrestricted, reader.viewer.person(), reader.own_slots,
                reader.sessions.sees_all, reader.sessions.owner, project))
    links.push_back({page(row, 0), page(row, 5)});
  return links;
}

// Of link `l`, from project ?2 of workspace ?1. Whether a page is there is nobody's business: those
// who link to it, and who read that the link leads nowhere, would learn it by trying out paths.
constexpr std::string_view leads_to_closed_project =
    "EXISTS (SELECT 1 FROM projects p JOIN workspaces w ON w.id = p.workspace_id"
    " WHERE p.name = l.to_project AND p.access_mode = 'restricted' AND p.id <> ?2"
    " AND w.name = COALESCE(l.to_workspace, (SELECT name FROM workspaces WHERE id = ?1)))";

std::vector<DanglingLink> dangling_across_projects(db::Connection& db, const Scope& scope) {
  // The test for a live target belongs to the join, so an expired page counts as absent and its
  // link as dangling. The EXISTS column tells whether a project has that name at present, which
  // separates a wrong path from a wrong project.
  static const std::string statement = fmt::format(
      "SELECT source.path, l.to_workspace, l.to_project, l.to_path, EXISTS ("
      "  SELECT 1 FROM projects p JOIN workspaces w ON w.id = p.workspace_id"
      "  WHERE p.name = l.to_project"
      "  AND w.name = COALESCE(l.to_workspace, (SELECT name FROM workspaces WHERE id = ?1)))"
      " FROM links l JOIN pages source ON source.id = l.from_page_id"
      " LEFT JOIN pages target ON target.id = l.to_page_id AND {}"
      " WHERE source.workspace_id = ?1 AND source.project_id = ?2 AND {}"
      " AND l.to_project IS NOT NULL AND target.id IS NULL AND NOT {}"
      " ORDER BY source.path, l.to_project, l.to_path",
      pages::live("target", 3), pages::live("source", 3), leads_to_closed_project);
  std::vector<DanglingLink> links;
  for (const db::Row& row : db.query(statement, scope.workspace, scope.project, now_micros())) {
    links.push_back({row.get<std::string>(0), row.get<std::optional<std::string>>(1),
                     row.get<std::string>(2), row.get<std::string>(3), row.get<bool>(4)});
  }
  return links;
}

// Links that found no live page are listed too, with false in the last column. A link within the
// project has no to_project, which equals no name, so the test for closed projects lets it pass.
std::vector<Contradiction> contradictions(db::Connection& db, const Scope& scope) {
  static const std::string statement = fmt::format(
      "SELECT source.path, l.to_path, target.id IS NOT NULL"
      " FROM pages source JOIN links l ON l.from_page_id = source.id"
      " LEFT JOIN pages target ON target.id = l.to_page_id AND {}"
      " WHERE source.workspace_id = ?1 AND source.project_id = ?2 AND {}"
      " AND l.link_type = 'contradicts' AND NOT {} ORDER BY source.path, l.to_path",
      pages::live("target", 3), pages::live("source", 3), leads_to_closed_project);
  std::vector<Contradiction> contradictions;
  for (const db::Row& row : db.query(statement, scope.workspace, scope.project, now_micros()))
    contradictions.push_back({row.get<std::string>(0), row.get<std::string>(1), row.get<bool>(2)});
  return contradictions;
}

}  // namespace orvane::links

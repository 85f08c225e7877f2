/*
 * Builds the JSON summaries of a project or a whole workspace, and the list of a project's
 * handoffs. Both overviews end in overview_of, which merges the projects' snapshots, picks the
 * newest open handoff and adds the health figures; briefing answers with the snapshot alone.
 * Handlers parse the query before they enter the store, and resolve names to scopes inside the
 * read. A Refusal thrown in there leaves the read and ends the request.
 */
#include <algorithm>
#include <map>
#include <unordered_set>

#include "base/text.h"
#include "store/pages/links.h"
#include "store/pages/listing.h"
#include "store/projects/listing.h"
#include "store/projects/workspaces.h"
#include "store/search/project_snapshot.h"
#include "store/sessions/handoffs.h"
#include "web/api/api.h"

namespace orvane::web::api {
namespace {

// A request without a limit gets 10. Handlers pass the number through bounded with most, so 0
// becomes 1 and 500 becomes 100.
struct Query {
  std::uint64_t limit = 10;

  static const record::Table& table() {
    static const auto table = record::Table::of<Query>("LimitQuery", {record::defaulted<&Query::limit>("limit")});
    return table;
  }
};

constexpr std::uint64_t most = 100;

// The counts cover every page that was read, while limit shortens just the three lists: with 25
// stale pages and a limit of 10, "stale" is 25 and "stale_pages" holds 10.
json::Value health(db::Connection& db, const Visit& visit, const std::vector<ResolvedScope>& projects, std::size_t limit) {
  constexpr Micros month = 30 * micros_per_day;
  struct Page : pages::Heading {
    // Points into the caller's vector, which must stay unchanged while these pages are in use.
    const ResolvedScope* project;
  };
  std::vector<Page> all;
  // These hold pointers into all, so they are filled after it has stopped growing and been sorted.
  // Appending or sorting later would leave them dangling or pointing at other pages.
  std::vector<const Page*> stale, orphans, duplicates;
  // Gathered over all the projects before any page is judged, so a page is no orphan if the query
  // of any of them returned it.
  std::unordered_set<Uuid> linked;
  std::size_t contradictions = 0;
  for (const ResolvedScope& project : projects) {
    for (pages::Heading& page : pages::headings(db, project.ids, visit.reader)) all.push_back({std::move(page), &project});
    for (const Uuid& page : links::linked(db, project.ids)) linked.insert(page);
    contradictions += links::contradictions(db, project.ids).size();
  }
  const auto stubs = [&](const std::vector<const Page*>& pages) {
    json::Array found;
    for (const Page* page : pages) {
      if (found.size() == limit) break;
      found.push_back({{"workspace", page->project->workspace},
                       {"project", page->project->project},
                       {"path", page->path},
                       {"title", page->title},
                       {"kind", page->kind},
                       {"updated_at", rfc3339(page->updated_at)}});
    }
    return found;
  };
  // Oldest first, which gives the stale pages that order too. Being stable, the sort keeps pages
  // of the same time in the order they were read.
  std::ranges::stable_sort(all, {}, &Page::updated_at);
  // The keys are views of the titles inside all, so the pages must not move from here on. Titles
  // are compared exactly, and across projects.
  std::map<std::string_view, std::vector<const Page*>> by_title;
  for (const Page& page : all) {
    // Age alone is not enough: only episodic pages go stale, once their last update lies more than
    // 30 days back.
    if (page.tier == Tier::episodic && page.updated_at < now_micros() - month) stale.push_back(&page);
    if (!linked.contains(page.id)) orphans.push_back(&page);
    by_title[page.title].push_back(&page);
  }
  // Turns the oldest-first order round, so that a shortened list of orphans shows the newest ones.
  std::ranges::reverse(orphans);
  std::size_t too_many = 0;
  for (const auto& [title, pages] : by_title) {
    if (pages.size() < 2) continue;
    // Counts the surplus pages, but all of them are listed: three pages with one title add 2 here
    // and three entries to duplicates.
    too_many += pages.size() - 1;
    duplicates.insert(duplicates.end(), pages.begin(), pages.end());
  }
  return {{"stale", stale.size()},
          {"duplicates", too_many},
          {"contradictions", contradictions},
          {"orphans", orphans.size()},
          {"audited_at", nullptr},
          {"stale_pages", stubs(stale)},
          {"duplicate_pages", stubs(duplicates)},
          {"orphan_pages", stubs(orphans)}};
}

// Asks each project for its newest open handoff alone, then keeps the newest of those. With no
// open handoff in any project the answer is null.
json::Value latest_handoff(db::Connection& db, const Visit& visit, const std::vector<ResolvedScope>& projects) {
  std::optional<handoffs::Handoff> latest;
  std::string_view where;
  for (const ResolvedScope& project : projects)
    for (handoffs::Handoff& open :
         handoffs::open(db, project.ids, visit.reader.sessions, handoffs::Order::newest_first, 1)) {
      // On equal times the handoff found first stays, so the order of the projects decides.
      if (latest && latest->created_at >= open.created_at) continue;
      latest = std::move(open);
      where = project.project;
    }
  if (!latest) return nullptr;
  return {{"agent", record::name(latest->from_agent)},
          {"at", rfc3339(latest->created_at)},
          {"project", where},
          {"summary", latest->summary},
          {"open_questions", record::to_json(latest->open_questions)},
          {"next_steps", record::to_json(latest->next_steps)}};
}

// Of one project, or of all together.
json::Value overview_of(db::Connection& db, const Visit& visit, const std::vector<ResolvedScope>& projects,
                        std::uint64_t limit) {
  // The first project's snapshot is taken whole and the later ones are added under the same limit.
  // It stays empty without projects, as for an unrestricted viewer of an empty workspace, and a
  // default snapshot is written instead.
  std::optional<ProjectSnapshot> snapshot;
  for (const ResolvedScope& project : projects) {
    ProjectSnapshot one = ProjectSnapshot::read(db, project.ids, visit.reader, limit);
    if (snapshot)
      snapshot->add(std::move(one), limit);
    else
      snapshot = std::move(one);
  }
  return {{"handoff", latest_handoff(db, visit, projects)},
          {"briefing", record::to_json(snapshot.value_or(ProjectSnapshot{}))},
          {"health", health(db, visit, projects, limit)}};
}

}  // namespace

json::Value briefing(const Visit& visit) {
  const auto query = visit.query<Query>();
  return record::to_json(visit.site.store.read([&](db::Connection& db) {
    return ProjectSnapshot::read(db, project(db, visit).ids, visit.reader, bounded(query.limit, most));
  }));
}

json::Value overview(const Visit& visit) {
  const auto query = visit.query<Query>();
  return visit.site.store.read([&](db::Connection& db) {
    return overview_of(db, visit, {project(db, visit)}, bounded(query.limit, most));
  });
}

json::Value workspace_overview(const Visit& visit) {
  const auto query = visit.query<Query>();
  const std::string workspace(visit.request.parameter("workspace"));
  return visit.site.store.read([&](db::Connection& db) {
    // Comes before the access check, so that an unknown name gives 404 and a known workspace
    // without readable projects gives 403.
    if (!workspaces::find(db, workspace)) throw Refusal(404, fmt::format("workspace '{}' not found", workspace));
    std::vector<ResolvedScope> readable;
    // The listing supplies names only; by_names turns each into the ids that the later queries
    // need, again for this viewer.
    for (const projects::Summary& project : projects::list(db, visit.reader, now_micros(), workspace))
      readable.push_back(scope::by_names(db, workspace, project.project_name, visit.viewer, Access::read));
    // An unrestricted viewer passes with an empty list, since for them it means that the workspace
    // has no projects.
    if (readable.empty() && !visit.viewer.is_unrestricted)
      throw Refusal(403, fmt::format("not authorized for {}: no project in it is readable by this user. This is an access"
                                     " problem, not an empty workspace.",
                                     workspace));
    return overview_of(db, visit, readable, bounded(query.limit, most));
  });
}

json::Value handoffs(const Visit& visit) {
  struct ListQuery {
    std::string state;
    bool all_owners = false;
    std::uint64_t limit = 50;

    static const record::Table& table() {
      using Q = ListQuery;
      static const auto table = record::Table::of<Q>(
          "HandoffListQuery", {record::defaulted<&Q::state>("state"), record::defaulted<&Q::all_owners>("all_owners"),
                               record::defaulted<&Q::limit>("limit")});
      return table;
    }
  };
  const auto query = visit.query<ListQuery>();
  const std::string_view state = text::trim(query.state);
  const auto wanted = record::find<HandoffState>(state);
  // A blank state is let through, while a word that matches no HandoffState gets 400 instead of an
  // unfiltered list.
  if (!state.empty() && !wanted) throw Refusal(400, fmt::format("unknown handoff state: {}", state));
  if (query.all_owners && !visit.is_operator) throw Refusal(403, "all_owners requires root authorization");
  OwnerVisibility visibility = visit.reader.sessions;
  // Follows the query and not the reader's own setting, so even an operator gets the narrower view
  // until all_owners is asked for. The check above must come first.
  visibility.sees_all = query.all_owners;
  json::Array rows;
  for (const handoffs::Handoff& handoff : visit.site.store.read([&](db::Connection& db) {
         return handoffs::list(db, project(db, visit).ids, visibility, wanted,
                               static_cast<std::int64_t>(bounded(query.limit, 200)));
       })) {
    json::Object row = {{"id", handoff.id.text()},
                        {"agent", record::name(handoff.from_agent)},
                        {"at", rfc3339(handoff.created_at)},
                        {"state", record::name(handoff.state)},
                        {"summary", handoff.summary},
                        {"open_questions", record::to_json(handoff.open_questions)},
                        {"next_steps", record::to_json(handoff.next_steps)},
                        {"redacted", false},
                        {"files_touched", record::to_json(handoff.files_touched)}};
    // Unset values are left out of the row and not written as null, so programs must test for the
    // key.
    if (handoff.directory) row["cwd"] = *handoff.directory;
    if (handoff.owner) row["owner"] = *handoff.owner;
    if (handoff.accepted_by_owner) row["accepted_by"] = *handoff.accepted_by_owner;
    if (handoff.accepted_at) row["accepted_at"] = rfc3339(*handoff.accepted_at);
    rows.push_back(std::move(row));
  }
  return {{"handoffs", std::move(rows)}};
}

}  // namespace orvane::web::api

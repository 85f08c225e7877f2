/*
 * Answers the page of one agent in one project: its card of usage and its sessions, fifty at a
 * time. The agent comes from the address and the offset from the query; a single read of the store
 * then finds the project, the usage and the sessions, and the page is put together from these
 * afterwards. An unknown agent, or one without usage in the project, ends in NotFound.
 */
#include "web/frame/links.h"
#include "web/pages/agent_card.h"
#include "web/pages/pages.h"
#include "web/pages/session_rows.h"

namespace orvane::web {
namespace {

constexpr std::uint64_t sessions_per_page = 50;

struct Query {
  std::uint64_t offset = 0;

  static const record::Table& table() {
    static const auto table = record::Table::of<Query>("Query", {record::defaulted<&Query::offset>("offset")});
    return table;
  }
};

}  // namespace

http::Response agent_page(const Visit& visit) {
  const auto query = visit.query<Query>();
  const auto agent = record::find<AgentKind>(visit.request.parameter("agent"));
  // A name that is no known agent ends here, before the store is read.
  if (!agent) throw NotFound();
  std::optional<ResolvedScope> project;
  std::vector<usage::AgentUsage> found;
  std::vector<sessions::Entry> sessions = visit.site.store.read([&](db::Connection& db) {
    project = visit.project(db);
    found = usage::by_agent(db, project->ids, visit.reader.sessions, agent);
    // found.front() needs an element further down, so this has to come before it.
    if (found.empty()) throw NotFound();
    // One session more than a page holds is asked for, only to learn whether older ones follow: 51
    // found means yes, and the extra one is dropped below.
    return sessions::list(db, project->ids, visit.reader.sessions, {.agent = agent}, sessions_per_page + 1,
                          static_cast<std::int64_t>(query.offset));
  });
  const bool has_more = sessions.size() > sessions_per_page;
  if (has_more) sessions.pop_back();

  const std::string project_address = project_link(project->workspace, project->project);
  const std::string here = fmt::format("{}/agents/{}", project_address, record::name(*agent));
  const auto link = [&](std::uint64_t offset) {
    return with_query(here, {{"offset", offset ? fmt::to_string(offset) : ""}}) + "#agent-sessions";
  };
  const std::uint64_t offset = query.offset;
  // The step back is at most the offset itself, so from 30 the newer link goes to 0 instead of
  // wrapping around below it; from 70 it goes to 20.
  return visit.show(
      {.title = fmt::format("{} — {}", label_of(*agent), project->project),
       .entry = "projects",
       .workspace = project->workspace,
       .project = project->project},
      "web/templates/agent.html",
      {{"workspace", project->workspace},
       {"project", project->project},
       {"project_link", project_address},
       {"agent", agent_card(found.front(), *project)},
       {"calls_link", with_query(project_address, {{"tab", "tokens"}, {"calls_agent", std::string(record::name(*agent))}}) +
                          "#token-usage"},
       {"sessions", session_rows(visit, *project, sessions)},
       {"newer_link", offset ? link(offset - std::min(offset, sessions_per_page)) : ""},
       {"older_link", has_more ? link(offset + sessions_per_page) : ""}});
}

}  // namespace orvane::web

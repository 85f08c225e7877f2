/*
 * Answers how many sessions each agent has in one project. The query's names are first resolved to
 * a scope, and a single read of the store then counts by agent within it. The two record tables
 * tie the structs' fields to their names in requests and answers; each is built on first use and
 * kept.
 */
#include "admin/agent_sessions.h"

namespace orvane::admin {

const record::Table& AgentSessionsQuery::table() {
  using Q = AgentSessionsQuery;
  static const auto table =
      record::Table::of<Q>("AgentSessionsQuery", {
                                                     record::required<&Q::workspace>("workspace"),
                                                     record::required<&Q::project>("project"),
                                                 });
  return table;
}

const record::Table& AgentSessions::table() {
  static const auto table = record::Table::of<AgentSessions>(
      "ByAgentResponse", {
                             record::required<&AgentSessions::by_agent>("by_agent"),
                         });
  return table;
}

AgentSessions agent_sessions(const AgentSessionsQuery& query, const Context& context) {
  const Scope project = find_project(context, query.workspace, query.project).ids;
  return {context.store.read(
      [&](db::Connection& db) { return sessions::count_by_agent(db, project); })};
}

}  // namespace orvane::admin

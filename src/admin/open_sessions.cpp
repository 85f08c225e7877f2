/*
 * Tells which sessions of one agent kind are open in a project, either by looking up a single id
 * or by listing them. The query is checked before the project or any session is looked up, so
 * input that is malformed or contradicts itself ends in a 400. One read then fills the answer,
 * which takes just the id and the cwd of each store entry. The record tables give the fields their
 * names outside.
 */
#include "admin/open_sessions.h"

#include "store/sessions/listing.h"

namespace orvane::admin {

const record::Table& OpenSessionsQuery::table() {
  using Q = OpenSessionsQuery;
  static const auto table = record::Table::of<Q>(
      "OpenSessionsQuery", {
                               record::required<&Q::workspace>("workspace"),
                               record::required<&Q::project>("project"),
                               record::required<&Q::agent>("agent"),
                               record::defaulted<&Q::all>("all"),
                               record::defaulted<&Q::all_owners>("all_owners"),
                               record::optional<&Q::session_id>("session_id"),
                               record::defaulted<&Q::include_ended>("include_ended"),
                           });
  return table;
}

const record::Table& OpenSessions::Session::table() {
  static const auto table = record::Table::of<Session>(
      "OpenSessionEntry", {
                              record::required<&Session::session_id>("session_id"),
                              record::optional<&Session::cwd>("cwd"),
                          });
  return table;
}

const record::Table& OpenSessions::table() {
  static const auto table = record::Table::of<OpenSessions>(
      "OpenSessionsResponse", {
                                  record::required<&OpenSessions::sessions>("sessions"),
                              });
  return table;
}

OpenSessions open_sessions(const OpenSessionsQuery& query, const Context& context) {
  if (query.all && query.session_id) throw Refusal(400, "all and session_id cannot be combined");
  if (query.include_ended && !query.session_id)
    throw Refusal(400, "include_ended requires session_id");
  const auto agent = record::find<AgentKind>(query.agent);
  if (!agent) throw Refusal(400, "unknown agent kind: " + query.agent);
  // A malformed id parses to null, the same as no id. The next check tells the two apart; without
  // it a typo would fall through to the listing and return some other session.
  const auto session = query.session_id ? Uuid::parse(*query.session_id) : std::nullopt;
  if (query.session_id && !session)
    throw Refusal(400, "session_id is no UUID: " + *query.session_id);

  const Scope project = find_project(context, query.workspace, query.project).ids;
  const OwnerVisibility viewer{.sees_all = query.all_owners,
                               .owner = context.caller.actor.identity_key()};
  OpenSessions open;
  context.store.read([&](db::Connection& db) {
    if (session) {
      // An id that is unknown, of another agent kind, or ended without include_ended gives an
      // empty list, not an error.
      const auto entry = sessions::entry(db, project, viewer, *session);
      if (entry && entry->agent_kind == *agent && (query.include_ended || !entry->ended_at))
        open.sessions.push_back({entry->session_id, entry->cwd});
      return;
    }
    // The last argument is the limit: 1 gives the newest open session, -1 is passed for all.
    for (const sessions::Entry& entry :
         sessions::list(db, project, viewer, {.state = sessions::State::open, .agent = agent},
                        query.all ? -1 : 1))
      open.sessions.push_back({entry.session_id, entry.cwd});
  });
  return open;
}

}  // namespace orvane::admin
